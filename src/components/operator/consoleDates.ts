import { DESK_DATE, formatDeskClock } from '../../utils/timeOfDay'

/** Jan 5, 2026, 03:04 PM */
export function formatMinute(time: string | number, hasSeconds = false): string {
  return `${DESK_DATE.format(time)}, ${formatDeskClock(time, hasSeconds).replace(/^\d:/, '0$&')}`
}
