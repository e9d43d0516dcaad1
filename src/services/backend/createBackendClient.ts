import { AuthClient, type GoTrueClientOptions, isAuthRefreshDiscardedError } from '@supabase/auth-js'
import { FunctionsClient } from '@supabase/functions-js'
import { PostgrestClient } from '@supabase/postgrest-js'
import { isPassingFailure } from '../../utils/networkErrors'
import { fetchFromBackend } from './backendFetch'

const LONGEST_PAUSE_MS = 60_000
const RENEWAL_PAUSE_MS = 10_000

export type BackendClient = ReturnType<typeof createBackendClient>

/**
 * Those parts of the client library that every start needs, as one client. `liveClient` and `fileStore` hold the other
 * two: with the library's own `createClient`, the sign-in page would wait for them as well.
 */
export function createBackendClient(url: string, anonKey: string, options: GoTrueClientOptions) {
  const auth = new SharedSession({
    url: `${url}/auth/v1`,
    headers: { apikey: anonKey, Authorization: `Bearer ${anonKey}` },
    // Devices find the session of earlier releases under this name.
    storageKey: `sb-${new URL(url).hostname.split('.')[0]}-auth-token`,
    fetch: fetchFromBackend,
    ...options,
  })

  async function fetchSignedIn(target: string | URL | Request, options?: RequestInit): Promise<Response> {
    const { data, error } = await auth.getSession()
    // As nobody, the person would read that there is nothing, and be refused every change.
    if (isPassingFailure(error)) throw new TypeError('Failed to fetch', { cause: error })
    const headers = new Headers(options?.headers)
    headers.set('apikey', anonKey)
    if (!headers.has('Authorization')) headers.set('Authorization', `Bearer ${data.session?.access_token ?? anonKey}`)
    return fetchFromBackend(target, { ...options, headers })
  }

  return Object.assign(new PostgrestClient(`${url}/rest/v1`, { fetch: fetchSignedIn }), {
    auth,
    functions: new FunctionsClient(`${url}/functions/v1`, { customFetch: fetchSignedIn }),
    fetchSignedIn,
  })
}

/**
 * Several tabs share the session, and after a sleep they all renew it at once. The one whose renewal comes too late finds
 * the other's: without asking again, it would go on as if nobody were signed in.
 */
class SharedSession extends AuthClient {
  override async getSession() {
    // After a renewal that failed, the library makes no other for a minute. Phones are back in the network sooner.
    const pauseMs = (this.lastRefreshFailure?.expiresAt ?? 0) - Date.now()
    if (pauseMs < LONGEST_PAUSE_MS - RENEWAL_PAUSE_MS) this.lastRefreshFailure = null
    const answer = await super.getSession()
    return isAuthRefreshDiscardedError(answer.error) ? super.getSession() : answer
  }
}
