import { HOUR_MS, MINUTE_MS } from '../../../config/constants'
import type { TimeLog } from '../../../types/user'

/** "7h 59m", cut to whole minutes. */
export function formatDuration({ startTime, endTime }: TimeLog): string {
  if (!endTime) return 'No end'
  const length = endTime - startTime
  return `${Math.floor(length / HOUR_MS)}h ${Math.floor((length % HOUR_MS) / MINUTE_MS)}m`
}
