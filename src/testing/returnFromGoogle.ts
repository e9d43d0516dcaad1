import { createClient } from '@supabase/supabase-js'
import { backend } from './backend'

/** Leaves the page's address as a sign-in with Google does. The app reads it when it is loaded: import it only afterwards. */
export async function returnFromGoogle(email: string): Promise<void> {
  const { auth } = createClient(backend.url, backend.anonKey, { auth: { flowType: 'pkce' } })
  const { data } = await auth.signInWithOAuth({ provider: 'google', options: { skipBrowserRedirect: true } })
  const answer = await fetch(`${data.url}&login_hint=${email}`, { redirect: 'manual' })
  window.history.replaceState(null, '', new URL(String(answer.headers.get('location'))).search)
}
