import { createLogger } from '../config/logger'
import type { PathPointsSaveResult } from '../types/guard'
import type { GeoPoint, PathPoint } from '../types/site'
import { splitIntoBatches } from '../utils/batches'
import { isAuthError } from '../utils/errors'
import { wait } from '../utils/wait'
import { readAllPages, readAnswer, readCount } from './backend/backendAnswers'
import { findSessionError } from './backend/deviceSession'
import { requireBackendClient } from './backendClient'

const logger = createLogger('GuardService')

const ROWS_PER_READ = 1000
const PATH_COLUMNS = 'location_lat, location_lng, timestamp'

interface PathRow {
  location_lat: number
  location_lng: number
  timestamp: string
}

/** Saves the own walked path in batches. Buffers go up more than once, so known points are skipped. */
export async function saveGuardPathPoints(
  points: PathPoint[],
  { batchSize = 50, maxRetries = 2 } = {},
): Promise<PathPointsSaveResult> {
  requireBackendClient()
  if (points.length === 0) return { success: true, savedCount: 0, failedCount: 0 }
  const sessionError = await findSessionError()
  if (sessionError) return { ...failAll(points, isAuthError(sessionError)), error: sessionError }

  const saved = new Set<PathPoint>()
  let authError = false
  let lastError: unknown
  for (const [index, batch] of splitIntoBatches(points, batchSize).entries()) {
    const error = await saveBatch(batch, index + 1, maxRetries)
    if (!error) for (const point of batch) saved.add(point)
    else lastError = error
    authError = isAuthError(error)
    if (authError) break
  }
  const failedPoints = points.filter((point) => !saved.has(point))
  if (failedPoints.length === 0) return { success: true, savedCount: points.length, failedCount: 0 }

  const savedCount = points.length - failedPoints.length
  logger.warn(`Path points save completed with failures: ${savedCount} saved, ${failedPoints.length} failed`)
  return { success: false, savedCount, failedCount: failedPoints.length, failedPoints, authError, error: lastError }
}

/** The path of a patrol, oldest point first, as far as the backend has it. */
export async function fetchShiftPath(shiftId: string): Promise<GeoPoint[]> {
  const rows = await readAllPages<PathRow>(ROWS_PER_READ, (first, last) =>
    requireBackendClient()
      .from('guard_paths')
      .select(PATH_COLUMNS)
      .eq('shift_id', shiftId)
      .order('timestamp')
      .order('id')
      .range(first, last),
  )
  return rows.map(mapPathRow)
}

/** How many positions it has. */
export function countShiftPath(shiftId: string): Promise<number> {
  const points = requireBackendClient().from('guard_paths').select('*', { count: 'exact', head: true })
  return readCount(points.eq('shift_id', shiftId))
}

function mapPathRow({ location_lat: lat, location_lng: lng, timestamp }: PathRow): GeoPoint {
  return { lat, lng, timestamp: Date.parse(timestamp) }
}

function failAll(points: PathPoint[], authError: boolean): PathPointsSaveResult {
  return { success: false, savedCount: 0, failedCount: points.length, failedPoints: points, authError }
}

/** Resolves to the last error, or null when the batch is saved. */
async function saveBatch(batch: PathPoint[], batchNumber: number, maxRetries: number): Promise<unknown> {
  const points = batch.map(({ shiftId, lat, lng, timestamp }) => ({
    shift_id: shiftId,
    lat,
    lng,
    timestamp: new Date(timestamp).toISOString(),
  }))
  for (let attempt = 0; ; attempt++) {
    try {
      await readAnswer(requireBackendClient().rpc('record_path', { p_points: points }))
      return null
    } catch (error) {
      if (isAuthError(error)) {
        logger.error(`Guard path batch ${batchNumber} failed due to auth/session error:`, error)
        return error
      }
      if (attempt >= maxRetries) {
        logger.error(`Failed to save path batch ${batchNumber} after ${attempt + 1} attempts:`, error)
        return error
      }
      await wait(1000 * 2 ** attempt)
      logger.warn(`Retrying batch ${batchNumber}, attempt ${attempt + 2}`)
    }
  }
}
