import { Users } from 'lucide-react'
import { type ReactNode, useContext } from 'react'
import type { SiteReportSummary } from '../../../types/siteReport'
import { formatReportSpan } from '../../../utils/reports/reportDateTime'
import { formatGap } from '../../../utils/reports/shiftCoverage'
import { Notice } from '../../ui/Notice'
import { ReportTimeZone } from '../../ui/reportTimeZone'

interface SiteCoverageProps {
  coverage: SiteReportSummary['coverageAnalysis']
  hasGapWarnings: boolean
}

/** When several people were on site, and when nobody was. */
export function SiteCoverage({ coverage, hasGapWarnings }: SiteCoverageProps) {
  const { hasOverlaps, hasGaps, overlappingShifts, coverageGaps, totalGapMinutes } = coverage
  const timeZone = useContext(ReportTimeZone)
  const formatSpan = (start: number, end: number) => formatReportSpan(start, end, timeZone)
  const areGapsShown = hasGapWarnings && hasGaps
  if (!hasOverlaps && !areGapsShown) return null
  return (
    <section className="space-y-2">
      <h3 className="font-semibold">Coverage Analysis</h3>
      {areGapsShown && (
        <Notice tone="warning" title={`Coverage Gaps (${coverageGaps.length})`}>
          <p>Total uncovered time: {formatGap(totalGapMinutes, ' minutes')}</p>
          <Lines>
            {coverageGaps.map(({ precedingReportId, followingReportId, gapMinutes, gapStart, gapEnd, ...names }) => (
              <li key={`${precedingReportId} ${followingReportId}`} className="flex flex-wrap gap-x-3">
                <span className="flex-1">
                  {names.precedingGuardName} → {names.followingGuardName}
                </span>
                <span className="font-mono text-warning">{formatGap(gapMinutes, ' min')} gap</span>
                <span className="font-mono">{formatSpan(gapStart, gapEnd)}</span>
              </li>
            ))}
          </Lines>
        </Notice>
      )}
      {hasOverlaps && (
        <Notice icon={Users} title={`Overlapping Shifts (${overlappingShifts.length})`}>
          <p>Multiple officers were on duty at the same time</p>
          <Lines>
            {overlappingShifts.map(({ reportId1, reportId2, guardName1, guardName2, overlapMinutes, ...times }) => (
              <li key={`${reportId1} ${reportId2}`} className="flex flex-wrap justify-between gap-x-3">
                <span>
                  {guardName1} and {guardName2} overlapped for {overlapMinutes} minutes
                </span>
                <span className="font-mono">{formatSpan(times.overlapStart, times.overlapEnd)}</span>
              </li>
            ))}
          </Lines>
        </Notice>
      )}
    </section>
  )
}

function Lines({ children }: { children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a text without any control must scroll by keyboard too.
    <ul tabIndex={0} className="mt-1 max-h-60 space-y-1 overflow-y-auto text-muted-foreground">
      {children}
    </ul>
  )
}
