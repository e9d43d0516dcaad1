import { createLogger } from '../../../config/logger'
import { useLoad } from '../../../controllers/useLoad'
import { fetchShiftPath } from '../../../services/guardPathService'
import type { GeoPoint } from '../../../types/site'

const logger = createLogger('EndShiftSheet')

/** The whole path of the shift: what the backend has of it, and what only this device has so far. */
export function useShiftPath(shiftId: string, known: GeoPoint[]): GeoPoint[] {
  const { data: stored = [] } = useLoad(
    () =>
      fetchShiftPath(shiftId).catch((error) => {
        logger.error('Error fetching location pings:', error)
        return []
      }),
    [shiftId],
  )
  // The device knows how accurate its own points are.
  const points = new Map([...stored, ...known].map((point) => [Math.trunc(point.timestamp), point]))
  return [...points.values()].sort((one, other) => one.timestamp - other.timestamp)
}
