import { memo } from 'react'
import { useNow } from '../../controllers/useNow'
import type { AdminTab } from '../../types/navigation'
import type { ListedSite } from '../../types/site'
import type { User } from '../../types/user'
import { FailedState } from '../ui/FailedState'
import { ScreenFrame } from '../ui/ScreenFrame'
import { SkeletonCommandCenter } from '../ui/Skeleton'
import { CommandMetrics } from './centre/CommandMetrics'
import { LiveFeedPanel } from './centre/LiveFeedPanel'
import { RefreshFailure, SyncStatus } from './centre/SyncStatus'
import { useCommandCenter } from './centre/useCommandCenter'
import { useLiveFeed } from './centre/useLiveFeed'

interface CommandCenterViewProps {
  user: User
  sites: ListedSite[]
  onNavigateToTab: (tab: AdminTab) => void
}

/** Written in capitals, drawn like the titles of all other screens. */
const TITLE = (
  <>
    <span className="inline-block lowercase first-letter:uppercase">COMMAND</span>{' '}
    <span className="inline-block lowercase first-letter:uppercase">CENTER</span>
  </>
)

/** The agency at a glance, and what its officers are doing. Its long feed is not drawn anew for changes around it. */
export const CommandCenterView = memo(function CommandCenterView(props: CommandCenterViewProps) {
  return <CommandCenter key={props.user.organizationId} {...props} />
})

function CommandCenter({ user, sites, onNavigateToTab }: CommandCenterViewProps) {
  const centre = useCommandCenter(user.organizationId, sites)
  const { snapshot, failure } = centre
  const feed = useLiveFeed(user.organizationId, centre)
  const now = useNow()

  if (!snapshot && failure) return <FailedState error={failure} onRetry={centre.refresh} className="h-full" />
  if (!snapshot) return <SkeletonCommandCenter />
  return (
    <ScreenFrame
      title={TITLE}
      description="Real-time Operations Overview"
      toolbar={<SyncStatus centre={centre} lastUpdated={snapshot.timestamp} now={now} />}
    >
      {failure !== null && (
        <RefreshFailure
          error={failure}
          lastUpdated={snapshot.timestamp}
          isRetrying={centre.isRefreshing}
          onRetry={centre.refresh}
        />
      )}
      <CommandMetrics
        snapshot={snapshot}
        siteCount={sites.length}
        isLive={centre.isLive && failure === null}
        now={now}
        onNavigateToTab={onNavigateToTab}
      />
      <LiveFeedPanel
        feed={feed}
        isAutoRefreshOn={centre.isAutoRefreshOn}
        onToggleAutoRefresh={centre.toggleAutoRefresh}
        isPageVisible={centre.isPageVisible}
        hasFailed={failure !== null}
        now={now}
        onOpenReports={() => onNavigateToTab('reports')}
      />
    </ScreenFrame>
  )
}
