import { MINUTE_MS } from '../../../config/constants'
import type { TimeLog } from '../../../types/user'
import { readShownLength } from '../../../utils/formatDuration'

/** Such as "7h 59m". */
export function formatWorkedTime({ startTime, endTime }: TimeLog): string {
  if (!endTime) return 'No end'
  const minutes = readShownLength(startTime, endTime) / MINUTE_MS
  return `${Math.floor(minutes / 60)}h ${minutes % 60}m`
}
