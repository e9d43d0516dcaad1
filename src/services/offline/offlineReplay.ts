/** The sending half of the offline queue, loaded when there is something to send. */
import { createLogger } from '../../config/logger'
import type { QueuedAction } from '../../types/offline'
import { getErrorMessage, isAuthError } from '../../utils/errors'
import { findFailureKind } from '../../utils/failureKind'
import { isPassingFailure } from '../../utils/networkErrors'
import { withTimeout } from '../../utils/withTimeout'
import { isSessionRefused } from '../backend/deviceSession'
import { areLogWritesSuspended, isLogSchemaMismatch } from '../timeline/logWriteSuspension'
import { processAction } from './offlineActionHandlers'
import type { ActionQueue } from './offlineActions'
import type { DeadLetterQueue } from './offlineDeadLetters'

export { confirmSender } from './offlineSender'

const logger = createLogger('OfflineService')

const SYNC_ACTION_TIMEOUT_MS = 15_000
/** So many failures in a row that have nothing to do with the action itself: the others keep their attempts. */
const MAX_OUTER_FAILURES = 3

export interface ReplayOutcome {
  synced: number
  failed: number
  /** False when the network, the backend or the session went away in the middle. */
  isComplete: boolean
}

/**
 * Sends the wanted actions one after another; each one's fate is stored before the next is sent. What is queued
 * meanwhile takes its place in the order: an incident does not wait for a night of positions.
 */
export async function replayActions(
  isWanted: (action: QueuedAction) => boolean,
  queue: ActionQueue,
  deadLetters: DeadLetterQueue,
): Promise<ReplayOutcome> {
  const outcome = { synced: 0, failed: 0, isComplete: true }
  const checkpoints = new Map()
  const triedIds = new Set<string>()
  let outerFailures = 0
  while (true) {
    const action = queue.findNext((next) => isWanted(next) && !triedIds.has(next.id))
    if (!action) return outcome
    const { id } = action
    triedIds.add(id)
    if (!navigator.onLine || outerFailures >= MAX_OUTER_FAILURES) return { ...outcome, isComplete: false }
    try {
      const message = `Sync timeout: ${action.type} action ${id} exceeded ${SYNC_ACTION_TIMEOUT_MS}ms`
      // The write may still arrive after the time-out: repeating it does no harm.
      await withTimeout(processAction(action, checkpoints), SYNC_ACTION_TIMEOUT_MS, message)
      queue.complete(action)
      outcome.synced++
      outerFailures = 0
    } catch (error) {
      logger.error(`Failed to sync ${action.type}:`, error)
      // Paused log writes say nothing about the entry, nor does a session that has ended meanwhile.
      const isPassing =
        isPassingFailure(error) ||
        areLogWritesSuspended() ||
        !isWanted(action) ||
        (findFailureKind(error) === 'refused' && (await isSessionRefused()))
      keepFailedAction(action, error, isPassing, queue, deadLetters)
      outcome.failed++
      outerFailures = isPassing || isAuthError(error) ? outerFailures + 1 : 0
    }
  }
}

/** Whether the same request would fail again, however often it is sent. */
export function isPermanentSyncError(error: unknown): boolean {
  if (typeof error !== 'object' || error === null || isAuthError(error)) return false
  return (error as { status?: unknown }).status === 400 || isLogSchemaMismatch(error)
}

function keepFailedAction(
  sent: QueuedAction,
  error: unknown,
  isPassing: boolean,
  queue: ActionQueue,
  deadLetters: DeadLetterQueue,
): void {
  const current = queue.find(sent.id)
  if (!current) return
  const action = { ...current, retryCount: sent.retryCount + 1 }
  const isPermanent = isPermanentSyncError(error)
  if (isPermanent || action.retryCount >= action.maxRetries) {
    queue.take(action)
    // For some minutes after a release, the phones may be ahead of the database.
    const willPass = isPermanent ? findFailureKind(error) === 'schema' : isPassing
    deadLetters.moveToDeadLetterQueue(action, getErrorMessage(error, 'Unknown error'), willPass)
  } else {
    queue.put(action)
  }
}
