import { MINUTE_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import { type ShiftEventRow, ShiftEventType, ShiftStatus } from '../types/shift'
import { readTime } from '../utils/clock'
import { expectChange, ONCE_BY_ID, readAnswer } from './backend/backendAnswers'
import { backendClient, requireBackendClient } from './backendClient'

const logger = createLogger('GuardService')

const START_TOLERANCE_MS = 60_000

interface Position {
  lat: number
  lng: number
}

/** Ties a shift to its chat history; without a start time, to today's (UTC). */
export function buildGuardConversationId(userId: string, shiftStartTime?: number): string {
  return `guard-${userId}-${shiftStartTime ?? new Date().toISOString().slice(0, 10)}`
}

/** So that the report of an ended shift no longer waits for this phone. */
export async function noteAllSent(shiftId: string): Promise<void> {
  const noting = readAnswer(requireBackendClient().rpc('note_all_sent', { p_shift_id: shiftId }))
  await noting.catch((error) => logger.warn('The report still waits for this phone:', error))
}

/**
 * When the officer's shift was ended, and whether by nobody: its phone had been silent for too long. Null while it runs,
 * and for somebody else's.
 */
export async function fetchShiftEnd(
  shiftId: string,
  userId: string,
): Promise<{
  time: number
  isAutomatic: boolean
  isReported: boolean
  wasLocked: boolean
  siteName: string | null
} | null> {
  const shifts = requireBackendClient()
    .from('shifts')
    .select('end_time, is_auto_ended, locked_at, site_name, shift_reports(is_plain), time_logs(end_time)')
  const row = await readAnswer<{
    end_time: string | null
    is_auto_ended: boolean | null
    locked_at: string | null
    site_name: string | null
    shift_reports: { is_plain: boolean | null }[]
    time_logs: { end_time: string | null } | null
  } | null>(shifts.eq('id', shiftId).eq('user_id', userId).maybeSingle())
  if (!row?.end_time) return null
  return {
    // The office may have corrected the hours since.
    time: Date.parse(row.time_logs?.end_time ?? row.end_time),
    isAutomatic: row.is_auto_ended === true,
    isReported: row.shift_reports.some(({ is_plain }) => is_plain !== true),
    wasLocked: row.locked_at !== null,
    siteName: row.site_name,
  }
}

export async function completeShift(shiftId: string): Promise<boolean> {
  if (!backendClient) return false
  const now = new Date(readTime()).toISOString()
  try {
    await expectChange(
      backendClient
        .from('shifts')
        .update({ status: ShiftStatus.COMPLETED, end_time: now, updated_at: now }, { count: 'exact' })
        .eq('id', shiftId),
    )
    logger.info('Completed shift record', shiftId)
    return true
  } catch (error) {
    logger.error('Failed to complete shift record:', error)
    return false
  }
}

/** Lifts the shift's limits for a while and records who asked for it; true when both are written. */
export async function requestShiftExtension(
  shiftId: string,
  organizationId: string,
  officerName: string,
  minutes = 120,
  position?: Position | null,
): Promise<boolean> {
  if (!backendClient) return false
  const now = readTime()
  const requestedAt = new Date(now).toISOString()
  const overrideUntil = new Date(now + minutes * MINUTE_MS).toISOString()
  try {
    await expectChange(
      backendClient
        .from('shifts')
        .update({ override_until: overrideUntil, updated_at: requestedAt }, { count: 'exact' })
        .eq('id', shiftId),
    )
    await createShiftEvent(
      shiftId,
      organizationId,
      ShiftEventType.SHIFT_EXTENDED,
      `${officerName} extended shift by ${minutes} minutes`,
      position,
      { extension_minutes: minutes, override_until: overrideUntil, requested_at: requestedAt },
    )
    logger.info('Shift extension granted', shiftId)
    return true
  } catch (error) {
    logger.error('Failed to request shift extension:', error)
    return false
  }
}

/** Ends a patrol whose start failed, and removes its shift. Never throws. */
export async function takeBackShift(shiftId: string): Promise<void> {
  try {
    await expectChange(requireBackendClient().from('shifts').delete({ count: 'exact' }).eq('id', shiftId))
  } catch (error) {
    logger.error('Failed to take back a patrol:', error)
  }
}

/** The events of the shift that began at `shiftStartTime` (within a minute), oldest first. */
export async function fetchShiftEventsForReport(
  userId: string,
  organizationId: string,
  shiftStartTime: number,
): Promise<ShiftEventRow[]> {
  if (!backendClient || !shiftStartTime) return []
  try {
    const [shift] = await readAnswer<{ id: string }[]>(
      backendClient
        .from('shifts')
        .select('id')
        .eq('user_id', userId)
        .eq('organization_id', organizationId)
        .gte('start_time', new Date(shiftStartTime - START_TOLERANCE_MS).toISOString())
        .lte('start_time', new Date(shiftStartTime + START_TOLERANCE_MS).toISOString())
        .order('start_time', { ascending: false })
        .limit(1),
    )
    if (!shift) {
      logger.warn('No matching shift found for report events')
      return []
    }
    return await readAnswer<ShiftEventRow[]>(
      backendClient.from('shift_events').select('*').eq('shift_id', shift.id).order('timestamp', { ascending: true }),
    )
  } catch (error) {
    logger.error('Error fetching shift events for report:', error)
    return []
  }
}

export async function createShiftEvent(
  shiftId: string,
  organizationId: string,
  eventType: ShiftEventType,
  content: string,
  position?: Position | null,
  metadata: Record<string, unknown> = {},
): Promise<void> {
  if (!backendClient) return
  try {
    await readAnswer(
      backendClient.from('shift_events').upsert(
        {
          // A shift starts once, also where the page has ended before the answer came.
          id: eventType === ShiftEventType.SHIFT_START ? shiftId : crypto.randomUUID(),
          shift_id: shiftId,
          organization_id: organizationId,
          event_type: eventType,
          content,
          location_lat: position?.lat ?? null,
          location_lng: position?.lng ?? null,
          metadata,
        },
        ONCE_BY_ID,
      ),
    )
  } catch (error) {
    logger.error('Failed to create shift event:', error)
    throw error
  }
}
