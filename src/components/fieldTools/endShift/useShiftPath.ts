import { createLogger } from '../../../config/logger'
import { useLoad } from '../../../controllers/useLoad'
import { getGuardPathPoints } from '../../../services/guardPathService'
import type { GeoPoint } from '../../../types/site'
import { readTime } from '../../../utils/clock'

const logger = createLogger('EndShiftSheet')

/** The whole path of the shift: what the backend has of it, and what only this device has so far. */
export function useShiftPath(guardId: string, shiftStartTime: number, known: GeoPoint[]): GeoPoint[] {
  const { data: stored = [] } = useLoad(
    () =>
      getGuardPathPoints(guardId, shiftStartTime, readTime()).catch((error) => {
        logger.error('Error fetching location pings:', error)
        return []
      }),
    [guardId, shiftStartTime],
  )
  const last = stored.at(-1)
  return last ? [...stored, ...known.filter(({ timestamp }) => timestamp > last.timestamp)] : known
}
