import { createLogger } from '../../config/logger'
import { isPassingFailure } from '../../utils/networkErrors'
import { type BackendError, isMissingColumn, isMissingTable } from '../backend/backendAnswers'

const logger = createLogger('LogService')

const LOG_WRITE_COOLDOWN_MS = 300_000
const SCHEMA_PHRASES = ['schema cache', 'could not find the', 'does not exist']

let suspendedAt: number | null = null

/** A database without the table or a column refuses every entry alike: no use asking for each. */
export function isLogSchemaMismatch(error: unknown): boolean {
  // A database that restarts says that its schema cannot be read yet.
  if (isPassingFailure(error)) return false
  const { status, message, details, hint } = error as BackendError
  if (isMissingTable(error) || isMissingColumn(error) || status === 404) return true
  const text = `${message} ${details} ${hint}`.toLowerCase()
  return SCHEMA_PHRASES.some((phrase) => text.includes(phrase))
}

export function suspendLogWrites(): void {
  if (suspendedAt === null) {
    logger.error(
      `Temporarily disabling remote log_entries writes for ${LOG_WRITE_COOLDOWN_MS / 1000}s due to schema/API mismatch. Apply pending DB migrations, then reload the app.`,
    )
  }
  suspendedAt = Date.now()
}

/** The first question after the pause lifts it. */
export function areLogWritesSuspended(): boolean {
  if (suspendedAt !== null && Date.now() - suspendedAt >= LOG_WRITE_COOLDOWN_MS) {
    logger.info('Re-enabling log_entries writes after cooldown period')
    suspendedAt = null
  }
  return suspendedAt !== null
}
