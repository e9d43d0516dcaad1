// @vitest-environment node
import { generateKeyPairSync, verify } from 'node:crypto'
import { beforeEach, expect, test, vi } from 'vitest'
import { backend, interceptRequests } from '../../../src/testing/backend'
import { askModel, writeText } from './ai.ts'
import { sendMail } from './mail.ts'
import { sendPush } from './push.ts'

const MAIL = {
  to: ['someone@demo.test'],
  subject: 'Hello\r\nBcc: x@y.test',
  html: '<p>Secret</p>',
  replyTo: 'r@demo.test',
}

let settings: Record<string, string>
/** Bodies that went to services outside, by host. */
let sent: Record<string, unknown[]>
/** Addresses and keys of these requests. */
let addresses: string[]

beforeEach(() => {
  settings = {
    SUPABASE_URL: backend.url,
    SUPABASE_ANON_KEY: backend.anonKey,
    SUPABASE_SERVICE_ROLE_KEY: backend.serviceKey,
  }
  vi.stubGlobal('Deno', { env: { get: (name: string) => settings[name] } })
})

test('a mail waits in the outbox without a key, and leaves only its address there once delivered', async () => {
  await sendMail(MAIL, null)
  expect(await readOutbox()).toMatchObject({ sent_at: null, payload: { html: '<p>Secret</p>' } })

  Object.assign(settings, { RESEND_API_KEY: 'key', MAIL_FROM: 'Desk <desk@demo.test>' })
  answerOutside({ 'api.resend.com': () => Response.json({ id: 'mail-1' }) })
  expect(await sendMail(MAIL, null)).toBe('mail-1')
  expect(sent['api.resend.com']).toMatchObject([
    { from: 'Desk <desk@demo.test>', to: MAIL.to, subject: 'Hello Bcc: x@y.test', reply_to: 'r@demo.test' },
  ])
  expect(addresses).toEqual(['POST https://api.resend.com/emails Bearer key'])
  expect(await readOutbox()).toMatchObject({
    sent_at: expect.anything(),
    payload: { to: MAIL.to, subject: 'Hello Bcc: x@y.test' },
  })
  expect(JSON.stringify(await readOutbox())).not.toContain('Secret')

  answerOutside({ 'api.resend.com': () => new Response('domain not verified', { status: 403 }) })
  await expect(sendMail(MAIL, null)).rejects.toMatchObject({ status: 502 })
  expect(await readOutbox()).toMatchObject({ sent_at: null, error: expect.stringContaining('domain not verified') })

  answerOutside({ 'api.resend.com': () => new Response('', { status: 429, headers: { 'retry-after': '7' } }) })
  await expect(sendMail(MAIL, null)).rejects.toMatchObject({ status: 429, retryAfterS: 7 })
})

test('a push goes out under a signed statement of the service account, and lost devices are switched off', async () => {
  const { publicKey, privateKey } = generateKeyPairSync('rsa', { modulusLength: 2048 })
  settings.FCM_SERVICE_ACCOUNT = JSON.stringify({
    project_id: 'demo',
    client_email: 'push@demo.test',
    private_key: privateKey.export({ type: 'pkcs8', format: 'pem' }),
    token_uri: 'https://oauth2.googleapis.com/token',
  })
  await backend.sql(
    "insert into device_tokens (user_id, token, platform) select id, 'lost', 'android' from profiles limit 1",
  )
  answerOutside({
    'oauth2.googleapis.com': () => Response.json({ access_token: 'access' }),
    'fcm.googleapis.com': (body) =>
      JSON.stringify(body).includes('"token":"lost"')
        ? Response.json({ error: { details: [{ errorCode: 'UNREGISTERED' }] } }, { status: 404 })
        : Response.json({ name: 'message' }),
  })
  await sendPush({ tokens: ['good', 'lost'], title: 'Alert', body: 'Text', data: { channelId: 'alerts' } }, null)

  const [form] = sent['oauth2.googleapis.com'] as URLSearchParams[]
  const [head, claims, signature] = String(form?.get('assertion')).split('.')
  const isSigned = verify(
    'sha256',
    Buffer.from(`${head}.${claims}`),
    publicKey,
    Buffer.from(String(signature), 'base64url'),
  )
  expect(isSigned).toBe(true)
  expect(sent['fcm.googleapis.com']?.[0]).toMatchObject({
    message: { token: 'good', android: { notification: { channel_id: 'alerts' } } },
  })
  expect(addresses.at(-1)).toBe('POST https://fcm.googleapis.com/v1/projects/demo/messages:send Bearer access')
  expect(await backend.sql("select active from device_tokens where token = 'lost'")).toEqual([{ active: false }])
})

test('the model gets instructions, history and pictures; without a key a plain text takes its place', async () => {
  const request = {
    instructions: 'Be brief.',
    prompt: 'What is this?',
    media: [{ data: 'AAAA', mimeType: 'image/png' }],
    history: [{ role: 'assistant' as const, content: 'Hello.' }],
  }
  expect(await writeText(request, () => 'plain')).toBe('plain')

  settings.GEMINI_API_KEY = 'key'
  const host = 'generativelanguage.googleapis.com'
  answerOutside({ [host]: () => Response.json({ candidates: [{ content: { parts: [{ text: 'A door.' }] } }] }) })
  expect(await writeText(request, () => 'plain')).toBe('A door.')
  expect(sent[host]).toEqual([
    {
      systemInstruction: { parts: [{ text: 'Be brief.' }] },
      contents: [
        { role: 'model', parts: [{ text: 'Hello.' }] },
        { role: 'user', parts: [{ inlineData: { data: 'AAAA', mimeType: 'image/png' } }, { text: 'What is this?' }] },
      ],
    },
  ])

  answerOutside({ [host]: () => Response.json({ candidates: [{ finishReason: 'SAFETY' }] }) })
  expect(await writeText(request, () => 'plain')).toBe('plain')
  expect(addresses).toEqual([`POST https://${host}/v1beta/models/gemini-2.5-flash:generateContent key`])

  answerOutside({ [host]: () => new Response('', { status: 429, headers: { 'retry-after': '7' } }) })
  await expect(askModel(request)).rejects.toMatchObject({ status: 429, retryAfterS: 7 })

  interceptRequests(() => {
    throw new DOMException('', 'TimeoutError')
  })
  await expect(askModel(request)).rejects.toMatchObject({ status: 504, message: expect.stringContaining('timeout') })
})

function answerOutside(answers: Record<string, (body: unknown) => Response>): void {
  sent = {}
  addresses = []
  interceptRequests(({ url, method, body, headers }) => {
    const answer = answers[url.host]
    if (!answer) return undefined
    const content: unknown = typeof body === 'string' ? JSON.parse(body) : body
    sent[url.host] = [...(sent[url.host] ?? []), content]
    addresses.push(`${method} ${url} ${headers.get('authorization') ?? headers.get('x-goog-api-key')}`)
    return answer(content)
  })
}

async function readOutbox(): Promise<unknown> {
  return (await backend.sql('select sent_at, error, payload from outbox order by id desc limit 1'))[0]
}
