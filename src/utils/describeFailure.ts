import { getErrorMessage, NetworkError, PermissionError, ValidationError } from './errors'
import { isAnswerMissing, isPassingFailure } from './networkErrors'

export interface FailureTexts {
  /** What went wrong, such as "Save Failed". */
  title: string
  /** Shown in place of the error's own words, unless these tell the person what to mend. */
  message?: string
}

export interface Failure {
  title: string
  message: string
  /** Trying the same again may help. */
  canRetry: boolean
}

/** The failure's own words, where those about a lost connection give way to the app's. */
export function readFailureMessage(error: unknown, fallback: string): string {
  return isAnswerMissing(error) ? new NetworkError().message : getErrorMessage(error, '') || fallback
}

/** Puts a failure into words for the person at the screen. */
export function describeFailure(error: unknown, { title, message }: FailureTexts): Failure {
  if (error instanceof ValidationError) return { title, message: error.message, canRetry: false }
  if (error instanceof PermissionError) return { title: 'Permission Denied', message: error.message, canRetry: false }
  if (error instanceof NetworkError) return { title, message: message ?? error.message, canRetry: error.retryable }
  return {
    title,
    message: message ?? readFailureMessage(error, getErrorMessage(null)),
    canRetry: isPassingFailure(error),
  }
}
