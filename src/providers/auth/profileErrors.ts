import { createLogger } from '../../config/logger'
import { isProfilesTableMissing } from '../../services/profileService'
import { getErrorMessage, toErrorObject } from '../../utils/errors'
import { findFailureKind } from '../../utils/failureKind'
import { TimeoutError } from '../../utils/withTimeout'

const logger = createLogger('Auth')

/** What a person is told whose profile could not be read. */
export function describeProfileError(error: unknown): string {
  const message = getErrorMessage(error, '')
  const { code } = toErrorObject(error)
  if (isProfilesTableMissing(error)) {
    logger.error('CRITICAL: the backend has no profiles table')
    return 'Database schema not configured. Please contact support.'
  }
  if (code === 'PGRST301' || message.includes('404')) {
    return 'Unable to access user data. Please try logging in again.'
  }
  if (code === '42501') return 'Access denied. Please contact your administrator.'
  if (isTimeout(error)) return 'Connection timed out. Please check your internet connection.'
  return 'Failed to load user profile.'
}

export function isTimeout(error: unknown): boolean {
  // The database gives up too, in words of its own.
  return error instanceof TimeoutError || getErrorMessage(error, '').toLowerCase().includes('timed out')
}

/** The one refusal that people get for their own profile. */
export function isSuspension(error: unknown): boolean {
  return findFailureKind(error) === 'refused' && /suspended/i.test(getErrorMessage(error, ''))
}
