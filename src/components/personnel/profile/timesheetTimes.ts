import { HOUR_MS, MINUTE_MS } from '../../../config/constants'
import type { TimeLog } from '../../../types/user'
import { toLocalDateKey } from '../../../utils/reports/reportDateTime'

/** "7h 59m", cut to whole minutes. */
export function formatDuration({ startTime, endTime }: TimeLog): string {
  if (!endTime) return 'No end'
  const length = endTime - startTime
  return `${Math.floor(length / HOUR_MS)}h ${Math.floor((length % HOUR_MS) / MINUTE_MS)}m`
}

/** The value of a date-time input, in the device's zone; empty without a time. */
export function toDateTimeInput(time: number): string {
  if (!time) return ''
  const date = new Date(time)
  const [hours, minutes] = [date.getHours(), date.getMinutes()].map((part) => String(part).padStart(2, '0'))
  return `${toLocalDateKey(time)}T${hours}:${minutes}`
}

/** A time left as it was keeps its seconds, and its hour where the clock shows the same one twice. */
export function readDateTimeInput(text: string, shownTime: number): number {
  return text === toDateTimeInput(shownTime) ? shownTime : new Date(text).getTime()
}
