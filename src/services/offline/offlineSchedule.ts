import { createLogger } from '../../config/logger'
import { getBackendPauseMs } from '../backend/backendFetch'

const logger = createLogger('OfflineService')

const DEFAULT_SYNC_DELAY_MS = 1000
const MIN_SYNC_INTERVAL_MS = 5000
const FIRST_PAUSE_MS = 5000
const LONGEST_PAUSE_MS = 300_000

/** Decides when the queue is sent. One sync at most is planned at any time. */
export class SyncSchedule {
  private lastScheduledSync = 0
  private syncTimeout: ReturnType<typeof setTimeout> | undefined
  private plannedFor = 0
  private fruitlessSyncs = 0

  constructor(private readonly startSync: () => void) {}

  /** For everything that gives reason to send; false when the last such request is too recent. */
  request(delayMs = DEFAULT_SYNC_DELAY_MS): boolean {
    const sinceLastMs = Date.now() - this.lastScheduledSync
    if (sinceLastMs < MIN_SYNC_INTERVAL_MS) {
      logger.debug(`Sync rate-limited for another ${MIN_SYNC_INTERVAL_MS - sinceLastMs}ms`)
      return false
    }
    this.lastScheduledSync = Date.now()
    this.plan(delayMs)
    return true
  }

  /** Sees to it that what still waits is sent without anybody asking. */
  continueLater(): void {
    const pauseMs = Math.min(FIRST_PAUSE_MS * 2 ** this.fruitlessSyncs, LONGEST_PAUSE_MS)
    if (this.syncTimeout !== undefined && this.plannedFor <= Date.now() + pauseMs) return
    // A little chance keeps the phones of an agency from knocking all at once.
    this.plan(pauseMs * (1 + Math.random() / 4))
  }

  /** Pauses grow while nothing gets through. */
  slowDown(): void {
    this.fruitlessSyncs++
  }

  speedUp(): void {
    this.fruitlessSyncs = 0
  }

  stop(): void {
    clearTimeout(this.syncTimeout)
    this.syncTimeout = undefined
  }

  private plan(delayMs: number): void {
    this.stop()
    const pauseMs = Math.max(delayMs, getBackendPauseMs())
    this.plannedFor = Date.now() + pauseMs
    this.syncTimeout = setTimeout(() => {
      this.syncTimeout = undefined
      this.startSync()
    }, pauseMs)
  }
}
