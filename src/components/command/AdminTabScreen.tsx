import { ShieldCheck } from 'lucide-react'
import { type ReactNode, Suspense } from 'react'
import { useParams } from 'react-router'
import { useAuth } from '../../providers/AuthProvider'
import type { AdminTab } from '../../types/navigation'
import { ErrorBoundary } from '../shell/ErrorBoundary'
import { EmptyState } from '../ui/EmptyState'
import {
  SkeletonAgentChat,
  SkeletonAnalytics,
  SkeletonCommandCenter,
  SkeletonIncidents,
  SkeletonPersonnelCard,
  SkeletonReports,
  SkeletonSettings,
  SkeletonSiteCard,
} from '../ui/Skeleton'
import type { AdminDashboardProps } from './AdminDashboard'
import {
  AgentChat,
  AnalyticsView,
  IncidentLogView,
  PersonnelView,
  ReportsView,
  SettingsView,
  SimpleLiveOperationsView,
  SitesView,
} from './adminScreens'
import { CommandCenterView } from './CommandCenterView'

const CARD_DELAY_MS = 60

const PLACEHOLDERS: Record<AdminTab, ReactNode> = {
  command: <SkeletonCommandCenter />,
  live: <SkeletonCommandCenter />,
  reports: <SkeletonReports />,
  incidents: <SkeletonIncidents />,
  personnel: <CardGrid card={SkeletonPersonnelCard} count={8} />,
  sites: <CardGrid card={SkeletonSiteCard} count={6} />,
  settings: <SkeletonSettings />,
  agent: <SkeletonAgentChat />,
  analytics: <SkeletonAnalytics />,
}

interface AdminTabScreenProps {
  tab: AdminTab
  visit: number
  isLinked: boolean
  dashboard: AdminDashboardProps
  incidentId?: string
  switchTab: (tab: AdminTab) => void
}

/** One tab of the dashboard; a fault in it leaves the menu at hand. */
export function AdminTabScreen(props: AdminTabScreenProps) {
  return (
    <ErrorBoundary>
      <Suspense fallback={<div className="h-full overflow-hidden p-4 sm:p-6">{PLACEHOLDERS[props.tab]}</div>}>
        <TabContent {...props} />
      </Suspense>
    </ErrorBoundary>
  )
}

function TabContent({ tab, visit, isLinked, dashboard, incidentId, switchTab }: AdminTabScreenProps) {
  const { user, sites } = dashboard
  const address = useParams()
  // What the address names is opened once, not whenever its screen is chosen.
  const { reportId, guardId } = isLinked ? address : {}
  const { organizationName: knownName, setOrganizationName, dbConnected } = useAuth()
  const organizationName = knownName ?? (dbConnected ? null : 'Acme Security Co')

  switch (tab) {
    case 'command':
      // Nothing would ever arrive for an operator, who belongs to no agency.
      if (dashboard.isSuperAdmin && !user.organizationId) {
        return (
          <EmptyState
            icon={ShieldCheck}
            title="No Organization"
            description="Your account belongs to none. You look after all of them in the operator console."
            actionLabel="Super Admin"
            onAction={dashboard.onEnterSuperAdmin}
            className="h-full"
          />
        )
      }
      return <CommandCenterView user={user} sites={sites} onNavigateToTab={switchTab} />
    case 'live':
      return <SimpleLiveOperationsView user={user} sites={sites} />
    case 'reports':
      return (
        <ReportsView
          key={visit}
          sites={sites}
          user={user}
          organizationName={organizationName}
          initialSelectedId={reportId}
        />
      )
    case 'incidents':
      return <IncidentLogView key={visit} user={user} sites={sites} initialSelectedIncidentId={incidentId} />
    case 'personnel':
      return <PersonnelView key={`${visit} ${guardId}`} currentUserId={user.id} initialSelectedUserId={guardId} />
    case 'sites':
      return (
        <SitesView
          key={visit}
          sites={sites}
          onUpdateSites={dashboard.onUpdateSites}
          user={user}
          organizationName={organizationName}
        />
      )
    case 'settings':
      return (
        <SettingsView
          user={user}
          onLogout={dashboard.onAgencyDeleted}
          onUpdateUser={dashboard.onUpdateUser}
          organizationName={organizationName}
          onUpdateOrganization={setOrganizationName}
        />
      )
    case 'agent':
      return <AgentChat userId={user.id} userName={user.name} userAvatar={user.avatar} />
    case 'analytics':
      return <AnalyticsView organizationId={user.organizationId} />
  }
}

function CardGrid({ card: Card, count }: { card: typeof SkeletonSiteCard; count: number }) {
  return (
    <div className="grid gap-4 sm:grid-cols-2 xl:grid-cols-3">
      {Array.from({ length: count }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: placeholders have no other identity.
        <Card key={index} delay={index * CARD_DELAY_MS} />
      ))}
    </div>
  )
}
