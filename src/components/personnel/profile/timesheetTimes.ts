import { MINUTE_MS } from '../../../config/constants'
import type { TimeLog } from '../../../types/user'

/** Such as "7h 59m": what lies between the two times as they are shown, without their seconds. */
export function formatDuration({ startTime, endTime }: TimeLog): string {
  if (!endTime) return 'No end'
  const minutes = Math.floor(endTime / MINUTE_MS) - Math.floor(startTime / MINUTE_MS)
  return `${Math.floor(minutes / 60)}h ${minutes % 60}m`
}
