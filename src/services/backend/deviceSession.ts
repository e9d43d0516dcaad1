/** Whether there is a session: what the device holds, and what the auth server says of it. */
import type { Session } from '@supabase/auth-js'
import { createLogger } from '../../config/logger'
import { createSessionMissingError, isAuthError } from '../../utils/errors'
import { findFailureKind } from '../../utils/failureKind'
import { isPassingFailure } from '../../utils/networkErrors'
import { withTimeout } from '../../utils/withTimeout'
import { backendClient, requireBackendClient } from '../backendClient'

const logger = createLogger('GeminiService')

const TIMEOUT_MS = 30_000

/** The session that the device holds, renewed when it ran out; null without one or when that cannot be told. */
export async function readDeviceSession(): Promise<Session | null> {
  const answer = await backendClient?.auth.getSession().catch(() => null)
  return answer?.data.session ?? null
}

/** Why there is no session to write with, or null when there is one. */
export async function findSessionError(): Promise<Error | null> {
  try {
    const { data, error } = await requireBackendClient().auth.getSession()
    if (data.session) return null
    // An old session cannot be renewed without a network: that is no reason to sign in again.
    return isPassingFailure(error) ? error : createSessionMissingError()
  } catch {
    return createSessionMissingError('Session check failed')
  }
}

/** The device's session, once the auth server has confirmed its user. For requests to edge functions made by hand. */
export function getVerifiedSession(): Promise<Session> {
  return withTimeout(verifySession(), TIMEOUT_MS)
}

/** A session that was ended elsewhere gets the same refusals as somebody who may not do this: only the backend knows. */
export async function hasSessionEnded(error: unknown): Promise<boolean> {
  return findFailureKind(error) === 'refused' ? isSessionRefused() : isAuthError(error)
}

export async function isSessionRefused(): Promise<boolean> {
  const refusal = backendClient && (await findSessionRefusal())
  return Boolean(refusal) && !isPassingFailure(refusal)
}

/** For what destroys something: a stale session fails before it. */
export async function requireSignedInUser(): Promise<void> {
  const refusal = await findSessionRefusal()
  // Screens ask the cause first: without a network, signing in again would not help.
  if (refusal) throw new Error('No active session. Please sign in again.', { cause: refusal })
}

async function verifySession(): Promise<Session> {
  if (!backendClient) throw new Error('The backend client is not initialized')
  const session = await readDeviceSession()
  if (!session) throw new Error('Session expired - please log in again')
  const refusal = await findSessionRefusal()
  if (!refusal) return session
  logger.warn('Session found but user verification failed:', refusal)
  throw new Error('Authentication failed - please log in again', { cause: refusal })
}

/** Why the auth server does not vouch for the device's session; null when it does. */
export async function findSessionRefusal(): Promise<unknown> {
  const { auth } = requireBackendClient()
  return (await auth.getUser().catch((error) => ({ error }))).error
}
