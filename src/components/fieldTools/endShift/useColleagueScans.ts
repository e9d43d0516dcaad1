import { createLogger } from '../../../config/logger'
import { useLoad } from '../../../controllers/useLoad'
import { fetchColleagueScans } from '../../../services/logService'
import type { ColleagueScanRow } from '../../../utils/reports/shiftFacts'

const logger = createLogger('EndShiftSheet')

/** None without a line: the server counts them as soon as the report arrives. */
export function useColleagueScans(shiftId: string): ColleagueScanRow[] {
  const { data = [] } = useLoad(
    () =>
      fetchColleagueScans(shiftId).catch((error) => {
        logger.warn("Colleagues' scans could not be read:", error)
        return []
      }),
    [shiftId],
  )
  return data
}
