import type { ShiftReport } from '../../types/shiftReport'
import type { StructuredReportData } from '../../types/structuredReport'
// The backend's functions read this file too, and their runtime wants the ending.
import { formatReportDate, formatReportDay, formatReportTime } from './reportDateTime.ts'

const DAY_MS = 86_400_000

export type CorrectedTimes = Partial<
  Pick<
    ShiftReport,
    'correctedAt' | 'shiftStartTime' | 'shiftEndTime' | 'originalShiftStartTime' | 'originalShiftEndTime'
  >
>

/**
 * What each paper says of a shift whose times were corrected, since earlier ones tell others. The reason given for it stays in
 * the office. Null for all other shifts.
 */
export function describeCorrection(report: CorrectedTimes, timeZone?: string): string | null {
  const { correctedAt, originalShiftStartTime: start, originalShiftEndTime: end } = report
  if (!correctedAt) return null
  const correction = `Corrected ${formatReportDate(correctedAt, { month: 'short' }, timeZone)}`
  const isAsBefore = start === report.shiftStartTime && end === report.shiftEndTime
  if (!start || !end || isAsBefore) return correction
  const format = (time: number) => formatReportTime(time, undefined, timeZone).replace(':00', '')
  const endDay = end - start >= DAY_MS ? `${formatReportDay(end, timeZone)}, ` : ''
  return `${correction}; before: ${format(start)} to ${endDay}${format(end)}`
}

/** Whether the office has looked at each incident; the report's own status goes on saying that there were some. */
export function isReviewed(facts: Pick<StructuredReportData, 'incidents'> | null | undefined): boolean {
  const incidents = facts?.incidents ?? []
  return incidents.length > 0 && incidents.every((incident) => incident.isReviewed)
}
