import { DAY_MS } from '../config/constants'

// Periods count local calendar days back from now; each is cut at the UTC date of that moment.

/** The same time of day, that many calendar days earlier. */
export function daysAgo(days: number, from = new Date()): Date {
  const date = new Date(from)
  date.setDate(date.getDate() - days)
  return date
}

/** The `days` dates before that of `end`, oldest first: each once, also where the clocks have changed between them. */
export function listDatesBefore(end: Date, days: number): string[] {
  return Array.from({ length: days }, (_, index) => toUtcDate(new Date(end.getTime() - (days - index) * DAY_MS)))
}

/** Such as "2026-01-31". */
export function toUtcDate(time: Date): string {
  return time.toISOString().slice(0, 10)
}
