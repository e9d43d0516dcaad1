import { createLogger } from '../config/logger'
import { STORAGE_KEYS } from '../config/storageKeys'
import type {
  DeadLetterEntry,
  EntryMetadata,
  EntryPayload,
  GeofenceEventMetadata,
  OfflineActionType,
  OfflineStatus,
  QueuedAction,
  SpeedAnomalyMetadata,
  SyncResult,
} from '../types/offline'
import type { GeoPoint, PathPoint } from '../types/site'
import { parseStoredUser, readObfuscatedItem } from '../utils/obfuscatedStorage'
import {
  CHECKPOINT_GONE,
  correctEntry,
  createAction,
  type EntryParameters,
  isCallForHelp,
  isEntry,
  limitPath,
  MAX_QUEUE_SIZE,
  mergePath,
  mergePing,
  type NewAction,
  standsForEntry,
  toEntryPayload,
} from '../utils/offlineQueue'
import { isUuid } from '../utils/uuid'
import { LINE_BACK_EVENT } from './backend/backendFetch'
import { onUserChange } from './backend/perUser'
import { isRehearsing } from './backend/rehearsal'
import { StorageGuard, type StorageInfo } from './media/storageGuard'
import { ActionQueue } from './offline/offlineActions'
import { writeSyncTimes } from './offline/offlineCopies'
import { DeadLetterQueue } from './offline/offlineDeadLetters'
import { watchPage } from './offline/offlineEvents'
import { OfflineStore } from './offline/offlineStore'
import { OfflineSync } from './offline/offlineSync'

export { isNetworkError } from '../utils/networkErrors'
export { withRetry } from '../utils/withRetry'

const logger = createLogger('OfflineService')

const FILLING_UP_SIZE = 400

type StatusListener = (status: OfflineStatus) => void
type RefusalListener = (action: QueuedAction, reason: string) => void

/**
 * Keeps what an officer did while the backend was out of reach, and sends it once, as what it was, when the backend
 * is back. It exists from the first moment of the app, so the code for sending is loaded only when it is needed.
 */
export class OfflineService {
  private readonly syncCallbacks = new Set<StatusListener>()
  private readonly refusalCallbacks = new Set<RefusalListener>()
  private readonly store = new OfflineStore('tq_offline', {
    onForeignChange: () => void this.sync.readStoredActions(),
    onFailure: () => this.flushQueue(),
  })
  private readonly queue = new ActionQueue(this.store, () => this.notifySubscribers())
  private readonly deadLetters = new DeadLetterQueue(this.store, (...refused) => {
    for (const callback of this.refusalCallbacks) callback(...refused)
  })
  private readonly storageGuard = new StorageGuard(() => this.deadLetters.shrinkCopy())
  private readonly sync = new OfflineSync(this.queue, this.deadLetters, this.store, this)
  private readonly listeners = new AbortController()

  constructor() {
    watchPage(this.listeners.signal, {
      onLeave: () => {
        this.flushQueue()
        writeSyncTimes(this.sync.syncTimes)
      },
      onConnection: () => this.sync.noteConnection(),
      onSignIn: () => this.sync.noteSignIn(),
    })
    onUserChange(() => this.endSync())
    const { signal } = this.listeners
    window.addEventListener(LINE_BACK_EVENT, () => this.sync.noteConnection(), { signal })
    this.storageGuard.checkStorageQuota()
  }

  enqueueScan(
    userId: string,
    checkpointId: string,
    siteId: string | null,
    checkpointName: string,
    location: GeoPoint | null,
    metadata?: EntryMetadata,
  ): string {
    const payload = { userId, checkpointId, siteId, checkpointName, location, metadata }
    return this.enqueue({ type: 'SCAN', payload })
  }

  enqueueChat(...entry: EntryParameters): string {
    return this.enqueue({ type: 'CHAT', payload: toEntryPayload(entry) })
  }

  enqueueIncident(...entry: EntryParameters): string {
    return this.enqueue({ type: 'INCIDENT', payload: toEntryPayload(entry) })
  }

  enqueueObservation(...entry: EntryParameters): string {
    return this.enqueue({ type: 'OBSERVATION', payload: toEntryPayload(entry) })
  }

  enqueueLocationPing(userId: string, location: GeoPoint | null, batteryLevel?: number | null): string {
    const payload = { userId, location, batteryLevel }
    const merged = mergePing(this.queue.actions, payload)
    if (!merged) return this.enqueue({ type: 'LOCATION_PING', payload })
    this.queue.put(merged)
    this.notifySubscribers()
    return merged.id
  }

  enqueuePathPoints(userId: string, locations: PathPoint[]): string {
    const merged = mergePath(this.queue.actions, userId, locations)
    if (!merged) return this.enqueue({ type: 'PATH_POINTS', payload: { userId, locations: limitPath(locations) } })
    this.queue.put(merged)
    return merged.id
  }

