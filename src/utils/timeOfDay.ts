import { MINUTE_MS } from '../config/constants'

const MAX_DELAY_MS = 2 * MINUTE_MS

/** Made at its first use, and once: the first formatter of all costs a phone a sixth of a second. */
export function timeFormat(locale: string | undefined, options: Intl.DateTimeFormatOptions) {
  let made: Intl.DateTimeFormat | undefined
  return {
    format(time: Date | number): string {
      made ??= new Intl.DateTimeFormat(locale, options)
      return made.format(time)
    },
  }
}

/** The time of day as the device writes it. */
export const CLOCK = timeFormat(undefined, { hour: '2-digit', minute: '2-digit' })

const DAY_AND_CLOCK = timeFormat(undefined, {
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
})

/** "4:05 PM" on every device. Needs no formatter: it is all that the first screen of the office writes. */
export function formatDeskClock(time: number, isExact = false): string {
  const [hours = '', minutes, seconds] = new Date(time).toTimeString().slice(0, 8).split(':')
  const clock = [Number(hours) % 12 || 12, minutes, ...(isExact ? [seconds] : [])].join(':')
  return `${clock} ${Number(hours) < 12 ? 'AM' : 'PM'}`
}

/** What a phone without a network had to keep for longer tells when it came in; null for all else. */
export function describeDelay(occurredAt: number, arrivedAt: number): string | null {
  if (arrivedAt - occurredAt <= MAX_DELAY_MS) return null
  const isSameDay = new Date(occurredAt).toDateString() === new Date(arrivedAt).toDateString()
  return `arrived ${(isSameDay ? CLOCK : DAY_AND_CLOCK).format(arrivedAt)}`
}

/** The time of day, and before it the day unless that is today. */
export function formatMoment(time: number): string {
  const isToday = new Date(time).toDateString() === new Date().toDateString()
  return (isToday ? CLOCK : DAY_AND_CLOCK).format(time)
}
