/** The sending half of the offline queue, loaded when there is something to send. */
import { createLogger } from '../config/logger'
import type { QueuedAction } from '../types/offline'
import { getErrorMessage, isAuthError } from '../utils/errors'
import { isPassingFailure } from '../utils/networkErrors'
import { areLogWritesSuspended, isLogSchemaMismatch } from './logWriteSuspension'
import { processAction } from './offlineActionHandlers'
import type { ActionQueue } from './offlineActions'
import type { DeadLetterQueue } from './offlineDeadLetters'

export { confirmSender } from './offlineSender'

const logger = createLogger('OfflineService')

const SYNC_ACTION_TIMEOUT_MS = 15_000
/** After so many passing failures in a row the backend is away: the other actions keep their attempts. */
const MAX_PASSING_FAILURES = 3

export interface ReplayOutcome {
  synced: number
  failed: number
  /** False when the backend or the network went away in the middle. */
  isComplete: boolean
}

/** Sends the actions one after another; each one's fate is stored before the next is sent. */
export async function replayActions(
  actions: QueuedAction[],
  queue: ActionQueue,
  deadLetters: DeadLetterQueue,
): Promise<ReplayOutcome> {
  const outcome = { synced: 0, failed: 0, isComplete: true }
  const checkpoints = new Map()
  let passingFailures = 0
  for (const { id } of actions) {
    const action = queue.find(id)
    if (!action) continue
    if (!navigator.onLine || passingFailures >= MAX_PASSING_FAILURES) return { ...outcome, isComplete: false }
    try {
      await withTimeout(action, processAction(action, checkpoints))
      queue.complete(action)
      outcome.synced++
      passingFailures = 0
    } catch (error) {
      logger.error(`Failed to sync ${action.type}:`, error)
      // Paused log writes say nothing about the entry.
      const isPassing = isPassingFailure(error) || areLogWritesSuspended()
      keepFailedAction(action, error, isPassing, queue, deadLetters)
      outcome.failed++
      passingFailures = isPassing ? passingFailures + 1 : 0
    }
  }
  return outcome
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
    deadLetters.moveToDeadLetterQueue(action, getErrorMessage(error, 'Unknown error'), isPassing && !isPermanent)
  } else {
    queue.put(action)
  }
}

/** The call itself goes on and may still arrive: repeating it does no harm. */
async function withTimeout({ type, id }: QueuedAction, sending: Promise<void>): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<never>((_, fail) => {
    const message = `Sync timeout: ${type} action ${id} exceeded ${SYNC_ACTION_TIMEOUT_MS}ms`
    timer = setTimeout(() => fail(Object.assign(new Error(message), { status: 408 })), SYNC_ACTION_TIMEOUT_MS)
  })
  await Promise.race([sending, timeout]).finally(() => clearTimeout(timer))
}
