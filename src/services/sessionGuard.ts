import { requireBackendClient } from './backendClient'

/** Asks the backend itself whether the session still holds, so that a stale one fails before anything is destroyed. */
export async function requireSignedInUser(): Promise<void> {
  const client = requireBackendClient()
  const user = await client.auth.getUser().then(
    ({ data, error }) => (error ? null : data.user),
    () => null,
  )
  if (!user) throw new Error('No active session. Please sign in again.')
}
