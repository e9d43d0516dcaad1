/** Fresh sessions for requests to edge functions that the app makes by hand. */
import type { Session } from '@supabase/auth-js'
import { backendClient } from '../backendClient'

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

/** Sends the request, and once more with a renewed token when the first was refused. */
export async function fetchWithSessionRetry(send: (accessToken: string) => Promise<Response>): Promise<Response> {
  const { session } = await getFreshSession()
  if (!session) throw new Error('Not authenticated - please log in')
  const response = await send(session.access_token)
  if (response.status !== 401) return response
  const renewed = await refreshAuthSession()
  if (!renewed.session) throw new Error('Session expired. Please log in again.')
  return send(renewed.session.access_token)
}

function fail(error: string): SessionCheck {
  return { session: null, error, wasRefreshed: false }
}
