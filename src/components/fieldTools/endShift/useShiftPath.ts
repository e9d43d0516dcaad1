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
  const last = stored.at(-1)
  return last ? [...stored, ...known.filter(({ timestamp }) => timestamp > last.timestamp)] : known
}
