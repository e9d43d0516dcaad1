export interface PasswordStrength {
  strength: 'weak' | 'fair' | 'strong'
  message: string
}

export const MIN_PASSWORD_LENGTH = 8
const LONG_PASSWORD_LENGTH = 12
const SYMBOLS = /[!@#$%^&*(),.?":{}|<>]/

export function evaluatePasswordStrength(password: string): PasswordStrength {
  if (password.length < MIN_PASSWORD_LENGTH) {
    return { strength: 'weak', message: `Password must be at least ${MIN_PASSWORD_LENGTH} characters` }
  }
  const merits = [
    password.length >= LONG_PASSWORD_LENGTH,
    /[a-z]/.test(password) && /[A-Z]/.test(password),
    /[0-9]/.test(password),
    SYMBOLS.test(password),
  ]
  const score = merits.filter(Boolean).length
  if (score >= 3) return { strength: 'strong', message: 'Strong password' }
  if (score === 2) return { strength: 'fair', message: 'Add numbers or symbols for stronger password' }
  return { strength: 'weak', message: 'Include uppercase, lowercase, numbers and symbols' }
}
