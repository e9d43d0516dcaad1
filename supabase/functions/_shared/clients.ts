import { createClient, type PostgrestError, type SupabaseClient } from '@supabase/supabase-js'
import { Refusal } from './answers.ts'

/** Past all row rules: only for what they cannot decide, after the caller's right has been checked. */
export function createServiceClient(): SupabaseClient {
  return createClientWith(requireSetting('SUPABASE_SERVICE_ROLE_KEY'))
}

/** Sees and changes what the row rules allow the holder of the token. */
export function createCallerClient(accessToken: string): SupabaseClient {
  return createClientWith(requireSetting('SUPABASE_ANON_KEY'), accessToken)
}

/** The data of a query. What the database refuses with a text of its own becomes a refusal. */
export function unwrap<T>(result: { data: T; error: null } | { data: null; error: PostgrestError }): T {
  if (!result.error) return result.data
  const { code, message } = result.error
  if (code === 'P0001') throw new Refusal(400, message)
  if (code === '42501') throw new Refusal(403, message)
  throw result.error
}

export function requireSetting(name: string): string {
  const value = Deno.env.get(name)
  if (!value) throw new Error(`The setting ${name} is missing`)
  return value
}

function createClientWith(key: string, accessToken = key): SupabaseClient {
  return createClient(requireSetting('SUPABASE_URL'), key, {
    auth: { persistSession: false, autoRefreshToken: false },
    global: { headers: { Authorization: `Bearer ${accessToken}` } },
  })
}
