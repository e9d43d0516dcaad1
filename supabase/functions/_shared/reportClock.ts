import { formatReportDay, formatTimeUnder, nameDoubledClock } from '../../../src/utils/reports/reportDateTime.ts'

/** Writes a report's times as the clocks at the site showed them. */
export interface ReportClock {
  timeZone: string
  /** Its name for readers. */
  zone: string
  /** With its day where the shift began on another. */
  time(value: number | string): string
  dateTime(value: number | string): string
  /** A calendar day such as "2026-03-01", which no zone may shift. */
  date(day: string): string
  longDate(day: string): string
}

export function createReportClock(timezone: string | null, shiftStart?: string | null): ReportClock {
  const timeZone = chooseTimeZone(timezone)
  const shiftDay = shiftStart ? formatReportDay(shiftStart, timeZone) : undefined
  const format = (options: Intl.DateTimeFormatOptions, zone = timeZone) => {
    const formatter = new Intl.DateTimeFormat('en-US', { ...options, timeZone: zone })
    return (value: number | string) => formatter.format(new Date(value))
  }
  const formatMoment = format({ year: 'numeric', month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' })
  return {
    timeZone,
    zone: timeZone.replaceAll('_', ' '),
    time: (value) => formatTimeUnder(shiftDay, value, timeZone),
    dateTime: (value) => formatMoment(value) + nameDoubledClock(value, timeZone),
    date: format({ year: 'numeric', month: 'numeric', day: 'numeric' }, 'UTC'),
    longDate: format({ year: 'numeric', month: 'long', day: 'numeric' }, 'UTC'),
  }
}

/** Making a format takes long, and long lists ask for each of their rows. */
const knownTimeZones = new Set<unknown>()

/** Formatting with any other name throws. */
export function isTimeZone(name: unknown): name is string {
  try {
    if (typeof name !== 'string') return false
    if (!knownTimeZones.has(name)) new Date().toLocaleString('en-US', { timeZone: name })
    knownTimeZones.add(name)
    return true
  } catch {
    return false
  }
}

/** The first that is known. */
export function chooseTimeZone(...names: unknown[]): string {
  return names.find(isTimeZone) ?? 'UTC'
}
