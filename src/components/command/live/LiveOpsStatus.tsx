import { useConnectivity } from '../../../controllers/useConnectivity'
import { useNow } from '../../../controllers/useNow'
import { formatCountdown } from '../../../utils/formatCountdown'
import { formatDeskClock } from '../../../utils/timeOfDay'
import { Badge, type BadgeVariant } from '../../ui/Badge'
import type { useLiveGuards } from './useLiveGuards'

const REALTIME_BADGES = {
  connected: { variant: 'success', text: 'Live Sync On', title: 'Realtime updates are active.' },
  connecting: { variant: 'warning', text: 'Connecting', title: 'Connecting to realtime updates.' },
  error: {
    variant: 'danger',
    text: 'Live Sync Error',
    title: 'Realtime updates disconnected. Data may be stale. Using 1 minute polling as fallback.',
  },
} as const
const QUALITY_VARIANTS: Record<string, BadgeVariant> = { excellent: 'success', good: 'success', fair: 'warning' }

/** How old the board is, and how well the line to it holds. */
export function LiveOpsStatus({ live }: { live: ReturnType<typeof useLiveGuards> }) {
  const { lastUpdated, isPageVisible, pollMs, realtimeStatus } = live
  const { quality, latencyMs } = useConnectivity()
  const now = useNow()
  const realtime = REALTIME_BADGES[realtimeStatus]
  return (
    <div className="flex w-full flex-wrap items-center gap-x-4 gap-y-2 text-sm text-muted-foreground">
      <span>Last updated: {lastUpdated ? formatDeskClock(lastUpdated, true) : '–'}</span>
      {isPageVisible ? (
        <span>Next sync in {formatCountdown(pollMs - Math.max(0, now - (lastUpdated ?? now)))}</span>
      ) : (
        <span className="text-warning">Paused in background</span>
      )}
      <span className="flex gap-2 lg:ml-auto">
        <span title={realtime.title}>
          <Badge variant={realtime.variant} animate={realtimeStatus === 'error'}>
            {realtime.text}
          </Badge>
        </span>
        <span title={`Connection: ${quality}${latencyMs === null ? '' : ` (${latencyMs}ms)`}`}>
          <Badge variant={QUALITY_VARIANTS[quality] ?? 'danger'}>{quality}</Badge>
        </span>
      </span>
    </div>
  )
}
