import { memo, useContext } from 'react'
import type { LogEntry } from '../../../types/log'
import type { GeoPoint } from '../../../types/site'
import { formatReportTime } from '../../../utils/reports/reportDateTime'
import { ReportTimeZone } from '../../ui/reportTimeZone'
import { TabGroup } from '../../ui/TabGroup'
import { EndOfWatchReport, type EndOfWatchReportProps } from './EndOfWatchReport'
import { ShiftActivityFeedItem } from './ShiftActivityFeedItem'
import type { ShiftFacts } from './useShiftFigures'

interface ShiftSidePanelProps {
  facts: ShiftFacts
  arePingsShown: boolean
  onShowPings: (isShown: boolean) => void
  /** While the shift is being closed, its report stands in place of the activity. */
  report?: Omit<EndOfWatchReportProps, 'facts'>
}

export function ShiftSidePanel({ facts, arePingsShown, onShowPings, report }: ShiftSidePanelProps) {
  const { pings, logs } = facts
  const hasPings = pings.length > 0
  const areShown = hasPings && arePingsShown
  return (
    <>
      <TabGroup
        variant="underline"
        options={[
          { id: 'activity', label: report ? 'Report' : 'Activity' },
          ...(hasPings ? [{ id: 'pings', label: `Pings (${pings.length})` }] : []),
        ]}
        value={areShown ? 'pings' : 'activity'}
        onChange={(id) => onShowPings(id === 'pings')}
        className="shrink-0"
      />
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the list must scroll by keyboard too. */}
      <div tabIndex={0} className="min-h-0 flex-1 p-4 -outline-offset-2 lg:overflow-y-auto">
        {areShown ? (
          <GpsTimeline pings={pings} />
        ) : report ? (
          <EndOfWatchReport {...report} facts={facts} />
        ) : (
          <ActivityFeed logs={logs} />
        )}
      </div>
    </>
  )
}

const ActivityFeed = memo(function ActivityFeed({ logs }: { logs: LogEntry[] }) {
  return (
    <>
      <h3 className="mb-3 flex items-baseline justify-between font-semibold">
        Activity
        <span className="text-sm font-normal text-muted-foreground">{logs.length} events</span>
      </h3>
      {logs.length === 0 ? (
        <p className="py-8 text-center text-sm text-muted-foreground">No activity recorded</p>
      ) : (
        <ol className="ml-1 space-y-3 border-l">
          {logs.map((entry) => (
            <ShiftActivityFeedItem key={entry.id} entry={entry} />
          ))}
        </ol>
      )}
    </>
  )
})

const CLOCK = { hour: '2-digit', minute: '2-digit', second: '2-digit' } as const

const GpsTimeline = memo(function GpsTimeline({ pings }: { pings: GeoPoint[] }) {
  const timeZone = useContext(ReportTimeZone)
  return (
    <>
      <h3 className="font-semibold">GPS Timeline</h3>
      <p className="mb-3 text-sm text-muted-foreground">All recorded location updates</p>
      <ol className="font-mono text-xs">
        {pings.map(({ lat, lng, timestamp }, index) => (
          <li
            // biome-ignore lint/suspicious/noArrayIndexKey: people stand still, so places and times repeat.
            key={index}
            className="flex gap-3 border-b py-2 [contain-intrinsic-size:auto_2rem] [content-visibility:auto]"
          >
            <span className="w-12 text-muted-foreground">#{index + 1}</span>
            <span className="flex-1">
              {lat.toFixed(5)}, {lng.toFixed(5)}
            </span>
            <time>{formatReportTime(timestamp, CLOCK, timeZone)}</time>
          </li>
        ))}
      </ol>
    </>
  )
})
