import { MINUTE_MS } from '../../../../src/config/constants.ts'
import { isTimeZone } from '../reportClock.ts'
import { toPlainSpaces } from '../scheduledReports/period.ts'

/** Writes times as the asking device shows them. */
export interface AssistantClock {
  now: number
  timeZone: string
  time(value: number | string): string
  day(value: number | string): string
  moment(value: number | string): string
}

export function createAssistantClock(timeZone: unknown, now = Date.now()): AssistantClock {
  const zone = isTimeZone(timeZone) ? timeZone : 'UTC'
  const format = (options: Intl.DateTimeFormatOptions) => {
    const formatter = new Intl.DateTimeFormat('en-US', { ...options, timeZone: zone })
    return (value: number | string) => toPlainSpaces(formatter.format(new Date(value)))
  }
  return {
    timeZone: zone,
    now,
    time: format({ hour: 'numeric', minute: '2-digit' }),
    day: format({ month: 'long', day: 'numeric', year: 'numeric' }),
    moment: format({ month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' }),
  }
}

/** "2 h 05 min", cut to whole minutes, as hours are everywhere: a report must not tell the client more than the timesheet. */
export function writeDuration(durationMs: number): string {
  const minutes = Math.max(0, Math.floor(durationMs / MINUTE_MS))
  const hours = Math.floor(minutes / 60)
  return hours > 0 ? `${hours} h ${String(minutes % 60).padStart(2, '0')} min` : `${minutes} min`
}
