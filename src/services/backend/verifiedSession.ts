import type { Session } from '@supabase/supabase-js'
import { createLogger } from '../../config/logger'
import { withTimeout } from '../../utils/withTimeout'
import { backendClient } from '../backendClient'

const logger = createLogger('GeminiService')

const TIMEOUT_MS = 30_000

/** The device's session, once the auth server has confirmed its user. For requests to edge functions made by hand. */
export function getVerifiedSession(): Promise<Session> {
  return withTimeout(verifySession(), TIMEOUT_MS, 'No answer before the timeout')
}

async function verifySession(): Promise<Session> {
  if (!backendClient) throw new Error('The backend client is not initialized')
  const session = await backendClient.auth.getSession().then(
    ({ data }) => data.session,
    () => null,
  )
  if (!session) throw new Error('Session expired - please log in again')
  const { data, error } = await backendClient.auth.getUser()
  if (!data.user) {
    logger.warn('Session found but user verification failed:', error?.message)
    throw new Error('Authentication failed - please log in again', { cause: error })
  }
  return session
}
