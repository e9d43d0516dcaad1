import {
  getErrorMessage,
  hasStringMessage,
  isAuthError,
  NetworkError,
  PermissionError,
  ValidationError,
} from './errors'
import { type FailureKind, findFailureKind, toErrorObject } from './failureKind'

export interface FailureTexts {
  /** What went wrong, such as "Save Failed". */
  title: string
  /** Shown in place of the error's own words, unless these tell the person what to do. */
  message?: string
  /** Shown where the error has no words for people. */
  fallback?: string
}

export interface Failure {
  title: string
  message: string
  /** Trying the same again may help. */
  canRetry: boolean
}

const SENTENCES: Record<FailureKind, string> = {
  unreachable: new NetworkError().message,
  busy: 'The server is not answering right now. Please try again in a moment.',
  signedOut: 'Your session has ended. Please sign in again.',
  refused: new PermissionError().message,
  duplicate: 'This already exists.',
  missing: 'This is not there any more. Reload to see what is.',
  invalid: 'The server did not accept what was entered. Please check it and try again.',
  schema: 'The server is not ready for this version of the app. Please contact your administrator.',
}

/** A sentence for the person: the failure's own words only where they were written for people. */
export function readFailureMessage(error: unknown, fallback: string): string {
  const kind = findFailureKind(error)
  if (kind === 'unreachable') return SENTENCES.unreachable
  if (isWrittenForPeople(error)) return getErrorMessage(error, '') || fallback
  if (kind) return SENTENCES[kind]
  return isAuthError(error) ? SENTENCES.signedOut : fallback
}

/** Puts a failure into words for the person at the screen. */
export function describeFailure(error: unknown, { title, message, fallback }: FailureTexts): Failure {
  if (error instanceof ValidationError) return { title, message: error.message, canRetry: false }
  if (error instanceof PermissionError) return { title: 'Permission Denied', message: error.message, canRetry: false }
  if (error instanceof NetworkError) return { title, message: message ?? error.message, canRetry: error.retryable }
  const kind = findFailureKind(error)
  // "Please try again" would lead nowhere.
  const isFinal = kind === 'missing' || kind === 'refused'
  return {
    title,
    message: (!isFinal && message) || readFailureMessage(error, fallback ?? getErrorMessage(null)),
    canRetry: kind === 'unreachable' || kind === 'busy',
  }
}

/** The English of the database, of its query layer and of a programming mistake helps nobody at a screen. */
const MACHINE_WORDS =
  /^\s*[{[]|non-2xx|<html|<!doctype|row-level security|permission denied for|violates|relation "|column "|schema cache|syntax|JWT|JSON|statement timeout|timed? ?out/i

function isWrittenForPeople(error: unknown): boolean {
  if (typeof error === 'string') return !MACHINE_WORDS.test(error)
  if (!hasStringMessage(error)) return false
  const { name, code, message } = toErrorObject(error)
  if (/^(Type|Reference|Range|Syntax)Error$/.test(String(name))) return false
  // The database's own functions raise these two with a sentence of their own.
  const isForeignCode = typeof code === 'string' && /^([0-9A-Z]{5}|PGRST\d+)$/.test(code)
  return (!isForeignCode || code === '42501' || code === 'P0001') && !MACHINE_WORDS.test(String(message))
}
