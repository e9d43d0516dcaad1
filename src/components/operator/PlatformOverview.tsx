import { Building2, ScrollText, Search, ShieldX, TriangleAlert } from 'lucide-react'
import { useLoad } from '../../controllers/useLoad'
import { getPlatformStats } from '../../services/administration/superAdminApi'
import type { SuperAdminApiError } from '../../types/platform'
import { getErrorMessage } from '../../utils/errors'
import { findFailureKind } from '../../utils/failureKind'
import { Card } from '../ui/Card'
import { FailedState } from '../ui/FailedState'
import { List, ListRow } from '../ui/ListRow'
import { LoadingState } from '../ui/LoadingState'
import { Metric, MetricStrip } from '../ui/MetricStrip'
import { ConsoleFrame } from './ConsoleFrame'
import type { SuperAdminTab } from './consoleTabs'

const QUICK_ACTIONS = [
  { title: 'View All Organizations', caption: 'Manage & monitor tenants', tab: 'organizations', icon: Building2 },
  { title: 'Search Users', caption: 'Find users across all orgs', tab: 'users', icon: Search },
  { title: 'View Audit Logs', caption: 'Track all admin actions', tab: 'audit', icon: ScrollText },
] as const

export function PlatformOverview({ onNavigate }: { onNavigate: (tab: SuperAdminTab) => void }) {
  const stats = useLoad(getPlatformStats, [])
  if (stats.status === 'loading') return <LoadingState label="Loading platform stats..." />
  if (stats.status === 'failed' && findFailureKind(stats.error) === 'unreachable') {
    return <FailedState error={stats.error} title="Failed to load stats" onRetry={stats.reload} />
  }
  if (stats.status === 'failed') return <AccessProblem error={stats.error as SuperAdminApiError} />
  const { totalOrganizations = 0, totalUsers = 0, totalSites = 0, recentSignups = 0 } = stats.data

  return (
    <ConsoleFrame title="Platform Overview" description="Monitor your platform's health and key metrics at a glance.">
      <MetricStrip>
        <Metric label="Total Organizations" value={totalOrganizations} />
        <Metric label="Total Users" value={totalUsers} />
        <Metric label="Total Sites" value={totalSites} />
      </MetricStrip>
      <div className="grid items-start gap-4 sm:gap-5 lg:grid-cols-2">
        <Card title="Recent Signups">
          <p className="font-mono text-4xl font-semibold">{recentSignups}</p>
          <p className="mt-1 text-sm text-muted-foreground">New organizations (last 7 days)</p>
        </Card>
        <Card title="Quick Actions" isFlush>
          <List>
            {QUICK_ACTIONS.map(({ title, caption, tab, icon: ActionIcon }) => (
              <ListRow
                key={tab}
                title={title}
                description={caption}
                leading={<ActionIcon className="size-5 text-primary" />}
                onClick={() => onNavigate(tab)}
              />
            ))}
          </List>
        </Card>
      </div>
    </ConsoleFrame>
  )
}

/** Says why the console stays empty, and what whoever runs the platform can do about it. */
function AccessProblem({ error }: { error: SuperAdminApiError }) {
  const message = getErrorMessage(error, '') || 'Failed to load platform stats'
  const isRefused = /Unauthorized|403/.test(message)
  const ProblemIcon = isRefused ? ShieldX : TriangleAlert
  const { hints, setupInstructions, debug } = error
  return (
    <div role="alert" className="mx-auto flex max-w-2xl flex-col items-center gap-4 p-8 text-center">
      <ProblemIcon className={isRefused ? 'size-12 text-destructive' : 'size-12 text-warning'} />
      <h1 className="text-xl font-bold">{isRefused ? 'Super Admin Access Required' : 'Failed to load stats'}</h1>
      <p className="text-sm text-muted-foreground">{message}</p>
      {hints && hints.length > 0 && (
        <Card title="Diagnostic Information" className="w-full text-left">
          <ul className="text-sm">
            {hints.map((hint) => (
              <li key={hint}>• {hint}</li>
            ))}
          </ul>
        </Card>
      )}
      {setupInstructions && (
        <Card title="How to Fix" className="w-full text-left text-sm whitespace-pre-wrap">
          {setupInstructions}
        </Card>
      )}
      {debug && (
        <Card title="Debug Info" className="w-full text-left text-sm">
          <p>Email checked: {debug.checkedEmail}</p>
          <p>
            SUPER_ADMIN_EMAILS configured:{' '}
            <span className={debug.envVarConfigured ? 'text-success' : 'text-destructive'}>
              {debug.envVarConfigured ? 'Yes' : 'No'}
            </span>
          </p>
          {debug.tableError && <p>Table error: {debug.tableError}</p>}
          {debug.rpcError && <p>RPC error: {debug.rpcError}</p>}
        </Card>
      )}
    </div>
  )
}
