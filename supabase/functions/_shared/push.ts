import { createServiceClient, unwrap } from './clients.ts'
import { type Delivery, sendThroughOutbox } from './outbox.ts'

export interface Push {
  /** Device tokens. */
  tokens: string[]
  title: string
  body: string
  /** Texts only; `channelId` chooses the channel on Android. */
  data?: Record<string, string>
}

interface ServiceAccount {
  project_id: string
  client_email: string
  private_key: string
  token_uri: string
}

/** Sends one message to many devices. Tokens that the push service no longer knows are switched off. */
export async function sendPush(push: Push, userId: string | null, key?: string): Promise<void> {
  await sendThroughOutbox({ kind: 'push', userId, key, ...preparePush(push) })
}

export function preparePush(push: Push): Delivery {
  const setting = Deno.env.get('FCM_SERVICE_ACCOUNT')
  return {
    payload: push,
    summary: { tokens: push.tokens, title: push.title },
    deliver: setting ? () => deliver(push, JSON.parse(setting) as ServiceAccount) : null,
  }
}

async function deliver(push: Push, account: ServiceAccount): Promise<string> {
  const accessToken = await requestAccessToken(account)
  const url = `https://fcm.googleapis.com/v1/projects/${account.project_id}/messages:send`
  async function send(token: string): Promise<string | null> {
    try {
      const response = await fetch(url, {
        method: 'POST',
        headers: { 'content-type': 'application/json', authorization: `Bearer ${accessToken}` },
        body: JSON.stringify({ message: buildMessage(push, token) }),
        signal: AbortSignal.timeout(15_000),
      })
      return response.ok ? null : await response.text()
    } catch (error) {
      // One broken connection must not end the others.
      return String(error)
    }
  }
  const isLost = (failure: string | null | undefined) => Boolean(failure?.includes('UNREGISTERED'))
  const failures = await Promise.all(
    push.tokens.map(async (token) => {
      const failure = await send(token)
      // Once one phone has the message, nobody sends it again for the others.
      return failure === null || isLost(failure) ? failure : send(token)
    }),
  )
  const lostTokens = push.tokens.filter((_, index) => isLost(failures[index]))
  if (lostTokens.length > 0) {
    unwrap(await createServiceClient().from('device_tokens').update({ active: false }).in('token', lostTokens))
  }
  const delivered = failures.filter((failure) => failure === null).length
  // Nobody will ever reach a device that is gone.
  if (delivered + lostTokens.length === 0) throw new Error(`The push service delivered nothing: ${failures[0]}`)
  return `${delivered} devices`
}

function buildMessage({ title, body, data = {} }: Push, token: string) {
  const { channelId } = data
  return {
    token,
    notification: { title, body },
    data,
    android: { priority: 'high', ...(channelId && { notification: { channel_id: channelId } }) },
    // Without a sound named here an iPhone stays silent.
    apns: { payload: { aps: { sound: 'default' } } },
  }
}

/** Trades a signed statement of the service account for an access token of one hour. */
async function requestAccessToken(account: ServiceAccount): Promise<string> {
  const now = Math.floor(Date.now() / 1000)
  const claims = {
    iss: account.client_email,
    scope: 'https://www.googleapis.com/auth/firebase.messaging',
    aud: account.token_uri,
    iat: now,
    exp: now + 3600,
  }
  const response = await fetch(account.token_uri, {
    method: 'POST',
    body: new URLSearchParams({
      grant_type: 'urn:ietf:params:oauth:grant-type:jwt-bearer',
      assertion: await signStatement(claims, account.private_key),
    }),
    signal: AbortSignal.timeout(15_000),
  })
  if (!response.ok) throw new Error(`The push service refused the service account: ${await response.text()}`)
  return ((await response.json()) as { access_token: string }).access_token
}

async function signStatement(claims: object, privateKey: string): Promise<string> {
  const encode = (value: object) => toBase64Url(new TextEncoder().encode(JSON.stringify(value)))
  const content = `${encode({ alg: 'RS256', typ: 'JWT' })}.${encode(claims)}`
  const der = Uint8Array.from(atob(privateKey.replace(/-----[^-]+-----|\s/g, '')), (sign) => sign.charCodeAt(0))
  const algorithm = { name: 'RSASSA-PKCS1-v1_5', hash: 'SHA-256' }
  const key = await crypto.subtle.importKey('pkcs8', der, algorithm, false, ['sign'])
  const signature = await crypto.subtle.sign(algorithm, key, new TextEncoder().encode(content))
  return `${content}.${toBase64Url(new Uint8Array(signature))}`
}

function toBase64Url(bytes: Uint8Array): string {
  return btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '')
}
