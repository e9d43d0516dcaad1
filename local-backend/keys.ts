import { createHmac, timingSafeEqual } from 'node:crypto'
import type { BackendKeys } from './context.ts'

// Known to everybody, and good for nothing but a backend on one's own machine.
const SECRET = 'local-backend-secret-for-this-machine-only'
const HEADER = encode({ alg: 'HS256', typ: 'JWT' })

export const localKeys: BackendKeys = {
  // Without a project reference, or the app would look for a hosted project of that name.
  anonKey: sign({ role: 'anon', iss: 'local-backend', exp: 4102444800 }),
  serviceKey: sign({ role: 'service_role', iss: 'local-backend', exp: 4102444800 }),
  sign,
  verify,
}

function sign(claims: Record<string, unknown>): string {
  const content = `${HEADER}.${encode(claims)}`
  return `${content}.${signatureOf(content)}`
}

function verify(token: string): ReturnType<BackendKeys['verify']> {
  const end = token.lastIndexOf('.')
  const given = Buffer.from(token.slice(end + 1))
  const expected = Buffer.from(signatureOf(token.slice(0, Math.max(end, 0))))
  if (given.length !== expected.length || !timingSafeEqual(given, expected)) return { error: 'invalid' }
  const claims = JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString())
  const isExpired = typeof claims.exp === 'number' && claims.exp * 1000 <= Date.now()
  return isExpired ? { error: 'expired' } : { claims }
}

function signatureOf(content: string): string {
  return createHmac('sha256', SECRET).update(content).digest('base64url')
}

function encode(value: object): string {
  return Buffer.from(JSON.stringify(value)).toString('base64url')
}
