import { HOUR_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import type { DeadLetterEntry, QueuedAction, SyncResult } from '../../types/offline'
import { isCallForHelp } from '../../utils/offlineQueue'
import { isUuid } from '../../utils/uuid'
import { backendClient } from '../backendClient'
import type { ActionQueue } from './offlineActions'
import { readSyncTimes, writeSyncTimes } from './offlineCopies'
import type { DeadLetterQueue } from './offlineDeadLetters'
import { SyncSchedule } from './offlineSchedule'
import type { ActionPlace, OfflineStore } from './offlineStore'

const logger = createLogger('OfflineService')

const SYNC_LOCK = 'tq_offline_sync'

const loadReplay = () => import('./offlineReplay')

interface SyncHost {
  notifySubscribers(): void
  checkStorageQuota(): void
  getStorageWarning(): string | null
}

/** Sends what waits: when there is reason to, one action after another, in one tab at a time. */
export class OfflineSync {
  isSyncing = false
  syncTimes = readSyncTimes()
  private isBusy = false
  private areCopiesAdopted = false
  /** Whom the backend confirmed last. What others did on this device waits until they sign in again. */
  senderId: string | null = null
  /** Another one after each sign-out. */
  private stay = {}
  private readonly schedule = new SyncSchedule(() => void this.syncAll())
  private readonly storedActionsRead: Promise<void>

  constructor(
    private readonly queue: ActionQueue,
    private readonly deadLetters: DeadLetterQueue,
    private readonly store: OfflineStore,
    private readonly host: SyncHost,
  ) {
    this.storedActionsRead = this.start()
  }

  /** Soon, unless the last such request is too recent. */
  scheduleSyncAll(delayMs?: number): void {
    if (!this.schedule.request(delayMs)) this.continueLater()
  }

  /** Sees to it that waiting work is sent without another reason. */
  continueLater(): void {
    if (this.hasWork() && navigator.onLine) this.schedule.continueLater()
  }

  /** The backend may be in reach again. */
  noteConnection(): void {
    this.schedule.speedUp()
    this.scheduleSyncAll()
  }

  /** It may be the person whose actions wait. */
  noteSignIn(): void {
    this.senderId = null
    // Now, for a release that comes out during the shift takes this page's code off the server.
    loadReplay().catch(() => {})
    this.noteConnection()
  }

  /** With the sign-out: what is not on its way yet waits, and loses no attempt. */
  end(): void {
    this.senderId = null
    this.stay = {}
  }

  /** Sends the signed-in person's actions. Never throws. */
  async syncAll(): Promise<SyncResult> {
    if (this.isBusy) return this.describe({ success: false })
    this.isBusy = true
    const result = await this.runAlone().catch((error) => {
      logger.error('Offline sync failed:', error)
      return this.describe({ success: false })
    })
    this.isBusy = false
    this.continueLater()
    return result
  }

  /** Takes over what the store holds, other tabs' changes included. */
  async readStoredActions(): Promise<void> {
    if (!this.areCopiesAdopted) await this.adoptCopies()
    // While the store cannot be read, the copies may be all there is.
    if (!this.areCopiesAdopted) return
    await this.store.read((records) => {
      const listPlace = (place: ActionPlace) =>
        [...records.values()].flatMap((record) => (record.place === place && record.action ? [record.action] : []))
      this.queue.replaceAll(listPlace('queue'))
      this.deadLetters.replaceAll(listPlace('deadLetter'))
    })
    this.host.notifySubscribers()
  }

  /** An action without a proper owner is nobody else's: the backend will say what is wrong with it. */
  private isOwn({ payload }: QueuedAction, senderId = this.senderId): boolean {
    return !senderId || payload.userId === senderId || !isUuid(payload.userId)
  }

  stop(): void {
    this.schedule.stop()
  }

  private async start(): Promise<void> {
    await this.readStoredActions()
    if (this.hasWork() && navigator.onLine) this.scheduleSyncAll()
  }

  /** The copies in local storage may know actions that an older release, or a page about to close, left there alone. */
  private async adoptCopies(): Promise<void> {
    await this.store.read((records) => {
      const adopt = (place: ActionPlace, copies: (QueuedAction | DeadLetterEntry)[]) => {
        for (const copy of copies) {
          if ((records.get(copy.id)?.version ?? 0) < copy.timestamp) this.store.put(place, copy)
        }
      }
      adopt('queue', this.queue.actions)
      adopt('deadLetter', this.deadLetters.entries)
      void this.store.forgetDone(records.values())
      this.areCopiesAdopted = true
    })
  }

  private async runAlone(): Promise<SyncResult> {
    await this.storedActionsRead
    // The store could not be read at the start, and may hold more than the copies.
    if (!this.areCopiesAdopted) await this.readStoredActions()
    if (this.queue.actions.length === 0 && !this.hasWork()) return this.describe({ success: true })
    if (!navigator.onLine) return this.describe({ success: false })
    if (!navigator.locks) return this.run()
    return navigator.locks.request(SYNC_LOCK, { ifAvailable: true }, (lock) =>
      lock ? this.run() : this.describe({ success: false }),
    )
  }

  private async run(): Promise<SyncResult> {
    // Until something gets through. While somebody waits for help, the pauses stay short.
    const isAwaited = (action: QueuedAction) => isCallForHelp(action) && Date.now() - action.timestamp < HOUR_MS
    if (!this.queue.actions.some(isAwaited)) this.schedule.slowDown()
    // Whoever signs out from now on must not have their work sent in the name of the next person.
    const { stay } = this
    const { confirmSender, replayActions } = await loadReplay()
    if (backendClient) {
      this.senderId = await confirmSender()
      if (!this.senderId) return this.describe({ success: false })
    }
    const { senderId } = this
    const isOwn = (action: QueuedAction) => this.stay === stay && this.isOwn(action, senderId)
    await this.readStoredActions()

    this.isSyncing = true
    this.noteTimes({ lastSyncAttempt: Date.now() })
    this.host.notifySubscribers()
    logger.info(`Starting sync of ${this.queue.actions.filter(isOwn).length} actions`)
    try {
      const { synced, failed, isComplete } = await replayActions(isOwn, this.queue, this.deadLetters)
      const success = failed === 0 && isComplete
      if (success) this.returnPassingDeadLetters()
      if (synced > 0) {
        this.schedule.speedUp()
        this.noteTimes({ lastSuccessfulSync: Date.now() })
      }
      const result = this.describe({ success, synced, failed })
      logger.info(`Sync complete: ${synced} synced, ${failed} failed, ${result.remaining} remaining`)
      return result
    } finally {
      this.isSyncing = false
      this.queue.flushQueue()
      this.host.checkStorageQuota()
      this.host.notifySubscribers()
    }
  }

  /** The backend is well again: what only failed for its absence gets another chance. */
  private returnPassingDeadLetters(): void {
    for (const action of this.deadLetters.take((entry) => this.isPassing(entry))) this.queue.put(action)
  }

  private hasWork(): boolean {
    return (
      this.queue.actions.some((action) => this.isOwn(action)) ||
      this.deadLetters.entries.some((entry) => this.isPassing(entry))
    )
  }

  private isPassing(entry: DeadLetterEntry): boolean {
    return entry.isPassing === true && this.isOwn(entry)
  }

  private noteTimes(times: Partial<typeof this.syncTimes>): void {
    this.syncTimes = { ...this.syncTimes, ...times }
    writeSyncTimes(this.syncTimes)
  }

  private describe(outcome: Pick<SyncResult, 'success'> & Partial<SyncResult>): SyncResult {
    return {
      synced: 0,
      failed: 0,
      remaining: this.queue.actions.length,
      storageWarning: this.host.getStorageWarning(),
      ...outcome,
    }
  }
}
