import { HOUR_MS, MINUTE_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import { ACTIVE_STATUSES, GuardStatus, type OrphanCleanupResult } from '../types/guard'
import { ShiftStatus } from '../types/shift'
import { readTime } from '../utils/clock'
import { readAnswer } from './backend/backendAnswers'
import { backendClient, requireBackendClient } from './backendClient'
import { endPatrolAsAdmin, offDutyValues } from './guardService'
import { createTimeLog } from './timeLogService'

const logger = createLogger('GuardService')

interface OrphanedRow {
  user_id: string
  organization_id: string | null
  site_name: string | null
  shift_start_time: string | null
  /** The last heartbeat. */
  updated_at: string
}

/** Ends patrols of others that sent no heartbeat for `maxAgeHours`, each at its last heartbeat. */
export async function cleanupOrphanedShifts(maxAgeHours = 24, userId?: string): Promise<OrphanCleanupResult> {
  const cleanedUserIds: string[] = []
  if (!backendClient) {
    logger.warn('The backend is not available for the clean-up of orphaned shifts')
    return { cleanedCount: 0, cleanedUserIds }
  }
  let orphans: OrphanedRow[]
  try {
    orphans = await readOrphans(cutoffTime(maxAgeHours), [GuardStatus.ON_PATROL], userId)
  } catch (error) {
    logger.error('Error fetching orphaned shifts:', error)
    return { cleanedCount: 0, cleanedUserIds }
  }
  for (const orphan of orphans) {
    try {
      // The officer may have come back while earlier rows were ended.
      const [current] = await readOrphans(cutoffTime(maxAgeHours), [GuardStatus.ON_PATROL], orphan.user_id)
      if (!current) continue
      await endPatrolAsAdmin(current.user_id, current.organization_id, Date.parse(current.updated_at))
      cleanedUserIds.push(current.user_id)
      logger.info(`Cleaned up orphaned shift for user ${current.user_id} at site ${current.site_name}`)
    } catch (error) {
      logger.error(`Error cleaning up orphaned shift for user ${orphan.user_id}:`, error)
    }
  }
  logger.info(`Orphaned shift cleanup complete: ${cleanedUserIds.length} shifts ended`)
  return { cleanedCount: cleanedUserIds.length, cleanedUserIds }
}

/**
 * Ends the signed-in officer's own patrol when it sent no heartbeat for `maxAgeHours`; true when it was ended.
 * The hours come first and the status row last: whatever fails in between, the next call does again.
 */
export async function checkAndCleanupUserOrphanedShift(userId: string, maxAgeHours = 14): Promise<boolean> {
  if (!backendClient) return false
  try {
    const [orphan] = await readOrphans(cutoffTime(maxAgeHours), ACTIVE_STATUSES, userId)
    // That answer may have put this device's clock right.
    const cutoff = cutoffTime(maxAgeHours)
    if (!orphan || Date.parse(orphan.updated_at) >= Date.parse(cutoff)) return false
    if (orphan.shift_start_time) await closeShiftRecords(userId, orphan.shift_start_time, orphan.updated_at)
    const ended = await readAnswer<unknown[]>(
      backendClient
        .from('guards')
        .update(offDutyValues())
        .eq('user_id', userId)
        .in('status', ACTIVE_STATUSES)
        .lt('updated_at', cutoff)
        .select('user_id'),
    )
    if (ended.length > 0) logger.info(`Cleaned up orphaned shift for user ${userId}`)
    return ended.length > 0
  } catch (error) {
    logger.error(`Error cleaning up orphaned shift for user ${userId}:`, error)
    return false
  }
}

function cutoffTime(maxAgeHours: number): string {
  return new Date(readTime() - maxAgeHours * HOUR_MS).toISOString()
}

function readOrphans(cutoff: string, statuses: GuardStatus[], userId?: string): Promise<OrphanedRow[]> {
  const query = requireBackendClient()
    .from('guards')
    .select('user_id, organization_id, site_name, shift_start_time, updated_at')
    .in('status', statuses)
    .lt('updated_at', cutoff)
  return readAnswer(userId ? query.eq('user_id', userId) : query)
}

/** Leaves the hours up to the last heartbeat, as the backend does: none for less than a minute. */
async function closeShiftRecords(userId: string, startTime: string, lastHeartbeat: string): Promise<void> {
  if (Date.parse(lastHeartbeat) - Date.parse(startTime) >= MINUTE_MS) {
    await createTimeLog(userId, Date.parse(startTime), Date.parse(lastHeartbeat))
  }
  await readAnswer(
    requireBackendClient()
      .from('shifts')
      .update({
        status: ShiftStatus.COMPLETED,
        end_time: lastHeartbeat,
        updated_at: new Date().toISOString(),
      })
      .eq('user_id', userId)
      .eq('start_time', startTime)
      .neq('status', ShiftStatus.COMPLETED),
  )
}
