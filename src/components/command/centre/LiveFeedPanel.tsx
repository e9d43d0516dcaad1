import { Activity, ChevronRight, RefreshCw } from 'lucide-react'
import { useMemo } from 'react'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../config/constants'
import { useTheme } from '../../../providers/ThemeProvider'
import { ActivityType } from '../../../types/activity'
import { classNames } from '../../../utils/classNames'
import { formatAge } from '../../../utils/formatAge'
import { formatDeskClock, timeFormat } from '../../../utils/timeOfDay'
import { Button, IconButton } from '../../ui/Button'
import { Card } from '../../ui/Card'
import { EmptyState } from '../../ui/EmptyState'
import { FailedState } from '../../ui/FailedState'
import { LoadingState } from '../../ui/LoadingState'
import { Select } from '../../ui/Select'
import { Timeline } from '../../ui/Timeline'
import { createEntryMaker } from './feedEntry'
import type { ActivityFilter, useLiveFeed } from './useLiveFeed'

const FILTERS: { label: string; value: ActivityFilter }[] = [
  { label: 'All', value: 'ALL' },
  { label: 'Scans', value: ActivityType.SCAN },
  { label: 'Shifts', value: ActivityType.SHIFT_START },
  { label: 'Ends', value: ActivityType.SHIFT_END },
  { label: 'Incidents', value: ActivityType.INCIDENT },
  { label: 'Alerts', value: ActivityType.ALERT },
]

interface LiveFeedPanelProps {
  feed: ReturnType<typeof useLiveFeed>
  isAutoRefreshOn: boolean
  onToggleAutoRefresh: () => void
  isPageVisible: boolean
  /** Whether the last refresh failed: then nothing here is in step. */
  hasFailed: boolean
  /** Ages are told as of then (ms). */
  now: number
  onOpenReports: () => void
}

/** What officers did lately, as it happens. */
export function LiveFeedPanel(props: LiveFeedPanelProps) {
  const { feed, isAutoRefreshOn, onToggleAutoRefresh, now, onOpenReports } = props
  const { items, kind } = feed
  const { theme } = useTheme()
  const minute = Math.floor(now / MINUTE_MS)
  // biome-ignore lint/correctness/useExhaustiveDependencies: ages change by the minute.
  const toEntry = useMemo(() => createEntryMaker(theme), [theme, minute])
  const entries = useMemo(() => items.map(toEntry), [items, toEntry])
  const newest = items[0]

  return (
    <Card
      isFlush
      title="Live Feed"
      description={
        <span className="flex flex-wrap items-center gap-x-4">
          {isAutoRefreshOn && !props.hasFailed && <SyncState isPaused={!props.isPageVisible} />}
          {newest && (
            <span className={classNames(now - newest.timestamp > HOUR_MS && 'text-warning')}>
              Latest: {formatAge(newest.timestamp, { maxDays: 1 })}
            </span>
          )}
        </span>
      }
      actions={
        <div className="flex items-center gap-2">
          <Select
            id="activity-filter"
            aria-label="Activity"
            size="sm"
            variant="filled"
            className="w-32!"
            value={feed.filter}
            options={FILTERS}
            onChange={(event) => feed.setFilter(event.target.value)}
          />
          <IconButton
            size="sm"
            icon={RefreshCw}
            label={isAutoRefreshOn ? 'Disable auto-refresh' : 'Enable auto-refresh'}
            aria-pressed={isAutoRefreshOn}
            onClick={onToggleAutoRefresh}
            className={classNames(isAutoRefreshOn && 'text-primary! [&_svg]:animate-[spin_3s_linear_infinite]')}
          />
        </div>
      }
    >
      {items.length === 0 && kind.status === 'loading' ? (
        <LoadingState />
      ) : items.length === 0 && kind.status === 'failed' ? (
        <FailedState error={kind.error} onRetry={kind.reload} />
      ) : items.length === 0 ? (
        <EmptyState
          icon={Activity}
          title="No activity in the last 48 hours"
          description="Events will appear here as they occur"
        />
      ) : (
        <>
          <div
            // biome-ignore lint/a11y/noNoninteractiveTabindex: the list must scroll by keyboard too.
            tabIndex={0}
            className="max-h-100 overflow-y-auto -outline-offset-2 sm:max-h-[max(31.25rem,100dvh-25rem)]"
          >
            <Timeline label="Live feed" entries={entries} formats={FORMATS} />
          </div>
          <footer className="flex flex-wrap items-center justify-between gap-x-4 border-t px-4 py-1.5 text-sm sm:px-5 text-muted-foreground">
            Showing last {items.length} events
            <Button variant="link" size="sm" className="-mr-3" onClick={onOpenReports}>
              View Full History
              <ChevronRight className="size-4" />
            </Button>
          </footer>
        </>
      )}
    </Card>
  )
}

function SyncState({ isPaused }: { isPaused: boolean }) {
  return (
    <span className={classNames('flex items-center gap-2', isPaused && 'text-warning')}>
      {!isPaused && <span aria-hidden className="size-1.5 animate-pulse rounded-full bg-success" />}
      {isPaused ? 'Paused in background' : 'Synced'}
    </span>
  )
}

const DAY = timeFormat('en-US', { month: 'short', day: 'numeric' })
const FORMATS = { day: formatDay, clock: (time: number) => formatDeskClock(time) }

function formatDay(time: number): string {
  const date = new Date(time).toDateString()
  if (date === new Date().toDateString()) return 'TODAY'
  return date === new Date(Date.now() - DAY_MS).toDateString() ? 'YESTERDAY' : DAY.format(time)
}