  enqueueStatusUpdate(userId: string, location: GeoPoint | null, batteryLevel: number | null): string {
    const isOutdated = ({ type, payload }: QueuedAction) => type === 'STATUS_UPDATE' && payload.userId === userId
    const outdated = this.queue.actions.find(isOutdated)
    if (outdated) this.queue.drop(outdated)
    return this.enqueue({ type: 'STATUS_UPDATE', payload: { userId, location, batteryLevel } })
  }

  enqueueSpeedAnomaly(userId: string, metadata: SpeedAnomalyMetadata): string {
    return this.enqueue({ type: 'SPEED_ANOMALY', payload: { userId, metadata } })
  }

  enqueueGeofenceEvent(userId: string, metadata: GeofenceEventMetadata): string {
    return this.enqueue({ type: 'GEOFENCE_EVENT', payload: { userId, metadata } })
  }

  /** Returns the action's id at once; `whenSaved` tells when the action is on disk. */
  enqueue<Type extends OfflineActionType>(given: NewAction<Type>): string {
    const { organizationId } = readOwner() ?? {}
    const action = { ...createAction(given), ...(organizationId && { organizationId }) } as QueuedAction
    if (isRehearsing()) return action.id
    const size = this.queue.actions.length
    if (size >= MAX_QUEUE_SIZE) {
      logger.warn(
        `Offline queue at capacity (${MAX_QUEUE_SIZE}). Low-priority items may be dropped.`,
        action.type,
        action.priority,
      )
    } else if (size >= FILLING_UP_SIZE) {
      logger.warn(`Offline queue at ${Math.round((size / MAX_QUEUE_SIZE) * 100)}% capacity. Consider syncing soon.`)
    }
    this.queue.put(action)
    this.notifySubscribers()
    if (navigator.onLine) this.scheduleSyncAll()
    return action.id
  }

  /** Resolves when all that was queued so far would survive the end of the app; false when the device has no room. */
  whenSaved(): Promise<boolean> {
    return this.queue.whenSaved()
  }

  /** Writes the copy in local storage now. */
  flushQueue(): void {
    this.queue.flushQueue()
  }

  /** What of this person, or of all, has not reached the backend, whether it is tried again or was refused. */
  listUnsent(userId?: string): QueuedAction[] {
    const actions: DeadLetterEntry[] = [...this.queue.actions, ...this.deadLetters.entries]
    return actions.filter(
      ({ payload, lastError }) =>
        (!userId || payload.userId === userId || !isUuid(payload.userId)) && !lastError?.startsWith(CHECKPOINT_GONE),
    )
  }

  /** Whether the backend has refused the action itself: it would do so again. */
  isRefused({ id }: QueuedAction): boolean {
    return this.deadLetters.entries.some((entry) => entry.id === id && !entry.isPassing)
  }

  /** The entries of a patrol that will still be sent. */
  listQueuedEntries(shiftId: string): QueuedAction[] {
    const waiting = [...this.queue.actions, ...this.deadLetters.entries.filter(({ isPassing }) => isPassing)]
    return waiting.filter((action) => {
      const { metadata } = action.payload as EntryPayload
      return isEntry(action) && metadata?.shiftId === shiftId && metadata.correction !== 'deleted'
    })
  }

  /** Counts what waits of the signed-in person: whoever shares the phone can do nothing about the others' work. */
  getStatus(): OfflineStatus {
    // On the sign-in page everybody's work counts: a call for help may wait among it.
    const actions = this.listUnsent(readOwner()?.id ?? this.sync.senderId ?? undefined)
    const count = (...types: OfflineActionType[]) => actions.filter(({ type }) => types.includes(type)).length
    return {
      isOnline: navigator.onLine,
      queueSize: actions.length,
      pendingScans: count('SCAN'),
      pendingPings: count('LOCATION_PING', 'PATH_POINTS'),
      pendingChats: count('CHAT'),
      pendingIncidents: count('INCIDENT'),
      pendingCalls: actions.filter(isCallForHelp).length,
      ...this.sync.syncTimes,
      storageWarning: this.getStorageWarning(),
    }
  }

  /** Returns the function that ends the subscription. */
  onStatusChange(listener: StatusListener): () => void {
    this.syncCallbacks.add(listener)
    return () => void this.syncCallbacks.delete(listener)
  }

  /** Tells of what the backend will never take. Returns the function that ends the subscription. */
  onRefusal(listener: RefusalListener): () => void {
    this.refusalCallbacks.add(listener)
    return () => void this.refusalCallbacks.delete(listener)
  }

  notifySubscribers(): void {
    for (const callback of this.syncCallbacks) {
      try {
        callback(this.getStatus())
      } catch (error) {
        logger.error(' Subscriber callback error:', error)
      }
    }
  }

