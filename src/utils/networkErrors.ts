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
