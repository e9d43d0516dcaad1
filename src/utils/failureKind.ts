/** What went wrong between the app and its backend. */
export type FailureKind =
  /** No answer came. */
  | 'unreachable'
  /** It answered late, not at all in time, or that it cannot now. */
  | 'busy'
  | 'signedOut'
  /** The person may not do this. */
  | 'refused'
  | 'duplicate'
  /** What was asked for or changed is not there. */
  | 'missing'
  | 'invalid'
  /** The database lacks a table, column or function that this version of the app expects. */
  | 'schema'

/** The fields that errors of the backend and of its client library carry. */
export interface ErrorFields {
  name?: unknown
  kind?: unknown
  status?: unknown
  code?: unknown
  message?: unknown
  details?: unknown
  hint?: unknown
  cause?: unknown
}

/** Any thrown value as a record to read error fields from. */
export function toErrorObject(value: unknown): ErrorFields {
  if (typeof value === 'object' && value !== null) return value
  return typeof value === 'string' ? { message: value } : {}
}

// The backend's query layer and the database each have codes of their own for the same thing.
const KINDS_BY_CODE: Record<string, FailureKind> = {
  '42501': 'refused',
  '23505': 'duplicate',
  // What the row belongs to has been deleted.
  '23503': 'missing',
  '42P01': 'schema',
  '42703': 'schema',
  '42883': 'schema',
  PGRST202: 'schema',
  PGRST204: 'schema',
  PGRST205: 'schema',
  PGRST116: 'missing',
  PGRST301: 'signedOut',
  PGRST302: 'signedOut',
  '57014': 'busy',
}
const KINDS_BY_STATUS: Record<number, FailureKind> = {
  0: 'unreachable',
  400: 'invalid',
  401: 'signedOut',
  403: 'signedOut',
  404: 'missing',
  408: 'busy',
  409: 'duplicate',
  413: 'invalid',
  422: 'invalid',
  429: 'busy',
}

/** Status and code tell; words are the last resort, where neither came along. Null for anything else than a backend's. */
export function findFailureKind(error: unknown): FailureKind | null {
  const { kind, status, code, cause } = toErrorObject(error)
  if (typeof kind === 'string') return kind as FailureKind
  const byCode = typeof code === 'string' ? KINDS_BY_CODE[code] : undefined
  if (byCode) return byCode
  if (typeof status === 'number') return status >= 500 ? 'busy' : (KINDS_BY_STATUS[status] ?? null)
  return findKindByWords(error) ?? (cause ? findFailureKind(cause) : null)
}

/** Each browser's words for code that it could not load. */
export const MISSING_CODE_PATTERNS = [
  /dynamically imported module/i,
  /Importing a module script failed/i,
  /not a valid JavaScript MIME type/i,
  /Unable to preload CSS/i,
]
export const NETWORK_ERROR_PATTERNS = [
  ...MISSING_CODE_PATTERNS,
  /Failed to fetch/i,
  /ERR_NAME_NOT_RESOLVED/i,
  /ERR_INTERNET_DISCONNECTED/i,
  /ERR_NETWORK_CHANGED/i,
  /NetworkError/i,
  /Load failed/i,
  /The network connection was lost/i,
]
/** Every browser has words of its own for an answer that did not come, and the client library some for its functions. */
const UNREACHABLE = [
  ...NETWORK_ERROR_PATTERNS,
  /network request failed/i,
  /err_connection/i,
  /fetch failed/i,
  /failed to send a request/i,
]

function findKindByWords(error: unknown): FailureKind | null {
  const message = String(toErrorObject(error).message ?? '')
  if (UNREACHABLE.some((pattern) => pattern.test(message))) return 'unreachable'
  return /timeout|timed out/i.test(message) ? 'busy' : null
}
