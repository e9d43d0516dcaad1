import { createLogger } from '../../config/logger'
import type { DeadLetterEntry, QueuedAction } from '../../types/offline'
import { readDeadLetterCopy, writeDeadLetterCopy } from './offlineCopies'
import type { OfflineStore } from './offlineStore'

const logger = createLogger('OfflineService')

const LIFETIME_MS = 604_800_000
/** Copies left in local storage when its room runs out. */
const MAX_COPIES_WHEN_FULL = 20

/** Actions that could not be sent, with the reason, until a person or a well backend sends them on. Oldest first. */
export class DeadLetterQueue {
  entries: DeadLetterEntry[] = readDeadLetterCopy()

  constructor(
    private readonly store: OfflineStore,
    /** The backend will never take it. */
    private readonly onRefusal: (action: QueuedAction, reason: string) => void,
  ) {}

  moveToDeadLetterQueue(action: QueuedAction, lastError: string, isPassing = false): void {
    const now = Date.now()
    // What only wants for a backend waits for its owner, who may be on leave while others use the phone.
    const [expired, kept] = partition(
      this.entries,
      (entry) => !entry.isPassing && now - (entry.failedAt ?? entry.timestamp) >= LIFETIME_MS,
    )
    for (const entry of expired) this.store.put('done', entry)
    const entry = { ...action, failedAt: now, lastError, isPassing }
    this.store.put('deadLetter', entry)
    this.replaceAll([...kept, entry])
    logger.warn(`Action ${action.id} moved to dead letter queue after ${action.retryCount} retries:`, lastError)
    if (!isPassing) this.onRefusal(action, lastError)
  }

  /** Takes the matching entries out, ready for another attempt. */
  take(isWanted: (entry: DeadLetterEntry) => boolean): QueuedAction[] {
    const [taken, kept] = partition(this.entries, isWanted)
    if (taken.length > 0) this.replaceAll(kept)
    return taken.map((entry) => ({ ...entry, retryCount: 0 }))
  }

  /** Returns how many entries matched. */
  remove(isUnwanted: (entry: DeadLetterEntry) => boolean): number {
    const removed = this.take(isUnwanted)
    for (const entry of removed) this.store.put('done', entry)
    return removed.length
  }

  replaceAll(entries: DeadLetterEntry[]): void {
    this.entries = [...entries].sort((one, other) => (one.failedAt ?? 0) - (other.failedAt ?? 0))
    writeDeadLetterCopy(this.entries)
  }

  /** Returns how many copies it removed from local storage; the entries themselves stay. */
  shrinkCopy(): number {
    const surplus = Math.max(0, readDeadLetterCopy().length - MAX_COPIES_WHEN_FULL)
    if (surplus > 0) writeDeadLetterCopy(this.entries, MAX_COPIES_WHEN_FULL)
    return surplus
  }
}

function partition<Item>(items: Item[], test: (item: Item) => boolean): [passed: Item[], failed: Item[]] {
  return [items.filter(test), items.filter((item) => !test(item))]
}
