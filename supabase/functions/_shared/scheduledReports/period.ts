import { DAY_MS, HOUR_MS } from '../../../../src/config/constants.ts'
import type { ReportFrequency } from '../../../../src/types/scheduledReport.ts'

/** So long after midnight a shift belongs to the night of which a daily mail tells: later ones are the next day's. */
const NIGHT_MS = 4 * HOUR_MS

/** The days that a report covers, on the calendar of its zone. A shift belongs to the day on which it began at its site. */
export interface ReportPeriod {
  /** As "2026-03-02", oldest first. */
  days: [string, ...string[]]
  /** The last day of which it tells. Whoever reads in the morning wants to know the whole night, also what began after midnight. */
  lastDay: string
  start: Date
  /** The first moment after it. */
  end: Date
  /** Readers expect the shifts that began before it, so they must hear of those that cannot be told yet. */
  expectedUntil: Date
  label: string
  due: Date
  told: Told | null
}

/** What earlier mails have told: all up to this day that was recorded by this moment. */
export interface Told {
  day: string
  at: string
}

/**
 * All since the last mail; without one the day before, the 7 days before or the month before, and at least all `since`:
 * the frequency may have changed since the report was made.
 */
export function findReportPeriod(
  frequency: ReportFrequency,
  timeZone: string,
  due = Date.now(),
  told: Told | null = null,
  since = due,
): ReportPeriod {
  const today = Date.parse(writeDay(due, timeZone))
  const month = new Date(today)
  const [usual, next] = {
    daily: [today - DAY_MS, today],
    weekly: [today - 7 * DAY_MS, today],
    monthly: [
      Date.UTC(month.getUTCFullYear(), month.getUTCMonth() - 1),
      Date.UTC(month.getUTCFullYear(), month.getUTCMonth()),
    ],
  }[frequency] as [number, number]
  // One that goes out later than in the morning tells of its own day, too.
  const isLate = frequency === 'daily' && isAfternoon(due, timeZone)
  const last = isLate ? next : next - DAY_MS
  const first = told
    ? Math.min(Date.parse(told.day) + DAY_MS, findUntoldDay(told, timeZone), last)
    : Math.min(usual, Date.parse(writeDay(since, timeZone)))
  const others = Array.from({ length: (last - first) / DAY_MS }, (_, i) => toKey(first + (i + 1) * DAY_MS))
  const end = isLate ? new Date(due) : findMidnight(next, timeZone)
  return {
    days: [toKey(first), ...others],
    lastDay: toKey(frequency === 'daily' ? next : last),
    start: findMidnight(first, timeZone),
    end,
    expectedUntil: frequency === 'daily' && !isLate ? new Date(end.getTime() + NIGHT_MS) : end,
    label: describe(first, last + DAY_MS),
    due: new Date(due),
    told,
  }
}

/** Whoever asks for a weekly report, perhaps because the last regular one was lost, reads all that it told. */
export function findRequestedStart(
  frequency: ReportFrequency,
  dayOfWeek: number,
  timeZone: string,
  now: number,
): number {
  const daysSince = (new Date(writeDay(now, timeZone)).getUTCDay() - dayOfWeek + 7) % 7
  return frequency === 'weekly' ? now - (7 + daysSince) * DAY_MS : now
}

/** Of its own day, a mail has told the morning, or in the evening all but the night. */
function findUntoldDay({ at }: Told, timeZone: string): number {
  const day = Date.parse(writeDay(Date.parse(at), timeZone))
  return isAfternoon(Date.parse(at), timeZone) ? day + DAY_MS : day
}

function describe(first: number, next: number): string {
  const isWholeMonths = [first, next].every((day) => new Date(day).getUTCDate() === 1)
  const options: Intl.DateTimeFormatOptions = isWholeMonths
    ? { year: 'numeric', month: 'long' }
    : { dateStyle: next - first === DAY_MS ? 'full' : 'long' }
  const format = new Intl.DateTimeFormat('en-US', { ...options, timeZone: 'UTC' })
  return toPlainSpaces(format.formatRange(first, next - DAY_MS))
}

/** The format's thin spaces are missing from many fonts. */
export function toPlainSpaces(text: string): string {
  return text.replace(/\s/g, ' ')
}

/** When the day begins in the zone. Where the clocks change at midnight, it may not have one: the later moment then. */
function findMidnight(day: number, timeZone: string): Date {
  const moments = [day - DAY_MS, day + DAY_MS].map((time) => day - readOffset(time, timeZone))
  const shown = moments.filter((moment) => moment + readOffset(moment, timeZone) === day)
  return new Date(Math.max(...(shown.length > 0 ? shown : moments)))
}

function isAfternoon(time: number, timeZone: string): boolean {
  const hour = new Intl.DateTimeFormat('en-GB', { hour: 'numeric', hourCycle: 'h23', timeZone }).format(time)
  return Number(hour) >= 12
}

/** How far the zone's clocks are ahead of UTC (ms). */
function readOffset(time: number, timeZone: string): number {
  // Swedish writes "2026-03-02 08:00:00".
  const clock = new Intl.DateTimeFormat('sv-SE', { dateStyle: 'short', timeStyle: 'medium', timeZone }).format(time)
  return Date.parse(`${clock.replace(' ', 'T')}Z`) - time
}

export function writeDay(time: number, timeZone: string): string {
  return new Intl.DateTimeFormat('sv-SE', { dateStyle: 'short', timeZone }).format(time)
}

function toKey(day: number): string {
  return new Date(day).toISOString().slice(0, 10)
}
