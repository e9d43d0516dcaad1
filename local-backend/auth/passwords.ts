import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'

// Stored in auth.users.encrypted_password as "scrypt$<salt>$<hash>", both base64. A hash for seed.sql:
//   npx tsx -e "import('./local-backend/auth/passwords.ts').then((m) => m.hashPassword('…')).then(console.log)"

const derive = promisify<string, Buffer, number, Buffer>(scrypt)
const KEY_BYTES = 32

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  const key = await derive(password, salt, KEY_BYTES)
  return `scrypt$${salt.toString('base64')}$${key.toString('base64')}`
}

export async function isPasswordOf(stored: string | null, password: string): Promise<boolean> {
  const [method, salt, key] = (stored ?? '').split('$')
  if (method !== 'scrypt' || !salt || !key) return false
  return timingSafeEqual(Buffer.from(key, 'base64'), await derive(password, Buffer.from(salt, 'base64'), KEY_BYTES))
}
