import { MINUTE_MS } from '../config/constants'

const MAX_DELAY_MS = 2 * MINUTE_MS

/** The time of day as the device writes it. Made once: a phone takes a good part of a millisecond for each. */
export const CLOCK = new Intl.DateTimeFormat(undefined, { hour: '2-digit', minute: '2-digit' })

const DAY_AND_CLOCK = new Intl.DateTimeFormat(undefined, {
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
})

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
