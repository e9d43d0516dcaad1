import { classNames } from '../../../utils/classNames'
import { readTime } from '../../../utils/clock'
import { readFailureMessage } from '../../../utils/describeFailure'
import { formatAge } from '../../../utils/formatAge'
import { formatCountdown } from '../../../utils/formatCountdown'
import { formatDeskClock } from '../../../utils/timeOfDay'
import { Button } from '../../ui/Button'
import { Notice } from '../../ui/Notice'
import type { useCommandCenter } from './useCommandCenter'

interface SyncStatusProps {
  centre: ReturnType<typeof useCommandCenter>
  lastUpdated: number
  now: number
}

/** Whether changes arrive as they happen, and how old the figures are. */
export function SyncStatus({ centre, lastUpdated, now }: SyncStatusProps) {
  const { isLive, isAutoRefreshOn, intervalMs } = centre
  const seconds = Math.max(0, Math.floor((now - lastUpdated) / 1000))
  return (
    <div className="flex w-full flex-wrap items-center gap-x-3 text-sm text-muted-foreground">
      <span className={classNames('flex items-center gap-2 font-semibold', isLive ? 'text-success' : 'text-warning')}>
        <span
          aria-hidden
          className={classNames('size-2 rounded-full', isLive ? 'animate-pulse bg-success' : 'bg-warning')}
        />
        {isLive ? 'Live' : 'Polling'}
      </span>
      <span aria-hidden>|</span>
      <span>
        Data as of <time className="font-mono">{formatDeskClock(lastUpdated, true)}</time>
      </span>
      {isAutoRefreshOn && seconds > 0 && (
        <span className="ml-auto max-sm:hidden">
          Next sync <span className="font-mono">{formatCountdown(intervalMs - seconds * 1000)}</span>
        </span>
      )}
    </div>
  )
}

interface RefreshFailureProps {
  error: unknown
  lastUpdated: number
  isRetrying: boolean
  onRetry: () => void
}

/** What is shown stays, but nobody may take it for the present. */
export function RefreshFailure({ error, lastUpdated, isRetrying, onRetry }: RefreshFailureProps) {
  // By this device's clock, which ages do not go by.
  const updatedAt = readTime() - (Date.now() - lastUpdated)
  return (
    <Notice
      tone="destructive"
      title={`These figures are from ${formatDeskClock(lastUpdated, true)} (${formatAge(updatedAt)})`}
      action={
        <Button size="sm" isBusy={isRetrying} onClick={onRetry}>
          Retry
        </Button>
      }
    >
      {readFailureMessage(error, 'The last refresh failed.')}
    </Notice>
  )
}
