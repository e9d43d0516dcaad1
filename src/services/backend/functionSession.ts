/** What the backend refuses because a session ran out is asked once more with a renewed one. */
import type { Session } from '@supabase/auth-js'
import { createLogger } from '../../config/logger'
import { findFailureKind } from '../../utils/failureKind'
import { backendClient } from '../backendClient'

const logger = createLogger('Session')

interface SessionCheck {
  session: Session | null
  /** A text for the person, or null. */
  error: string | null
  wasRefreshed: boolean
}

const RENEWAL_MARGIN_S = 300

export async function getFreshSession(): Promise<SessionCheck> {
  if (!backendClient) return fail('The backend client is not initialised')
  const { data, error } = await backendClient.auth.getSession()
  if (error) return fail('Session not found')
  const { session } = data
  if (!session) return fail('No active session')
  const lifetimeS = (session.expires_at ?? Number.POSITIVE_INFINITY) - Date.now() / 1000
  return lifetimeS < RENEWAL_MARGIN_S ? refreshAuthSession() : { session, error: null, wasRefreshed: false }
}

export async function refreshAuthSession(): Promise<SessionCheck> {
  if (!backendClient) return fail('The backend client is not initialised')
  const { data, error } = await backendClient.auth.refreshSession()
  if (error) return fail('Session expired. Please log in again.')
  if (!data.session) return fail('No session returned after refresh')
  return { session: data.session, error: null, wasRefreshed: true }
}

/** `task` names the request in the log. */
export async function repeatRenewed<Answer>(task: string, ask: () => Promise<Answer>): Promise<Answer> {
  try {
    return await ask()
  } catch (refusal) {
    if (findFailureKind(refusal) !== 'signedOut') throw refusal
    const { session, error } = await refreshAuthSession()
    if (!session) {
      logger.warn(`Failed to refresh session during ${task}:`, error)
      throw refusal
    }
    logger.info(`Refreshed session during ${task} retry`)
    return ask()
  }
}

/** The same for requests of the app's own, where the answer's status counts. */
export async function fetchWithSessionRetry(
  send: (accessToken: string) => Promise<Response>,
  readToken: (isRefused: boolean) => Promise<string> = readFreshToken,
): Promise<Response> {
  const response = await send(await readToken(false))
  return response.status === 401 ? send(await readToken(true)) : response
}

async function readFreshToken(isRefused: boolean): Promise<string> {
  const { session } = await (isRefused ? refreshAuthSession() : getFreshSession())
  if (session) return session.access_token
  const message = isRefused ? 'Session expired. Please log in again.' : 'Not authenticated - please log in'
  throw Object.assign(new Error(message), { kind: 'signedOut' })
}

function fail(error: string): SessionCheck {
  return { session: null, error, wasRefreshed: false }
}
