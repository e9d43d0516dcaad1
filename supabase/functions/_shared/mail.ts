import { createStableId } from '../../../src/utils/stableId.ts'
import { wait } from '../../../src/utils/wait.ts'
import { Refusal, readRetryAfter } from './answers.ts'
import { createServiceClient, requireSetting } from './clients.ts'
import { countUse, type ServiceUser } from './dailyLimits.ts'
import { type Delivery, sendThroughOutbox } from './outbox.ts'

export const MAX_RECIPIENTS = 50
const MAX_ATTEMPTS = 3
const MAX_PAUSE_S = 10

export interface Mail {
  to: string[]
  subject: string
  html: string
  text?: string
  bcc?: string[]
  replyTo?: string
  /** Contents in base64. */
  attachments?: { filename: string; content: string }[]
}

/**
 * Sends a mail and returns its id. It counts for the sender, null for the platform itself. Sent again under the same
 * `key`, it goes out once, and counts once. A failure is a refusal that can be shown; the outbox keeps its reason.
 */
export async function sendMail(mail: Mail, sender: ServiceUser | null, key?: string): Promise<string> {
  const { to, bcc } = mail
  if (sender && !(await isRepeated(key))) await countUse(sender, 'email', to.length + (bcc?.length ?? 0))
  try {
    return await sendThroughOutbox({ kind: 'email', userId: sender?.id ?? null, key, ...prepareMail(mail, key) })
  } catch (error) {
    if (error instanceof Refusal) throw error
    console.error('A mail could not be sent', error)
    throw new Refusal(502, 'The email could not be sent. Please try again later.')
  }
}

export function prepareMail(mail: Mail, key?: string): Delivery {
  const payload = { ...mail, subject: mail.subject.replace(/\s+/g, ' ').trim() }
  const { to, bcc, subject } = payload
  const apiKey = Deno.env.get('RESEND_API_KEY')
  return { payload, summary: { to, bcc, subject }, deliver: apiKey ? () => deliver(payload, apiKey, key) : null }
}

/** Mail services take only a few messages a second: whoever sends many waits as long as they ask. */
export async function sendPatiently(send: () => Promise<string>): Promise<string> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await send()
    } catch (error) {
      const isBusy = error instanceof Refusal && error.status === 429
      if (!isBusy || attempt === MAX_ATTEMPTS) throw error
      await wait(Math.min(error.retryAfterS ?? 1, MAX_PAUSE_S) * 1000)
    }
  }
}

async function isRepeated(key: string | undefined): Promise<boolean> {
  if (!key) return false
  const { count, error } = await createServiceClient()
    .from('outbox')
    .select('id', { count: 'exact', head: true })
    .eq('key', key)
  if (error) throw error
  return Boolean(count)
}

async function deliver({ replyTo, ...mail }: Mail, apiKey: string, key?: string): Promise<string> {
  const body = JSON.stringify({ from: requireSetting('MAIL_FROM'), reply_to: replyTo, ...mail })
  const response = await fetch('https://api.resend.com/emails', {
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      authorization: `Bearer ${apiKey}`,
      // The service refuses a known key with another content, such as a report built anew.
      ...(key && { 'idempotency-key': await createStableId(key, body) }),
    },
    body,
    signal: AbortSignal.timeout(15_000),
  })
  if (response.status === 429) {
    throw new Refusal(429, 'Too many emails at once. Please try again shortly.', readRetryAfter(response))
  }
  if (!response.ok) throw new Error(`The mail service answered ${response.status}: ${await response.text()}`)
  return ((await response.json()) as { id: string }).id
}
