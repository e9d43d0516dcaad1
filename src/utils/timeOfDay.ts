import { MINUTE_MS } from '../config/constants'

const MAX_DELAY_MS = 2 * MINUTE_MS

interface TimeFormat {
  format: (time: Date | number | string) => string
}

/** Made at its first use, and once: the first formatter of all costs a phone a sixth of a second. */
export function timeFormat(locale: string | undefined, options: Intl.DateTimeFormatOptions): TimeFormat {
  let made: Intl.DateTimeFormat | undefined
  return {
    format(time) {
      made ??= new Intl.DateTimeFormat(locale, options)
      return made.format(new Date(time))
    },
  }
}

/** The device's own way. Most are American, whose first screens need no formatter. */
function localFormat(options: Intl.DateTimeFormatOptions, american: TimeFormat['format']): TimeFormat {
  const local = timeFormat(undefined, options)
  return { format: (time) => (navigator.language === 'en-US' ? american(time) : local.format(time)) }
}

/** "4:05 PM" on every device, or "4:05:09 PM". */
export function formatDeskClock(time: Date | number | string, isExact = false): string {
  const [hours = '', minutes, seconds] = new Date(time).toTimeString().slice(0, 8).split(':')
  const clock = [Number(hours) % 12 || 12, minutes, ...(isExact ? [seconds] : [])].join(':')
  return `${clock} ${Number(hours) < 12 ? 'AM' : 'PM'}`
}

/** "4:05 PM". */
const TIME = localFormat({ hour: 'numeric', minute: '2-digit' }, (time) => formatDeskClock(time))

/** "04:05 PM", where times stand in line. */
export const CLOCK = localFormat({ hour: '2-digit', minute: '2-digit' }, (time) =>
  formatDeskClock(time).padStart('04:05 PM'.length, '0'),
)

/** "Wed, Dec 9". */
export const DAY = localFormat({ weekday: 'short', month: 'short', day: 'numeric' }, (time) => {
  const [weekday, month, day] = new Date(time).toDateString().split(' ')
  return `${weekday}, ${month} ${Number(day)}`
})

/** "Dec 9, 2026". */
export const DATE = timeFormat(undefined, { dateStyle: 'medium' })
/** The same on every device. */
export const DESK_DATE = timeFormat('en-US', { dateStyle: 'medium' })

/** "Dec 9, 4:05 PM". */
export const DAY_AND_TIME = localFormat(
  { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' },
  (time) => `${DAY.format(time).slice('Wed, '.length)}, ${TIME.format(time)}`,
)

/** What a phone without a network had to keep for longer tells when it came in; null for all else. */
export function describeDelay(occurredAt: number, arrivedAt: number, clock = TIME): string | null {
  if (arrivedAt - occurredAt <= MAX_DELAY_MS) return null
  const isSameDay = new Date(occurredAt).toDateString() === new Date(arrivedAt).toDateString()
  return `arrived ${(isSameDay ? clock : DAY_AND_TIME).format(arrivedAt)}`
}

/** The time of day, and before it the day unless that is today. */
export function formatMoment(time: number, clock = TIME): string {
  const isToday = new Date(time).toDateString() === new Date().toDateString()
  return (isToday ? clock : DAY_AND_TIME).format(time)
}
