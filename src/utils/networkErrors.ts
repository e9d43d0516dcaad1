import { getErrorMessage, toErrorObject } from './errors'

export const NETWORK_ERROR_PATTERNS = [
  /Failed to fetch/i,
  /ERR_NAME_NOT_RESOLVED/i,
  /ERR_INTERNET_DISCONNECTED/i,
  /ERR_NETWORK_CHANGED/i,
  /NetworkError/i,
  /Load failed/i,
  /The network connection was lost/i,
]

/** A dropped connection is everyday life on a patrol: such errors are neither logged nor reported. */
export function isIgnorableNetworkError(value: unknown): boolean {
  if (value === null || value === undefined) return false
  const text = value instanceof Error ? value.message : String(value)
  return NETWORK_ERROR_PATTERNS.some((pattern) => pattern.test(text))
}

const NETWORK_MESSAGES = ['failed to fetch', 'networkerror', 'network request failed', 'err_connection', 'fetch failed']

/** A lost connection: worth queueing, not worth reporting. */
export function isNetworkError(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) return false
  const { name, code } = error as { name?: unknown; code?: unknown }
  const isNamedSo = ['typeerror', 'networkerror'].includes(String(name).toLowerCase())
  return isNamedSo || code === 'PGRST301' || code === 'PGRST302' || isAnswerMissing(error)
}

/** The backend was out of reach, too busy or broken: the same request may succeed later. */
export function isPassingFailure(error: unknown): boolean {
  const { status } = toErrorObject(error)
  const isBackendInTrouble = typeof status === 'number' && (status === 408 || status === 429 || status >= 500)
  const isTimeout = /timeout|timed out/i.test(getErrorMessage(error, ''))
  return (
    isBackendInTrouble ||
    isTimeout ||
    isAnswerMissing(error) ||
    (error instanceof Error && isPassingFailure(error.cause))
  )
}

/** The backend client puts the status 0 where no answer came; every browser has words of its own for it. */
export function isAnswerMissing(error: unknown): boolean {
  const message = getErrorMessage(error, '').toLowerCase()
  return (
    toErrorObject(error).status === 0 ||
    NETWORK_MESSAGES.some((text) => message.includes(text)) ||
    isIgnorableNetworkError(message)
  )
}
