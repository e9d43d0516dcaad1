import type { QueuedAction } from '../../types/offline'
import { sortActions } from '../../utils/offlineQueue'
import { readQueueCopy, writeQueueCopy } from './offlineCopies'
import type { OfflineStore } from './offlineStore'

const SAVE_DEBOUNCE_MS = 100

/** The actions that wait to be sent. Every change goes to the store at once and to local storage soon after. */
export class ActionQueue {
  actions: QueuedAction[] = readQueueCopy()
  /** Actions that exist in memory alone, since the device has no room for them. */
  unsavedCount = 0
  private saveDebounceTimer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly store: OfflineStore,
    private readonly onChange: () => void,
  ) {}

  find(id: string): QueuedAction | undefined {
    return this.actions.find((action) => action.id === id)
  }

  /** The first of the matching actions in the order of sending. */
  findNext(isWanted: (action: QueuedAction) => boolean): QueuedAction | undefined {
    return sortActions(this.actions.filter(isWanted))[0]
  }

  /** Adds the action, or puts it in the place of its older state. */
  put(action: QueuedAction): void {
    const isKnown = this.find(action.id) !== undefined
    this.actions = isKnown
      ? this.actions.map((known) => (known.id === action.id ? action : known))
      : [...this.actions, action]
    this.store.put('queue', action)
    this.saveQueue()
  }

  /** For an action that was sent: what was merged into it since then still waits. */
  complete(sent: QueuedAction): void {
    const current = this.find(sent.id)
    if (current && current.timestamp !== sent.timestamp) this.put({ ...current, retryCount: 0 })
    else this.drop(sent)
    this.onChange()
  }

  drop(action: QueuedAction): void {
    this.take(action)
    this.store.put('done', action)
  }

  /** For an action that goes on to the dead letters. */
  take({ id }: QueuedAction): void {
    this.actions = this.actions.filter((action) => action.id !== id)
    this.saveQueue()
  }

  replaceAll(actions: QueuedAction[]): void {
    this.actions = sortActions(actions)
    this.saveQueue()
  }

  /** Several changes in a row give one copy. */
  saveQueue(): void {
    clearTimeout(this.saveDebounceTimer)
    this.saveDebounceTimer = setTimeout(() => this.flushQueue(), SAVE_DEBOUNCE_MS)
  }

  flushQueue(): void {
    clearTimeout(this.saveDebounceTimer)
    this.actions = sortActions(this.actions)
    const copied = new Set(writeQueueCopy(this.actions))
    const isUnsaved = (action: QueuedAction) => !copied.has(action) && this.store.isPending(action.id)
    const unsavedCount = this.store.isFailing ? this.actions.filter(isUnsaved).length : 0
    if (unsavedCount === this.unsavedCount) return
    this.unsavedCount = unsavedCount
    this.onChange()
  }

  stop(): void {
    clearTimeout(this.saveDebounceTimer)
  }

  /** Resolves when everything queued so far would survive the end of the app; false when the device has no room. */
  async whenSaved(): Promise<boolean> {
    if (await this.store.settle()) return true
    this.flushQueue()
    return this.unsavedCount === 0
  }
}
