import { DAY_MS, HOUR_MS } from '../../../config/constants'
import type { TimeLog, TimeLogStatus } from '../../../types/user'
import { formatDuration, readShownLength } from '../../../utils/formatDuration'

const WEEK_MS = 7 * DAY_MS
const QUARTER_MS = 90 * DAY_MS

/** Hours are texts with one decimal; the average is null without any shift. */
export function computeShiftLogStats(logs: TimeLog[], now: number) {
  const today = new Date(now)
  const week = logs.filter(({ startTime }) => startTime > now - WEEK_MS)
  // Older ones are listed for as long as they wait for an approval.
  const recent = logs.filter(({ startTime }) => startTime > now - QUARTER_MS)
  const month = logs.filter(({ startTime }) => {
    const start = new Date(startTime)
    return start.getMonth() === today.getMonth() && start.getFullYear() === today.getFullYear()
  })
  return {
    totalShifts: recent.length,
    weekShifts: week.length,
    weekHours: sumHours(week).toFixed(1),
    monthShifts: month.length,
    monthHours: sumHours(month).toFixed(1),
    avgHours: recent.length > 0 ? (sumHours(recent) / recent.length).toFixed(1) : null,
  }
}

function sumHours(logs: TimeLog[]): number {
  return logs.reduce((total, log) => total + readLength(log), 0) / HOUR_MS
}

/** Hours whose end is unknown count for nothing, as on the agency's side. */
function readLength({ startTime, endTime }: TimeLog): number {
  return endTime ? endTime - startTime : 0
}

export type ShiftLogFilter = 'ALL' | TimeLogStatus

/** Newest first. The search reads the date ("mon, jan 5") and the site. */
export function selectShiftLogs(logs: TimeLog[], filter: ShiftLogFilter, search: string): TimeLog[] {
  const text = search.trim() ? search.toLowerCase() : ''
  return logs
    .filter((log) => filter === 'ALL' || log.status === filter)
    .filter((log) =>
      [SEARCHED_DAY.format(log.startTime), readSiteName(log)].some((t) => t.toLowerCase().includes(text)),
    )
    .sort((one, other) => other.startTime - one.startTime)
}

export function readSiteName({ metadata }: TimeLog): string {
  return typeof metadata?.siteName === 'string' ? metadata.siteName : ''
}

const SEARCHED_DAY = new Intl.DateTimeFormat('en-US', { weekday: 'short', month: 'short', day: 'numeric' })

export function formatLength(log: TimeLog): string {
  return log.endTime ? formatDuration(readShownLength(log.startTime, log.endTime)) : 'No end'
}
