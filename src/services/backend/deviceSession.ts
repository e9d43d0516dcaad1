import type { Session } from '@supabase/auth-js'
import { createLogger } from '../../config/logger'
import { isAuthError } from '../../utils/errors'
import { findFailureKind } from '../../utils/failureKind'
import { isPassingFailure } from '../../utils/networkErrors'
import { withTimeout } from '../../utils/withTimeout'
import { backendClient } from '../backendClient'

const logger = createLogger('GeminiService')

const TIMEOUT_MS = 30_000

/** The session that the device holds, renewed when it ran out; null without one or when that cannot be told. */
export async function readDeviceSession(): Promise<Session | null> {
  const answer = await backendClient?.auth.getSession().catch(() => null)
  return answer?.data.session ?? null
}

/** The device's session, once the auth server has confirmed its user. For requests to edge functions made by hand. */
export function getVerifiedSession(): Promise<Session> {
  return withTimeout(verifySession(), TIMEOUT_MS, 'No answer before the timeout')
}

/** A session that was ended elsewhere gets the same refusals as somebody who may not do this: only the backend knows. */
export async function hasSessionEnded(error: unknown): Promise<boolean> {
  return findFailureKind(error) === 'refused' ? isSessionRefused() : isAuthError(error)
}

export async function isSessionRefused(): Promise<boolean> {
  const answer = await backendClient?.auth.getUser().catch(() => null)
  return Boolean(answer?.error) && !isPassingFailure(answer?.error)
}

async function verifySession(): Promise<Session> {
  if (!backendClient) throw new Error('The backend client is not initialized')
  const session = await readDeviceSession()
  if (!session) throw new Error('Session expired - please log in again')
  const { data, error } = await backendClient.auth.getUser()
  if (!data.user) {
    logger.warn('Session found but user verification failed:', error?.message)
    throw new Error('Authentication failed - please log in again', { cause: error })
  }
  return session
}
