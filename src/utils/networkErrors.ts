import { findFailureKind, NETWORK_ERROR_PATTERNS } from './failureKind'
import { TimeoutError } from './withTimeout'

export { NETWORK_ERROR_PATTERNS }

/** A token that ran out on the way; newer backends give it the last code. */
const TOKEN_REFUSALS = new Set<unknown>(['PGRST301', 'PGRST302', 'PGRST303'])

/** A dropped connection is everyday life on a patrol: such errors are neither logged nor reported. */
export function isIgnorableNetworkError(value: unknown): boolean {
  if (value === null || value === undefined) return false
  if (value instanceof TimeoutError) return true
  const text = value instanceof Error ? value.message : String(value)
  return NETWORK_ERROR_PATTERNS.some((pattern) => pattern.test(text))
}

/** A lost connection: worth queueing, not worth reporting. */
export function isNetworkError(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) return false
  const { name, code } = error as { name?: unknown; code?: unknown }
  const isNamedSo = String(name).toLowerCase() === 'networkerror'
  return isNamedSo || TOKEN_REFUSALS.has(code) || isAnswerMissing(error)
}

/** The backend was out of reach, too busy or broken: the same request may succeed later. */
export function isPassingFailure(error: unknown): boolean {
  const kind = findFailureKind(error)
  return kind === 'unreachable' || kind === 'busy' || (error instanceof Error && isPassingFailure(error.cause))
}

export function isAnswerMissing(error: unknown): boolean {
  return findFailureKind(error) === 'unreachable'
}
