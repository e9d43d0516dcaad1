import { formatReportDate, formatReportDateTime, formatReportTime } from '../../../utils/reports/reportDateTime'
import type { ShiftDetailProps } from './ShiftDetail'
import type { ShiftFacts } from './useShiftFigures'

/** "North Gate · Mar 5, 2026 · 10:00 PM – 06:00 AM • Harbor Trust" */
export function describeShift({ siteName, clientName, shiftStartTime }: ShiftDetailProps, facts: ShiftFacts): string {
  const { logs, knownEnd, timeZone } = facts
  const start = shiftStartTime ?? logs[0]?.timestamp
  const format = (time: number | undefined) => (time ? formatReportTime(time, undefined, timeZone) : '--:--')
  const day = start ? formatReportDate(start, { month: 'short' }, timeZone) : ''
  const shift = [siteName || 'Unknown Site', day, `${format(start)} – ${format(knownEnd)}`].join(' · ')
  return clientName ? `${shift} • ${clientName}` : shift
}

export function formatOriginalTimes(shift: ShiftDetailProps, timeZone: string | undefined): string | null {
  const { originalShiftStartTime: start, originalShiftEndTime: end } = shift
  if (!start || !end) return null
  return `Original: ${[start, end].map((time) => formatReportDateTime(time, undefined, timeZone)).join(' – ')}`
}
