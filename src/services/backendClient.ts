import { Capacitor } from '@capacitor/core'
import { BUILD_SETTINGS } from '../config/buildSettings'
import { createLogger } from '../config/logger'
import { normalizeBackendUrl } from '../utils/backendUrl'
import { type BackendClient, createBackendClient } from './backend/createBackendClient'

export type { BackendClient } from './backend/createBackendClient'

const logger = createLogger('Supabase')

export const BACKEND_ANON_KEY = BUILD_SETTINGS.VITE_BACKEND_ANON_KEY
export const BACKEND_URL = normalizeBackendUrl(BUILD_SETTINGS.VITE_BACKEND_URL, BACKEND_ANON_KEY)

/** The one client of the backend; null in mock mode, when the backend settings are missing. */
export const backendClient = connect()

export function isBackendConfigured(): boolean {
  return backendClient !== null
}

/** The client, for services that can do nothing in mock mode. */
export function requireBackendClient(): BackendClient {
  if (!backendClient) throw new Error('The backend client is not configured')
  return backendClient
}

/**
 * For a backend that is back in reach. After a renewal of the session that failed, the client library tries no other for
 * a minute, and sends everything as if nobody were signed in.
 */
export function allowSessionRenewal(): void {
  if (backendClient) Object.assign(backendClient.auth, { lastRefreshFailure: null })
}

function connect(): BackendClient | null {
  if (!BACKEND_URL || !BACKEND_ANON_KEY) {
    logger.warn(
      'Backend client not initialised: the app runs in mock mode. Set VITE_BACKEND_URL and VITE_BACKEND_ANON_KEY for live mode.',
    )
    return null
  }
  return createBackendClient(BACKEND_URL, BACKEND_ANON_KEY, {
    persistSession: true,
    autoRefreshToken: true,
    // Inside the phone shell the sign-in returns by a deep link, which the app root handles.
    detectSessionInUrl: !Capacitor.isNativePlatform(),
    flowType: 'pkce',
  })
}
