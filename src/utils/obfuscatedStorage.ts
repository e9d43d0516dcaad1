/** Local-storage values that cannot be read at a glance. The key lies beside them: this hides, it does not protect. */
import { type User, UserRole } from '../types/user'

const OBFUSCATION_KEY_STORAGE_KEY = 'tq_km'
const OBFUSCATED_VALUE_PREFIX = 'ob1:'
/** An older format, no longer readable. */
const LEGACY_ENCRYPTED_PREFIX = 'enc:'

export function writeObfuscatedItem(storageKey: string, plainText: string): void {
  localStorage.setItem(storageKey, obfuscateValue(plainText))
}

export function readObfuscatedItem(storageKey: string): string | null {
  const stored = localStorage.getItem(storageKey)
  return stored === null ? null : deobfuscateValue(stored)
}

export function removeObfuscatedItem(storageKey: string): void {
  localStorage.removeItem(storageKey)
}

/** The stored user record, or null when it is none that the app can work with. */
export function parseStoredUser(stored: string | null): User | null {
  if (!stored) return null
  try {
    const user = JSON.parse(stored) as Partial<User> | null
    const isUser =
      typeof user?.id === 'string' &&
      user.id !== '' &&
      typeof user.email === 'string' &&
      Object.values(UserRole).some((role) => role === user.role)
    return isUser ? (user as User) : null
  } catch {
    return null
  }
}

/** Text that cannot be obfuscated (characters above code 255) stays as it is. */
export function obfuscateValue(plainText: string): string {
  try {
    return OBFUSCATED_VALUE_PREFIX + btoa(xorWithDeviceKey(plainText, getDeviceObfuscationKey()))
  } catch {
    return plainText
  }
}

/** The user's record is long, and a starting app asks twenty times whose it is. */
let latest = { stored: '', key: '', plain: '' }

export function deobfuscateValue(stored: string): string | null {
  if (stored.startsWith(LEGACY_ENCRYPTED_PREFIX)) return null
  if (!stored.startsWith(OBFUSCATED_VALUE_PREFIX)) return stored
  try {
    const key = getDeviceObfuscationKey()
    if (latest.stored !== stored || latest.key !== key) {
      latest = { stored, key, plain: xorWithDeviceKey(atob(stored.slice(OBFUSCATED_VALUE_PREFIX.length)), key) }
    }
    return latest.plain
  } catch {
    return null
  }
}

export function xorWithDeviceKey(text: string, key: string): string {
  let result = ''
  for (let i = 0; i < text.length; i++) {
    result += String.fromCharCode(text.charCodeAt(i) ^ key.charCodeAt(i % key.length))
  }
  return result
}

export function getDeviceObfuscationKey(): string {
  const stored = localStorage.getItem(OBFUSCATION_KEY_STORAGE_KEY)
  if (stored) return stored
  const bytes = crypto.getRandomValues(new Uint8Array(32))
  const key = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
  localStorage.setItem(OBFUSCATION_KEY_STORAGE_KEY, key)
  return key
}
