import { memo, type ReactNode, useContext } from 'react'
import type { StructuredReportData } from '../../types/structuredReport'
import { classNames } from '../../utils/classNames'
import { formatScore } from '../../utils/reports/compliance'
import { nameChangedClocks } from '../../utils/reports/reportDateTime'
import { ReportTimeZone, useReportTime } from '../ui/reportTimeZone'

/** Figures in cells that share their lines and always fill the row; narrow ones stand three abreast on phones. */
export function MetricRow({ isNarrow = false, children }: { isNarrow?: boolean; children: ReactNode }) {
  return (
    <dl
      className={classNames(
        'flex flex-wrap gap-px empty:hidden',
        isNarrow && 'max-sm:*:min-w-26 max-sm:*:pr-2 max-sm:*:py-2.5 sm:*:min-w-32 sm:*:py-3',
      )}
    >
      {children}
    </dl>
  )
}

/** Rows of figures, one below the other. */
export const METRIC_FRAME = 'grid gap-px overflow-hidden border bg-border'

interface MetricCardProps {
  label: string
  value: ReactNode
  accent?: boolean
  className?: string | false
}

export const MetricCard = memo(function MetricCard({ label, value, accent = false, className }: MetricCardProps) {
  return (
    <div
      className={classNames(
        'flex min-w-[min(100%,9rem)] flex-1 flex-col justify-between bg-card px-4 py-4 sm:px-5',
        className,
      )}
    >
      <dt className="text-label text-muted-foreground uppercase">{label}</dt>
      <dd className={classNames('mt-1 font-mono text-lg font-semibold wrap-anywhere', accent && 'text-destructive')}>
        {value}
      </dd>
    </div>
  )
})

interface ShiftMetricsGridProps {
  data: StructuredReportData
  durationHours: number
  complianceScore?: number
}

export const ShiftMetricsGrid = memo(function ShiftMetricsGrid(props: ShiftMetricsGridProps) {
  const { data, durationHours, complianceScore } = props
  const formatTime = useReportTime()
  const [before, after] = nameChangedClocks(data.shiftStartTime, data.shiftEndTime, useContext(ReportTimeZone))
  return (
    <div className={classNames(METRIC_FRAME, 'break-inside-avoid rounded-2xl')}>
      <dl className="flex flex-wrap items-baseline gap-x-4 gap-y-1 bg-card px-4 py-4 sm:px-5">
        <dt className="text-label text-muted-foreground uppercase max-sm:w-full">Shift</dt>
        <dd className="flex flex-1 justify-between gap-4 font-mono text-lg font-semibold">
          <span>
            {formatTime(data.shiftStartTime) + before} –{' '}
            <span className="inline-block">{formatTime(data.shiftEndTime) + after}</span>
          </span>
          <span>{durationHours}h</span>
        </dd>
      </dl>
      <MetricRow>
        <MetricCard label="Checkpoints" value={`${data.totalCheckpointsVisited} of ${data.totalCheckpointsExpected}`} />
        <MetricCard label="Incidents" value={data.incidents.length} accent={data.incidents.length > 0} />
        <MetricCard label="Evidence" value={data.imageCount} />
        <MetricCard label="Compliance" value={formatScore(complianceScore)} />
      </MetricRow>
      <MetricRow>
        <MetricCard label="Location Pings" value={`${data.locationPingCount} signals`} />
        <MetricCard label="Activity Events" value={data.activityTimeline.length} />
      </MetricRow>
    </div>
  )
})