  /** How much waits in the queue that was recorded for this agency. */
  countWaiting(organizationId: string | undefined): number {
    return this.queue.actions.filter((action) => action.organizationId === organizationId).length
  }

  hasPending(type?: OfflineActionType): boolean {
    return this.queue.actions.some((action) => !type || action.type === type)
  }

  /** Whether this timeline entry waits here already. */
  holdsEntry(entryId: string): boolean {
    return [...this.queue.actions, ...this.deadLetters.entries].some((action) => standsForEntry(action, entryId))
  }

  /** Resolves once the entry has left this device. */
  whenSent(entryId: string): Promise<void> {
    return new Promise((done) => {
      const look = () => {
        if (this.holdsEntry(entryId)) return
        stop()
        done()
      }
      const stop = this.onStatusChange(look)
      look()
    })
  }

  /** Gives a waiting timeline entry another text, or deletes it (null). False when there is no such entry here. */
  correctEntry(entryId: string, content: string | null): boolean {
    const isWanted = (action: QueuedAction) => action.type !== 'SCAN' && standsForEntry(action, entryId)
    const action = this.queue.actions.find(isWanted) ?? this.deadLetters.take(isWanted)[0]
    if (action) this.putBack([correctEntry(action, content)])
    return action !== undefined
  }

  getAction(id: string): QueuedAction | undefined {
    return this.queue.find(id)
  }

  removeAction(id: string): boolean {
    const action = this.queue.find(id)
    if (!action) return false
    this.queue.drop(action)
    this.notifySubscribers()
    return true
  }

  /** Forgets what waits of a person whose account is gone. */
  clearWork(userId: string): void {
    const isTheirs = ({ payload }: QueuedAction) => payload.userId === userId
    for (const action of this.queue.actions.filter(isTheirs)) this.queue.drop(action)
    this.deadLetters.remove(isTheirs)
    this.notifySubscribers()
  }

  clearQueue(): void {
    for (const action of this.queue.actions) this.queue.drop(action)
    this.notifySubscribers()
  }

  getStorageInfo(): StorageInfo {
    return this.storageGuard.getStorageInfo()
  }

  checkStorageQuota(): void {
    this.storageGuard.checkStorageQuota()
  }

  getStorageWarning(): string | null {
    const { unsavedCount } = this.queue
    if (unsavedCount === 0) return this.storageGuard.storageWarning
    return `Storage full — ${unsavedCount} queued items are not saved on this device. Connect to sync data now.`
  }

  /** Starts a sync soon, unless the last such request is too recent. */
  scheduleSyncAll(delayMs?: number): void {
    this.sync.scheduleSyncAll(delayMs)
  }

  /** Sends the signed-in person's actions. Never throws. */
  syncAll(): Promise<SyncResult> {
    return this.sync.syncAll()
  }

  endSync(): void {
    this.sync.end()
    this.notifySubscribers()
  }

  isSyncInProgress(): boolean {
    return this.sync.isSyncing
  }

  /** What could not be sent, oldest failure first. */
  getDeadLetterQueue(): DeadLetterEntry[] {
    return [...this.deadLetters.entries]
  }

  getDeadLetterCount(): number {
    return this.deadLetters.entries.length
  }

  /** Puts the entry back into the queue, where it waits for the next sync. */
  retryDeadLetterItem(id: string): boolean {
    const isFound = this.retryDeadLetters((entry) => entry.id === id) > 0
    if (isFound) logger.info(`Dead letter item ${id} moved back to queue for retry`)
    return isFound
  }

  /** Returns how many entries went back into the queue. */
  retryAllDeadLetterItems(isWanted = (_entry: DeadLetterEntry) => true): number {
    const count = this.retryDeadLetters(isWanted)
    if (count > 0) logger.info(`${count} dead letter items moved back to queue for retry`)
    return count
  }

  removeDeadLetterItem(id: string): boolean {
    return this.deadLetters.remove((entry) => entry.id === id) > 0
  }

  clearDeadLetterQueue(isUnwanted = (_entry: DeadLetterEntry) => true): void {
    this.deadLetters.remove(isUnwanted)
    logger.info('Dead letter queue cleared')
  }

  /** Ends listeners and timers. */
  destroy(): void {
    this.listeners.abort()
    this.sync.stop()
    this.queue.stop()
    this.store.close()
  }

  private retryDeadLetters(isWanted: (entry: DeadLetterEntry) => boolean): number {
    const actions = this.deadLetters.take(isWanted)
    if (actions.length > 0) this.putBack(actions)
    return actions.length
  }

  private putBack(actions: QueuedAction[]): void {
    for (const action of actions) this.queue.put(action)
    this.notifySubscribers()
    this.sync.continueLater()
  }
}

/** Whose screen this is, also while the backend cannot tell. */
const readOwner = () => parseStoredUser(readObfuscatedItem(STORAGE_KEYS.USER))

export const offlineService = new OfflineService()
