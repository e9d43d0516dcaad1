import { ValidationError } from './errors'
import { MIN_PASSWORD_LENGTH } from './passwordStrength'

/** Default limits, in characters after trimming. */
export const FIELD_MAX_LENGTHS = { name: 200, email: 254, phone: 30 } as const

export const EMAIL_PATTERN = /^[^\s@]+@[^\s@]+\.[^\s@]+$/
const PHONE_PATTERN = /^\+?[\d\s().-]{7,30}$/

// The validators return the cleaned value or throw a ValidationError that names the label.

export function validateRequiredText(
  value: unknown,
  label: string,
  maxLength: number = FIELD_MAX_LENGTHS.name,
): string {
  const text = typeof value === 'string' ? value.trim() : ''
  if (!text) throw new ValidationError(`${label} is required`, label)
  if (text.length > maxLength) {
    throw new ValidationError(`${label} must be ${maxLength} characters or less`, label)
  }
  return text
}

export function validateOptionalText(
  value: unknown,
  label: string,
  maxLength: number = FIELD_MAX_LENGTHS.name,
): string | undefined {
  if (isMissing(value)) return undefined
  if (typeof value !== 'string') throw new ValidationError(`${label} must be a string`, label)
  return value.trim() ? validateRequiredText(value, label, maxLength) : undefined
}

export function validateRequiredEmail(value: unknown, label = 'Email'): string {
  const email = validateRequiredText(value, label, FIELD_MAX_LENGTHS.email)
  if (!EMAIL_PATTERN.test(email)) throw new ValidationError(`${label} is not a valid email address`, label)
  return email.toLowerCase()
}

export function validateOptionalEmail(value: unknown, label = 'Email'): string | undefined {
  return isMissing(value) ? undefined : validateRequiredEmail(value, label)
}

export function validateRequiredPhone(value: unknown, label = 'Phone'): string {
  const phone = validateRequiredText(value, label, FIELD_MAX_LENGTHS.phone)
  if (!PHONE_PATTERN.test(phone)) throw new ValidationError(`${label} is not a valid phone number`, label)
  return phone
}

export function validateOptionalPhone(value: unknown, label = 'Phone'): string | undefined {
  return isMissing(value) ? undefined : validateRequiredPhone(value, label)
}

// The sign-in forms ask for a verdict instead.

export function isValidEmail(value: unknown): boolean {
  if (typeof value !== 'string' || value.length < 5 || value.length > 255) return false
  return EMAIL_PATTERN.test(value.trim().toLowerCase())
}

/** What is wrong with a new password, or null. */
export function validatePassword(value: unknown): string | null {
  if (typeof value !== 'string' || !value) return 'Password is required'
  if (value.length < MIN_PASSWORD_LENGTH) return `Password must be at least ${MIN_PASSWORD_LENGTH} characters`
  return value.length > 128 ? 'Password is too long' : null
}

export function sanitizeText(value: unknown, maxLength = 255): string {
  return typeof value === 'string' ? value.trim().slice(0, maxLength) : ''
}

function isMissing(value: unknown): boolean {
  return value === undefined || value === null || value === ''
}
