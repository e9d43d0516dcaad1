// @vitest-environment node
import { generateKeyPairSync, verify } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { backend, interceptRequests } from '../../../src/testing/backend'
import { askModel, writeText } from './ai.ts'
import { sendMail } from './mail.ts'
import { sendPush } from './push.ts'
import { tellSuspension } from './suspension.ts'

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
let answers: Record<string, (body: unknown) => Response>

/** Stands in for the services outside. */
const receiver = createServer((request, response) => void receive(request, response)).listen(0, '127.0.0.1')
await once(receiver, 'listening')
const receiverUrl = `http://127.0.0.1:${(receiver.address() as AddressInfo).port}`
afterAll(() => receiver.close())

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

test('an agency hears of its suspension also where the mail service is busy at first', async () => {
  Object.assign(settings, { RESEND_API_KEY: 'key', MAIL_FROM: 'Desk <desk@demo.test>' })
  let calls = 0
  answerOutside({
    'api.resend.com': () =>
      ++calls === 1
        ? new Response('', { status: 429, headers: { 'retry-after': '0.01' } })
        : Response.json({ id: 'mail-1' }),
  })
  const [agency] = await backend.sql<{ id: string }>(
    "select organization_id as id from profiles where email = 'admin@demo.test'",
  )
  await tellSuspension(String(agency?.id), true)
  expect(calls).toBe(2)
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

  // A connection that breaks costs the other phones nothing, and this one only a moment.
  let tries = 0
  interceptRequests(({ url, body }) => {
    if (url.host === 'fcm.googleapis.com' && String(body).includes('"token":"far"') && tries++ === 0) return 'cut'
    return url.host in answers ? new URL(`/${url.host}${url.pathname}`, receiverUrl) : undefined
  })
  await sendPush({ tokens: ['far', 'good'], title: 'Alert', body: 'Text' }, null)
  expect(tries).toBe(2)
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
  expect(addresses).toEqual([`POST https://${host}/v1beta/models/gemini-3.5-flash-lite:generateContent key`])

  answerOutside({ [host]: () => new Response('', { status: 429, headers: { 'retry-after': '7' } }) })
  await expect(askModel(request)).rejects.toMatchObject({ status: 429, retryAfterS: 7 })

  interceptRequests(() => {
    throw new DOMException('', 'TimeoutError')
  })
  await expect(askModel(request)).rejects.toMatchObject({ status: 504, message: expect.stringContaining('timeout') })
})

/** Sends the requests for these hosts to the receiver, which notes what arrived. */
function answerOutside(next: typeof answers): void {
  sent = {}
  addresses = []
  answers = next
  interceptRequests(({ url }) =>
    url.host in answers ? new URL(`/${url.host}${url.pathname}`, receiverUrl) : undefined,
  )
}

async function receive(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const [, host = '', path] = /^\/([^/]+)(.*)/.exec(request.url ?? '') ?? []
  const { headers, method } = request
  const body = await text(request)
  const content: unknown = headers['content-type']?.includes('json') ? JSON.parse(body) : new URLSearchParams(body)
  sent[host] = [...(sent[host] ?? []), content]
  addresses.push(`${method} https://${host}${path} ${headers.authorization ?? headers['x-goog-api-key']}`)
  const answer = answers[host]?.(content) ?? new Response(null, { status: 404 })
  response.writeHead(answer.status, Object.fromEntries(answer.headers)).end(await answer.text())
}

async function readOutbox(): Promise<unknown> {
  return (await backend.sql('select sent_at, error, payload from outbox order by id desc limit 1'))[0]
}
