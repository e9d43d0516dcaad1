import { MonitorSmartphone, RotateCw, SlidersHorizontal } from 'lucide-react'
import { useState } from 'react'
import { IconButton } from '../../ui/Button'
import { EmptyState } from '../../ui/EmptyState'
import { Metric, MetricStrip } from '../../ui/MetricStrip'
import { Pagination } from '../../ui/Pagination'
import { PendingState } from '../../ui/PendingState'
import { SettingsSectionHeader } from '../../ui/SettingsParts'
import { TabGroup } from '../../ui/TabGroup'
import { LogoutDialog } from './LogoutDialog'
import { SessionPolicyForm } from './SessionPolicyForm'
import { SessionUserGroup } from './SessionUserGroup'
import { SESSIONS_PER_PAGE, useSessionManagement } from './useSessionManagement'

interface SessionManagementViewProps {
  organizationId: string
  currentUserId: string
}

/** Who is signed in, and the rules for it. */
export function SessionManagementView({ organizationId, currentUserId }: SessionManagementViewProps) {
  const management = useSessionManagement(organizationId, currentUserId)
  const { loaded, groups, page, setPage, question } = management
  const [tab, setTab] = useState<'sessions' | 'settings'>('sessions')
  const [refreshes, setRefreshes] = useState(0)
  const stats = loaded.data?.stats

  return (
    <>
      <SettingsSectionHeader
        title="Session Management"
        description="Monitor and manage active sessions"
        actions={
          <IconButton
            icon={RotateCw}
            label="Refresh"
            isBusy={loaded.isReloading}
            onClick={() => {
              void loaded.reload()
              setRefreshes(refreshes + 1)
            }}
          />
        }
      />
      {loaded.status !== 'failed' && (
        <MetricStrip>
          <Metric label="Active Sessions" value={stats?.totalActive ?? '–'} />
          <Metric
            label="Recently Active"
            value={<span className="text-success">{stats?.recentlyActive ?? '–'}</span>}
          />
          <Metric label="Desktop" value={stats ? (stats.byDevice.desktop ?? 0) : '–'} />
          <Metric label="Mobile" value={stats ? (stats.byDevice.mobile ?? 0) : '–'} />
        </MetricStrip>
      )}
      <TabGroup
        value={tab}
        onChange={(next) => setTab(next as typeof tab)}
        options={[
          { id: 'sessions', label: 'Active Sessions', icon: MonitorSmartphone },
          { id: 'settings', label: 'Session Settings', icon: SlidersHorizontal },
        ]}
      />
      {/* Stays, with what was typed, while the other tab is shown. */}
      <div hidden={tab !== 'settings'}>
        <SessionPolicyForm key={refreshes} organizationId={organizationId} currentUserId={currentUserId} />
      </div>
      {tab === 'sessions' && (
        <>
          <PendingState load={loaded} />
          {loaded.status === 'loaded' && groups.length === 0 && (
            <EmptyState
              icon={MonitorSmartphone}
              title="No active sessions"
              description="Whoever signs in appears here."
            />
          )}
          {groups.map((group) => (
            <SessionUserGroup
              key={group.userId}
              group={group}
              isOwn={group.userId === currentUserId}
              onLogout={(session) => management.askLogout(group, session)}
            />
          ))}
          <Pagination
            currentPage={page}
            totalPages={Math.ceil((loaded.data?.total ?? 0) / SESSIONS_PER_PAGE)}
            onPageChange={setPage}
          />
        </>
      )}
      {question && (
        <LogoutDialog
          {...question}
          onConfirm={() => management.logout(question.group, question.session)}
          onClose={management.closeQuestion}
        />
      )}
    </>
  )
}
