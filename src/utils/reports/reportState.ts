import type { ShiftReport } from '../../types/shiftReport'
import type { LateEntry, StructuredReportData } from '../../types/structuredReport'
// The backend's functions read this file too, and their runtime wants the endings.
import { cutText } from '../cutText.ts'
import { formatDuration, readShownLength } from '../formatDuration.ts'
import { groupBy } from '../groupBy.ts'
import {
  formatReportDate,
  formatReportDateTime,
  formatReportDay,
  formatReportSpan,
  formatReportTime,
  isSameMinute,
} from './reportDateTime.ts'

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
  const isAsBefore = isSameMinute(start, report.shiftStartTime) && isSameMinute(end, report.shiftEndTime)
  if (!start || !end || isAsBefore) return correction
  const format = (time: number) => formatReportTime(time, undefined, timeZone).replace(':00', '')
  // Whoever left the phone at home enters the hours on another day.
  const isOtherDay = formatReportDay(start, timeZone) !== formatReportDay(report.shiftStartTime ?? start, timeZone)
  const startDay = isOtherDay ? `${formatReportDay(start, timeZone)}, ` : ''
  const endDay = end - start >= DAY_MS ? `${formatReportDay(end, timeZone)}, ` : ''
  return `${correction}; before: ${startDay}${format(start)} to ${endDay}${format(end)}`
}

/**
 * The report's text is written when its officer opens the last sheet, perhaps long before the relief comes, and anew some time
 * after a correction, or never: its hours must be right at once.
 */
export function correctPeriod(text: string, report: CorrectedTimes, timeZone?: string): string {
  const { shiftStartTime: start, shiftEndTime: end } = report
  if (!start || !end) return text
  const period = `${formatReportSpan(start, end, timeZone)} (${formatDuration(readShownLength(start, end))})`
  return text.replace(/^((?:[-*] )?\*\*Shift Period(?::\*\*|\*\*:)) .*$/m, (_, label) => `${label} ${period}`)
}

/**
 * What each paper says of a shift that its phone may not have told to the end: of one that ended by itself, of one that the
 * office ended long after the phone was heard, and of one whose report has overtaken its entries.
 */
export const UNFINISHED =
  "The officer's phone may not have sent everything yet, so the times and entries of this shift may still change."

/** What a report says of a shift without any, unless its phone may still bring some. */
export const QUIET = 'The shift passed without incidents or special observations.'
export const QUIET_SO_FAR = 'No incidents or observations were recorded.'

/** Puts the sentence into the section that all documents show. */
export function markUnfinished(text: string): string {
  if (text.includes(UNFINISHED)) return text
  const [head = ''] = /^##.*summary.*$/im.exec(text) ?? []
  return text.replace(head, () => `${head || '## Summary'}\n${UNFINISHED}\n`).replace(QUIET, QUIET_SO_FAR)
}

/**
 * Whether the office has looked at each incident; the report's own status goes on saying that there were some. Of those that
 * a clean-up has deleted, the report itself remembers it.
 */
export function isReviewed(
  facts: Pick<StructuredReportData, 'incidents'> | null | undefined,
  wasReviewed: boolean | null | undefined,
): boolean {
  const incidents = facts?.incidents ?? []
  return incidents.length > 0 ? incidents.every((incident) => incident.isReviewed) : wasReviewed === true
}

export const LATE_ENTRIES_TITLE = 'Added After the Report'
const MAX_NAMED_LATE_ENTRIES = 5

/** A line for each time at which some came in: "Came in Dec 27, 2026, 2:05 PM: Verified Checkpoint: Main Gate (2:10 AM)". */
export function describeLateEntries(entries: LateEntry[] = [], timeZone?: string): string[] {
  const arrivals = groupBy(entries, ({ receivedAt }) => formatReportDateTime(receivedAt, undefined, timeZone))
  return [...arrivals].map(([arrival, late]) => {
    const named = late
      .slice(0, MAX_NAMED_LATE_ENTRIES)
      .map(({ timestamp, content }) => `${cutText(content, 140)} (${formatReportTime(timestamp, undefined, timeZone)})`)
    const others = late.length - named.length
    return `Came in ${arrival}: ${named.join('; ')}${others > 0 ? `; and ${others} more` : ''}`
  })
}
