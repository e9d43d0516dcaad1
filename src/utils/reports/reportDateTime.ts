import { HOUR_MS } from '../../config/constants.ts'

/** Day keys ("2026-03-01") stand for a whole local day, other texts for the moment that the platform reads in them. */
export type DateValue = Date | number | string

const CLOCK = { hour: 'numeric', minute: '2-digit' } as const
const DAY_START = [0, 0, 0, 0] as const
const DAY_NOON = [12, 0, 0, 0] as const
const DAY_END = [23, 59, 59, 999] as const

export function toDateValue(value: DateValue): Date {
  return typeof value === 'string' ? parseDateKey(value) : new Date(value)
}

/** Noon is the default because it stays on the same day in nearly every other zone. */
export function parseDateKey(text: string, anchor: 'start' | 'noon' | 'end' = 'noon'): Date {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(text.trim()) ?? []
  if (!year) return new Date(text)
  const time = anchor === 'start' ? DAY_START : anchor === 'end' ? DAY_END : DAY_NOON
  return new Date(Number(year), Number(month) - 1, Number(day), ...time)
}

/** The day on the device's calendar. A day key is read as midnight UTC here: turn it into a date first. */
export function toLocalDateKey(value: DateValue): string {
  const date = new Date(value)
  const year = String(date.getFullYear()).padStart(4, '0')
  const month = String(date.getMonth() + 1).padStart(2, '0')
  const day = String(date.getDate()).padStart(2, '0')
  return `${year}-${month}-${day}`
}

/** The value of a date input. */
export const toDateInputValue = toLocalDateKey

/** A date at exactly midnight UTC was stored as a bare day, which no zone may shift. */
export function toDateKey(date: Date): string {
  const iso = date.toISOString()
  return iso.endsWith('T00:00:00.000Z') ? iso.slice(0, 10) : toLocalDateKey(date)
}

export function formatReportDate(value: DateValue, options?: Intl.DateTimeFormatOptions, timeZone?: string): string {
  return format(value, { year: 'numeric', month: 'numeric', day: 'numeric', ...options }, timeZone)
}

/** "Nov 24", where the year is plain. */
export function formatReportDay(value: DateValue, timeZone?: string): string {
  return formatReportDate(value, { month: 'short', year: undefined }, timeZone)
}

export function formatReportTime(value: DateValue, options?: Intl.DateTimeFormatOptions, timeZone?: string): string {
  return format(value, { ...CLOCK, ...options }, timeZone) + nameDoubledClock(value, timeZone)
}

/** Papers tell no seconds, and whoever puts corrected times back types none: a smaller difference is no change. */
export function isSameMinute(one: number | null | undefined, other: number | null | undefined): boolean {
  return Math.floor((one ?? 0) / 60_000) === Math.floor((other ?? 0) / 60_000)
}

/** "3:01 AM", and "Dec 29, 3:01 AM" where readers would take it for a time of another day, such as "Dec 28". */
export function formatTimeUnder(shownDay: string | undefined, value: DateValue, timeZone?: string): string {
  const time = formatReportTime(value, undefined, timeZone)
  const day = formatReportDay(value, timeZone)
  // In narrow columns the day stands above the time, which stays whole.
  return shownDay === undefined || shownDay === day ? time : `${day}, ${time.replace(' ', '\u00a0')}`
}

/** "Nov 26, 6:00 AM – 2:00 PM", with the end's day where that is another one. */
export function formatReportSpan(start: number, end: number, timeZone?: string): string {
  const day = formatReportDay(start, timeZone)
  const [before, after] = nameChangedClocks(start, end, timeZone)
  return `${day}, ${formatReportTime(start, undefined, timeZone)}${before} – ${formatTimeUnder(day, end, timeZone)}${after}`
}

export function formatReportDateTime(
  value: DateValue,
  options?: Intl.DateTimeFormatOptions,
  timeZone?: string,
): string {
  const parts = { year: 'numeric', month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' } as const
  return format(value, { ...parts, ...options }, timeZone) + nameDoubledClock(value, timeZone)
}

/** Such as "PST": what the clocks of a zone, or else of this device, are called at a moment. */
export function formatClockName(time: number, timeZone?: string): string {
  const parts = readFormat({ timeZoneName: 'short' }, timeZone).formatToParts(time)
  return parts.find(({ type }) => type === 'timeZoneName')?.value ?? ''
}

/** Such as " PDT" in the hour that the clocks show twice, in the autumn: its times say nothing without it. Else nothing. */
export function nameDoubledClock(value: DateValue, timeZone?: string): string {
  const time = toDateValue(value).getTime()
  const shown = format(time, CLOCK, timeZone)
  const isDoubled = [time - HOUR_MS, time + HOUR_MS].some((other) => format(other, CLOCK, timeZone) === shown)
  return isDoubled && !Number.isNaN(time) ? ` ${formatClockName(time, timeZone)}` : ''
}

/** Such as " PST", for behind a time that does not name its clock itself. */
export function nameClock(time: number, timeZone?: string): string {
  return nameDoubledClock(time, timeZone) ? '' : ` ${formatClockName(time, timeZone)}`
}

/** Such as " PDT" and " PST", where the clocks changed during a shift and its hours would not fit the times; else nothing. */
export function nameChangedClocks(start: number, end: number, timeZone?: string): [string, string] {
  return formatClockName(start, timeZone) === formatClockName(end, timeZone)
    ? ['', '']
    : [nameClock(start, timeZone), nameClock(end, timeZone)]
}

/** Such as "America/Los Angeles". */
export function nameTimeZone(timeZone?: string): string {
  return readFormat({}, timeZone).resolvedOptions().timeZone.replaceAll('_', ' ')
}

function format(value: DateValue, options: Intl.DateTimeFormatOptions, timeZone: string | undefined): string {
  const date = toDateValue(value)
  return Number.isNaN(date.getTime()) ? String(date) : readFormat(options, timeZone).format(date)
}

/** Kept: a phone takes a millisecond to make one, and a report has hundreds of times. */
const formats = new Map<string, Intl.DateTimeFormat>()

function readFormat(options: Intl.DateTimeFormatOptions, timeZone: string | undefined): Intl.DateTimeFormat {
  const key = JSON.stringify([options, timeZone])
  const known = formats.get(key) ?? makeFormat(options, timeZone)
  formats.set(key, known)
  return known
}

function makeFormat(options: Intl.DateTimeFormatOptions, timeZone: string | undefined): Intl.DateTimeFormat {
  try {
    return new Intl.DateTimeFormat(undefined, timeZone ? { ...options, timeZone } : options)
  } catch (error) {
    // A site's zone is free text: one that the device does not know must not take the screen away.
    if (timeZone && error instanceof RangeError) return new Intl.DateTimeFormat(undefined, options)
    throw error
  }
}
