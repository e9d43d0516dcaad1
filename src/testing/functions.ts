import type { SupabaseClient } from '@supabase/supabase-js'
import { backend } from './backend'

interface FunctionAnswer {
  status: number
  body: Record<string, unknown>
}

/** Calls an edge function as the person signed in to `client`, or with a key. */
export async function postFunction(
  name: string,
  body: object,
  caller: SupabaseClient | string = backend.anonKey,
): Promise<FunctionAnswer> {
  const token = typeof caller === 'string' ? caller : (await caller.auth.getSession()).data.session?.access_token
  const response = await fetch(`${backend.url}/functions/v1/${name}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
    body: JSON.stringify(body),
  })
  return { status: response.status, body: await response.json() }
}

export interface OutboxMail {
  to: string[]
  bcc?: string[]
  replyTo?: string
  subject: string
  html: string
  text?: string
  attachments?: { filename: string; content: string }[]
}

/** The mails that wait in the outbox, newest first. */
export async function readMails(): Promise<OutboxMail[]> {
  const rows = await backend.sql<{ payload: OutboxMail }>(
    "select payload from outbox where kind = 'email' order by id desc",
  )
  return rows.map(({ payload }) => payload)
}
