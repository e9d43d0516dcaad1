import { Refusal, readRetryAfter } from './answers.ts'
import { requireSetting } from './clients.ts'
import { countUse, type ServiceUser } from './dailyLimits.ts'
import { sendThroughOutbox } from './outbox.ts'

export const MAX_RECIPIENTS = 50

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
 * `key`, it goes out once. A failure is a refusal that can be shown; the outbox keeps its reason.
 */
export async function sendMail(mail: Mail, sender: ServiceUser | null, key?: string): Promise<string> {
  const { to, bcc } = mail
  const subject = mail.subject.replace(/\s+/g, ' ').trim()
  const apiKey = Deno.env.get('RESEND_API_KEY')
  if (sender) await countUse(sender, 'email', to.length + (bcc?.length ?? 0))
  try {
    return await sendThroughOutbox({
      kind: 'email',
      userId: sender?.id ?? null,
      payload: { ...mail, subject },
      key,
      summary: { to, bcc, subject },
      deliver: apiKey ? () => deliver({ ...mail, subject }, apiKey, key) : null,
    })
  } catch (error) {
    if (error instanceof Refusal) throw error
    console.error('A mail could not be sent', error)
    throw new Refusal(502, 'The email could not be sent. Please try again later.')
  }
}

async function deliver({ replyTo, ...mail }: Mail, apiKey: string, key?: string): Promise<string> {
  const response = await fetch('https://api.resend.com/emails', {
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      authorization: `Bearer ${apiKey}`,
      ...(key && { 'idempotency-key': key }),
    },
    body: JSON.stringify({ from: requireSetting('MAIL_FROM'), reply_to: replyTo, ...mail }),
    signal: AbortSignal.timeout(15_000),
  })
  if (response.status === 429) {
    throw new Refusal(429, 'Too many emails at once. Please try again shortly.', readRetryAfter(response))
  }
  if (!response.ok) throw new Error(`The mail service answered ${response.status}: ${await response.text()}`)
  return ((await response.json()) as { id: string }).id
}
