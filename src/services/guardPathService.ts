import { createLogger } from '../config/logger'
import { GuardStatus, type PathPointsSaveResult } from '../types/guard'
import type { GeoPoint } from '../types/site'
import { splitIntoBatches } from '../utils/batches'
import { isAuthError } from '../utils/errors'
import { wait } from '../utils/wait'
import { readAnswer, readCount } from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'
import { findSessionError } from './guardStatusService'

const logger = createLogger('GuardService')

const MAX_POINTS_READ = 5000
/** Buffered points are hours old, not weeks: they lie in one of the last shifts. */
const MAX_SHIFTS_READ = 50
/** Phones hand over a fix that is up to half a minute old, and their clocks differ from the backend's. */
const SHIFT_EDGE_MS = 60_000

/**
 * Saves the walked path in batches. Points that come late, after the patrol ended, are taken when their time
 * lies in one of the officer's shifts; buffers go up more than once, so known points are skipped.
 */
export async function saveGuardPathPoints(
  userId: string,
  points: GeoPoint[],
  { batchSize = 50, maxRetries = 2 } = {},
): Promise<PathPointsSaveResult> {
  requireBackendClient()
  if (points.length === 0) return { success: true, savedCount: 0, failedCount: 0 }
  const sessionError = await findSessionError()
  if (sessionError) return { ...failAll(points, isAuthError(sessionError)), error: sessionError }

  let guardId: string | undefined
  let accepted = points
  try {
    const guard = await readStatusRow(userId)
    guardId = guard?.id
    if (guard && guard.status !== GuardStatus.ON_PATROL) accepted = await keepPointsOnShift(userId, points)
  } catch (error) {
    logger.error('Failed to look up active guard for path save:', error)
    return { ...failAll(points, isAuthError(error)), error }
  }
  if (!guardId || accepted.length === 0) {
    logger.debug('No active guard record found for path saving')
    return failAll(points, false)
  }

  const saved = new Set<GeoPoint>()
  let authError = false
  let lastError: unknown
  for (const [index, batch] of splitIntoBatches(accepted, batchSize).entries()) {
    const error = await saveBatch(guardId, batch, index + 1, maxRetries)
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

/** The officer's path between two times (both included), oldest point first. */
export async function getGuardPathPoints(
  userId: string,
  startTime: number,
  endTime: number,
  organizationId?: string,
): Promise<GeoPoint[]> {
  const client = requireBackendClient()
  const query = client
    .from('guard_paths')
    .select('location_lat, location_lng, timestamp')
    .eq('user_id', userId)
    .gte('timestamp', new Date(startTime).toISOString())
    .lte('timestamp', new Date(endTime).toISOString())
    .order('timestamp', { ascending: true })
    .limit(MAX_POINTS_READ)
  try {
    const rows = await readAnswer<{ location_lat: number; location_lng: number; timestamp: string }[]>(
      organizationId ? query.eq('organization_id', organizationId) : query,
    )
    return rows.map((row) => ({
      lat: row.location_lat,
      lng: row.location_lng,
      timestamp: Date.parse(row.timestamp),
    }))
  } catch (error) {
    logger.error('Error fetching guard path points:', error)
    return []
  }
}

/** How many positions were recorded between two times. */
export function countGuardPathPoints(userId: string, startTime: number, endTime: number): Promise<number> {
  return readCount(
    requireBackendClient()
      .from('guard_paths')
      .select('*', { count: 'exact', head: true })
      .eq('user_id', userId)
      .gte('timestamp', new Date(startTime).toISOString())
      .lte('timestamp', new Date(endTime).toISOString()),
  )
}

function failAll(points: GeoPoint[], authError: boolean): PathPointsSaveResult {
  return { success: false, savedCount: 0, failedCount: points.length, failedPoints: points, authError }
}

function readStatusRow(userId: string): Promise<{ id: string; status: GuardStatus } | null> {
  return readAnswer(requireBackendClient().from('guards').select('id, status').eq('user_id', userId).maybeSingle())
}

async function keepPointsOnShift(userId: string, points: GeoPoint[]): Promise<GeoPoint[]> {
  const newest = Math.max(...points.map((point) => point.timestamp))
  const shifts = await readAnswer<{ start_time: string; end_time: string | null }[]>(
    requireBackendClient()
      .from('shifts')
      .select('start_time, end_time')
      .eq('user_id', userId)
      .lte('start_time', new Date(newest + SHIFT_EDGE_MS).toISOString())
      .order('start_time', { ascending: false })
      .limit(MAX_SHIFTS_READ),
  )
  const spans = shifts.map((shift) => ({
    start: Date.parse(shift.start_time) - SHIFT_EDGE_MS,
    end: shift.end_time ? Date.parse(shift.end_time) + SHIFT_EDGE_MS : Number.POSITIVE_INFINITY,
  }))
  return points.filter(({ timestamp }) => spans.some(({ start, end }) => timestamp >= start && timestamp <= end))
}

/** Resolves to the last error, or null when the batch is saved. */
async function saveBatch(
  guardId: string,
  batch: GeoPoint[],
  batchNumber: number,
  maxRetries: number,
): Promise<unknown> {
  for (let attempt = 0; ; attempt++) {
    try {
      await readAnswer(
        requireBackendClient()
          .from('guard_paths')
          .upsert(
            batch.map((point) => ({
              guard_id: guardId,
              location_lat: point.lat,
              location_lng: point.lng,
              timestamp: new Date(point.timestamp).toISOString(),
            })),
            { onConflict: 'guard_id,timestamp', ignoreDuplicates: true },
          ),
      )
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
