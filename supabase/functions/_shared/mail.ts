import { Refusal, readRetryAfter } from './answers.ts'
import { requireSetting } from './clients.ts'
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
 * Sends a mail and returns its id. `userId` is who caused it. A failure is a refusal that can be shown; the outbox keeps
 * its reason.
 */
export async function sendMail(mail: Mail, userId: string | null): Promise<string> {
  const { to, bcc } = mail
  const subject = mail.subject.replace(/\s+/g, ' ').trim()
  const key = Deno.env.get('RESEND_API_KEY')
  try {
    return await sendThroughOutbox({
      kind: 'email',
      userId,
      payload: { ...mail, subject },
      summary: { to, bcc, subject },
      deliver: key ? () => deliver({ ...mail, subject }, key) : null,
    })
  } catch (error) {
    if (error instanceof Refusal) throw error
    console.error('A mail could not be sent', error)
    throw new Refusal(502, 'The email could not be sent. Please try again later.')
  }
}

async function deliver({ replyTo, ...mail }: Mail, key: string): Promise<string> {
  const response = await fetch('https://api.resend.com/emails', {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${key}` },
    body: JSON.stringify({ from: requireSetting('MAIL_FROM'), reply_to: replyTo, ...mail }),
    signal: AbortSignal.timeout(15_000),
  })
  if (response.status === 429) {
    throw new Refusal(429, 'Too many emails at once. Please try again shortly.', readRetryAfter(response))
  }
  if (!response.ok) throw new Error(`The mail service answered ${response.status}: ${await response.text()}`)
  return ((await response.json()) as { id: string }).id
}
