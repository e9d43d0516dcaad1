import { createLogger } from '../config/logger'
import type { GuardStatusUpdateResult } from '../types/guard'
import type { GeoPoint } from '../types/site'
import { readTime } from '../utils/clock'
import { getErrorMessage, isAuthError } from '../utils/errors'
import { toIsoTime } from '../utils/storedTime'
import { wait } from '../utils/wait'
import { type BackendError, expectChange } from './backend/backendAnswers'
import { findSessionError } from './backend/deviceSession'
import { type BackendClient, backendClient } from './backendClient'

const logger = createLogger('GuardService')

const GUARD_STATUS_THROTTLE_MS = 30_000
const MAX_RETRIES = 2

type StatusUpdate = [userId: string, location: GeoPoint | null | undefined, batteryLevel: number | null]

let lastWrite = { userId: '', at: 0 }
let pendingGuardStatus: StatusUpdate | null = null

/**
 * Reports that the officer is alive, with position and battery. One write each half minute: in between only the
 * newest report waits, and counts as done.
 */
export async function updateGuardStatus(...update: StatusUpdate): Promise<GuardStatusUpdateResult> {
  if (!backendClient) return { success: false, error: 'The backend is not configured' }
  // Colleagues follow each other on one phone.
  const sinceLastWriteMs = lastWrite.userId === update[0] ? Date.now() - lastWrite.at : GUARD_STATUS_THROTTLE_MS
  // A clock that was set back meanwhile must not hold up the reports until it has caught up.
  if (sinceLastWriteMs >= 0 && sinceLastWriteMs < GUARD_STATUS_THROTTLE_MS) {
    deferUpdate(update, GUARD_STATUS_THROTTLE_MS - sinceLastWriteMs)
    return { success: true, retriedCount: 0 }
  }
  const sessionError = await findSessionError()
  if (sessionError) {
    return { success: false, error: sessionError.message, authError: isAuthError(sessionError), cause: sessionError }
  }
  return writeStatus(backendClient, update)
}

function deferUpdate(update: StatusUpdate, delayMs: number): void {
  if (!pendingGuardStatus) setTimeout(writePending, delayMs)
  pendingGuardStatus = update
}

function writePending(): void {
  const pending = pendingGuardStatus
  pendingGuardStatus = null
  if (pending) void updateGuardStatus(...pending)
}

async function writeStatus(
  client: BackendClient,
  [userId, location, batteryLevel]: StatusUpdate,
): Promise<GuardStatusUpdateResult> {
  const values = {
    battery_level: batteryLevel,
    updated_at: new Date(readTime()).toISOString(),
    ...(location && {
      current_location_lat: location.lat,
      current_location_lng: location.lng,
      current_location_timestamp: toIsoTime(location.timestamp),
    }),
  }
  for (let attempt = 0; ; attempt++) {
    try {
      await expectChange(client.from('guards').update(values, { count: 'exact' }).eq('user_id', userId))
      lastWrite = { userId, at: Date.now() }
      return { success: true, retriedCount: attempt }
    } catch (error) {
      const isAnswerLost = (error as BackendError).status === 0
      if (isAnswerLost && attempt < MAX_RETRIES) {
        await wait(1000 * 2 ** attempt)
        continue
      }
      const authError = isAuthError(error)
      logger.error(
        authError ? 'Guard status update rejected due to auth/session error:' : 'Error updating guard status:',
        error,
      )
      return {
        success: false,
        error: getErrorMessage(error) || (authError ? 'Authentication required' : 'Network error'),
        retriedCount: attempt,
        authError,
        cause: error,
      }
    }
  }
}
