import { memo } from 'react'
import { classNames } from '../../../utils/classNames'
import { formatScore } from '../../../utils/reports/compliance'
import { Badge } from '../../ui/Badge'
import { useReportTime } from '../../ui/reportTimeZone'
import { METRIC_FRAME, MetricCard, MetricRow } from '../ShiftMetricsGrid'
import { SCORE_LOOKS, scoreBand } from './scoreBand'
import type { ShiftFacts } from './useShiftFigures'

export const ShiftMetricsPanel = memo(function ShiftMetricsPanel({ facts }: { facts: ShiftFacts }) {
  const { figures, hours, structuredData, pings } = facts
  const { complianceScore, incidents, verification } = figures
  const { checkpoints, totalCheckpointsVisited, totalCheckpointsExpected, imageCount } = structuredData
  const formatTime = useReportTime()
  const score = verification.finalScore
  return (
    <>
      <div className={classNames(METRIC_FRAME, 'rounded-2xl')}>
        <MetricRow>
          <MetricCard label="Duration" value={`${hours}h`} />
          <MetricCard label="Checkpoints" value={`${totalCheckpointsVisited} of ${totalCheckpointsExpected}`} />
          <MetricCard label="Incidents" value={incidents.length} accent={incidents.length > 0} />
          <MetricCard label="Images" value={imageCount} />
        </MetricRow>
        <MetricRow>
          <MetricCard label="Location Confirmations" value={`${pings.length} signals`} />
          <MetricCard label="Patrol Compliance" value={formatScore(complianceScore)} />
          <MetricCard
            label="Verification Coverage"
            value={
              <>
                {score}%
                <span className="mt-1.5 block h-1.5 overflow-hidden rounded-full bg-muted">
                  <span
                    className={classNames('block h-full', SCORE_LOOKS[scoreBand(score)].bar)}
                    style={{ width: `${score}%` }}
                  />
                </span>
              </>
            }
          />
        </MetricRow>
      </div>
      <section className="rounded-2xl border bg-card">
        <h3 className="px-4 py-3 font-semibold sm:px-5">Checkpoint Log</h3>
        {checkpoints.length === 0 ? (
          <p className="px-4 pb-4 text-sm text-muted-foreground sm:px-5">No checkpoints scanned</p>
        ) : (
          <ul className="divide-y border-t text-sm">
            {checkpoints.map(({ name, scanMethod, timestamp, doubt }) => (
              <li key={`${name} ${timestamp}`} className="flex items-center gap-3 px-4 py-2.5 sm:px-5">
                <span className="min-w-0 flex-1 wrap-anywhere">
                  {name}
                  {doubt && <span className="block text-warning">Unverified, {doubt}</span>}
                </span>
                <Badge size="sm" variant="info">
                  {scanMethod}
                </Badge>
                <time className="font-mono text-muted-foreground">{formatTime(timestamp)}</time>
              </li>
            ))}
          </ul>
        )}
      </section>
    </>
  )
})
