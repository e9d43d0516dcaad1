import { toErrorObject } from './failureKind'

export { toErrorObject }

/** Input that the person has to mend; the message can be shown as it is. */
export class ValidationError extends Error {
  override readonly name = 'ValidationError'
  /** The label of the input, such as "Site name". */
  readonly field: string

  constructor(message: string, field: string) {
    super(message)
    this.field = field
  }
}

export class NetworkError extends Error {
  override readonly name = 'NetworkError'
  readonly retryable: boolean

  constructor(message = 'Unable to connect. Please check your internet.', retryable = true) {
    super(message)
    this.retryable = retryable
  }
}

export class PermissionError extends Error {
  override readonly name = 'PermissionError'

  constructor(message = 'You do not have permission to perform this action.') {
    super(message)
  }
}

export interface AuthenticationError extends Error {
  status: number
  code: string
}

export function createAuthError(
  message = 'Authentication required',
  status = 401,
  code = 'AUTH_REQUIRED',
): AuthenticationError {
  return Object.assign(new Error(message), { status, code })
}

export function createSessionMissingError(message = 'No active session'): AuthenticationError {
  return createAuthError(message, 401, 'AUTH_SESSION_MISSING')
}

const AUTH_FAILURE_PHRASES = [
  'auth_session_missing',
  'authentication required',
  'jwt',
  'token',
  'session expired',
  'not authenticated',
  'unauthorized',
]

/** Browsers and the database call a piece of unreadable text a "token" too. */
const PARSE_FAILURE = /(unexpected|unrecognized) token|json parse error|invalid input syntax/

/** Whether a failure means that the person has to sign in again. */
export function isAuthError(value: unknown): boolean {
  const { kind, status, code, message, details, hint } = toErrorObject(value)
  if (typeof kind === 'string') return kind === 'signedOut'
  // A row rule refuses with the same status as a dead session.
  if (code === '42501') return false
  if (status === 401 || status === 403) return true
  const text = [code, message, details, hint]
    .map((part) => (typeof part === 'string' ? part : ''))
    .join(' ')
    .toLowerCase()
  return !PARSE_FAILURE.test(text) && AUTH_FAILURE_PHRASES.some((phrase) => text.includes(phrase))
}

export function hasStringMessage(value: unknown): value is { message: string } {
  return typeof value === 'object' && value !== null && 'message' in value && typeof value.message === 'string'
}

export function getErrorMessage(value: unknown, fallback = 'An unexpected error occurred'): string {
  if (hasStringMessage(value)) return value.message
  return typeof value === 'string' ? value : fallback
}
