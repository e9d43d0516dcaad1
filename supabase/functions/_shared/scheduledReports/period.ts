import type { ReportFrequency } from '../../../../src/types/scheduledReport.ts'

const DAY_MS = 86_400_000

/** The days that a report covers, on the calendar of its zone. */
export interface ReportPeriod {
  /** As "2026-03-02", oldest first. */
  days: [string, ...string[]]
  start: Date
  /** The first moment after it. */
  end: Date
  label: string
  /** When the report before this one was due. */
  lastDue: Date
  /** When this one is. */
  due: Date
}

/** The day before, the 7 days before or the month before. */
export function findReportPeriod(frequency: ReportFrequency, timeZone: string, due = Date.now()): ReportPeriod {
  const today = Date.parse(writeDay(due, timeZone))
  const month = new Date(today)
  const [first, next] = {
    daily: [today - DAY_MS, today],
    weekly: [today - 7 * DAY_MS, today],
    monthly: [
      Date.UTC(month.getUTCFullYear(), month.getUTCMonth() - 1),
      Date.UTC(month.getUTCFullYear(), month.getUTCMonth()),
    ],
  }[frequency] as [number, number]
  const others = Array.from({ length: (next - first) / DAY_MS - 1 }, (_, i) => toKey(first + (i + 1) * DAY_MS))
  const dueClock = due + readOffset(due, timeZone)
  // A month may be too short for the same day.
  const lastDueClock = Math.min(dueClock - next + first, next - DAY_MS + (dueClock % DAY_MS))
  return {
    days: [toKey(first), ...others],
    start: findMoment(first, timeZone),
    end: findMoment(next, timeZone),
    label: describe(frequency, first, next - DAY_MS),
    lastDue: findMoment(lastDueClock, timeZone),
    due: new Date(due),
  }
}

function describe(frequency: ReportFrequency, first: number, last: number): string {
  const options: Record<ReportFrequency, Intl.DateTimeFormatOptions> = {
    daily: { dateStyle: 'full' },
    weekly: { dateStyle: 'long' },
    monthly: { year: 'numeric', month: 'long' },
  }
  const format = new Intl.DateTimeFormat('en-US', { ...options[frequency], timeZone: 'UTC' })
  return toPlainSpaces(format.formatRange(first, last))
}

/** The format's thin spaces are missing from many fonts. */
export function toPlainSpaces(text: string): string {
  return text.replace(/\s/g, ' ')
}

/**
 * When the zone's clocks show what clocks of UTC show at `clock`. Around a change they may do so twice or never: the
 * later moment then, like the database, which plans the reports.
 */
function findMoment(clock: number, timeZone: string): Date {
  const moments = [clock - DAY_MS, clock + DAY_MS].map((time) => clock - readOffset(time, timeZone))
  const shown = moments.filter((moment) => moment + readOffset(moment, timeZone) === clock)
  return new Date(Math.max(...(shown.length > 0 ? shown : moments)))
}

/** How far the zone's clocks are ahead of UTC (ms). */
function readOffset(time: number, timeZone: string): number {
  // Swedish writes "2026-03-02 08:00:00".
  const clock = new Intl.DateTimeFormat('sv-SE', { dateStyle: 'short', timeStyle: 'medium', timeZone }).format(time)
  return Date.parse(`${clock.replace(' ', 'T')}Z`) - time
}

function writeDay(time: number, timeZone: string): string {
  return new Intl.DateTimeFormat('sv-SE', { dateStyle: 'short', timeZone }).format(time)
}

function toKey(day: number): string {
  return new Date(day).toISOString().slice(0, 10)
}
