import { AuthClient, type GoTrueClientOptions } from '@supabase/auth-js'
import { FunctionsClient } from '@supabase/functions-js'
import { PostgrestClient } from '@supabase/postgrest-js'
import { fetchFromBackend } from './backendFetch'

export type BackendClient = ReturnType<typeof createBackendClient>

/**
 * Those parts of the client library that every start needs, as one client. `liveClient` and `fileStore` hold the other
 * two: with the library's own `createClient`, the sign-in page would wait for them as well.
 */
export function createBackendClient(url: string, anonKey: string, options: GoTrueClientOptions) {
  const auth = new AuthClient({
    url: `${url}/auth/v1`,
    headers: { apikey: anonKey, Authorization: `Bearer ${anonKey}` },
    // Devices find the session of earlier releases under this name.
    storageKey: `sb-${new URL(url).hostname.split('.')[0]}-auth-token`,
    fetch: fetchFromBackend,
    ...options,
  })

  /** Signed out, requests carry the anonymous key instead. */
  async function readToken(): Promise<string> {
    const { data } = await auth.getSession()
    return data.session?.access_token ?? anonKey
  }

  async function fetchSignedIn(target: string | URL | Request, options?: RequestInit): Promise<Response> {
    const token = await readToken()
    const headers = new Headers(options?.headers)
    headers.set('apikey', anonKey)
    if (!headers.has('Authorization')) headers.set('Authorization', `Bearer ${token}`)
    return fetchFromBackend(target, { ...options, headers })
  }

  return Object.assign(new PostgrestClient(`${url}/rest/v1`, { fetch: fetchSignedIn }), {
    auth,
    functions: new FunctionsClient(`${url}/functions/v1`, { customFetch: fetchSignedIn }),
    readToken,
    fetchSignedIn,
  })
}
