import { type DBSchema, type IDBPDatabase, openDB } from 'idb'
import { createLogger } from '../../config/logger'
import type { DeadLetterEntry, QueuedAction } from '../../types/offline'
import { withTimeout } from '../../utils/withTimeout'

const logger = createLogger('OfflineService')

/** Long enough to outlive every stale copy of the queue in local storage. */
const DONE_LIFETIME_MS = 86_400_000
const FOREIGN_CHANGE_DELAY_MS = 300
const TIMEOUT_MS = 10_000

/** `done` stays behind for a while, so that an old copy of the queue does not bring the action back. */
export type ActionPlace = 'queue' | 'deadLetter' | 'done'

interface StoredWork {
  id: string
  timestamp: number
}

export interface ActionRecord<Work = QueuedAction | DeadLetterEntry> {
  id: string
  place: ActionPlace
  /** The action's own time: a change of an older state loses against a merge made in another tab. */
  version: number
  changedAt: number
  action?: Work
}

interface OfflineSchema<Work> extends DBSchema {
  actions: { key: string; value: ActionRecord<Work> }
}

interface StoreListener {
  /** Another tab has changed something. */
  onForeignChange(): void
  /** The device refuses to store. */
  onFailure(): void
}

/**
 * The officer's unsent work on disk. Local storage reaches the disk only about once a minute, and phones end apps
 * without asking; what was put here and settled survives that.
 */
export class OfflineStore<Work extends StoredWork = QueuedAction | DeadLetterEntry> {
  isFailing = false
  /** Changes that are not on disk yet, by action id. */
  private readonly pending = new Map<string, ActionRecord<Work>>()
  private writing: Promise<void> | null = null
  private foreignChangeTimer: ReturnType<typeof setTimeout> | undefined
  private database: Promise<IDBPDatabase<OfflineSchema<Work>>> | null = null
  private otherTabs: BroadcastChannel | null = null

  constructor(
    private readonly name: string,
    private readonly listener?: StoreListener,
  ) {
    if (!listener || !('BroadcastChannel' in globalThis)) return
    this.otherTabs = new BroadcastChannel(name)
    this.otherTabs.addEventListener('message', () => this.hearOtherTab())
  }

  put(place: ActionPlace, action: Work): void {
    const { id, timestamp: version } = action
    this.pending.set(id, { id, place, version, changedAt: Date.now(), ...(place !== 'done' && { action }) })
    this.writing ??= this.writePending()
  }

  isPending(id: string): boolean {
    return this.pending.has(id)
  }

  /** Waits until every change is on disk; false when the device refuses. */
  async settle(): Promise<boolean> {
    if (this.pending.size > 0) this.writing ??= this.writePending()
    await this.writing
    return this.pending.size === 0
  }

  /**
   * Hands over everything known, by action id: what is on disk, and the changes on their way there. Not called when
   * the disk cannot be read.
   */
  async read(use: (records: Map<string, ActionRecord<Work>>) => void): Promise<void> {
    try {
      const stored = await this.run((database) => database.getAll('actions'))
      // No waiting from here on: a change made in between would be missed.
      use(new Map([...stored.map((record) => [record.id, record] as const), ...this.pending]))
    } catch (error) {
      this.noteFailure(error)
    }
  }

  /** As it is now; nothing once it is done. */
  async find(id: string): Promise<Work | undefined> {
    const record = this.pending.get(id) ?? (await this.run((database) => database.get('actions', id)))
    return record?.action
  }

  /** Removes the traces of actions that were done long ago. */
  async forgetDone(records: Iterable<ActionRecord<unknown>>): Promise<void> {
    const oldest = Date.now() - DONE_LIFETIME_MS
    const ids = [...records]
      .filter(({ place, changedAt }) => place === 'done' && changedAt < oldest)
      .map(({ id }) => id)
    if (ids.length === 0) return
    await this.run(async (database) => {
      const { store, done } = database.transaction('actions', 'readwrite')
      await Promise.all([...ids.map((id) => store.delete(id)), done])
    }).catch((error) => logger.warn('Failed to tidy up the stored queue:', error))
  }

  close(): void {
    clearTimeout(this.foreignChangeTimer)
    this.otherTabs?.close()
    this.otherTabs = null
    this.database?.then((database) => database.close()).catch(() => {})
  }

  /** A tab that sends its queue reports every action. */
  private hearOtherTab(): void {
    this.foreignChangeTimer ??= setTimeout(() => {
      this.foreignChangeTimer = undefined
      this.listener?.onForeignChange()
    }, FOREIGN_CHANGE_DELAY_MS)
  }

  /** All that piles up during one write goes into the next. */
  private async writePending(): Promise<void> {
    // Changes of one moment belong into one write.
    await null
    try {
      while (this.pending.size > 0) {
        const records = [...this.pending.values()]
        await this.run((database) => writeRecords(database, records))
        for (const record of records) if (this.pending.get(record.id) === record) this.pending.delete(record.id)
        this.otherTabs?.postMessage('changed')
      }
      this.isFailing = false
    } catch (error) {
      this.noteFailure(error)
    }
    this.writing = null
    if (this.isFailing) this.listener?.onFailure()
  }

  private noteFailure(error: unknown): void {
    if (!this.isFailing) logger.error('The offline store does not work:', error)
    this.isFailing = true
  }

  /** Systems cut the connection of a page that slept, or let it hang: one fresh connection is tried before giving up. */
  private async run<Result>(work: (database: IDBPDatabase<OfflineSchema<Work>>) => Promise<Result>): Promise<Result> {
    const tryOnce = () => withTimeout(this.connect().then(work), TIMEOUT_MS, 'The offline store does not answer')
    const used = this.database
    try {
      return await tryOnce()
    } catch (error) {
      this.database = null
      if (!used) throw error
      used.then((database) => database.close()).catch(() => {})
      return tryOnce()
    }
  }

  private connect(): Promise<IDBPDatabase<OfflineSchema<Work>>> {
    this.database ??= openDB<OfflineSchema<Work>>(this.name, 1, {
      upgrade: (database) => void database.createObjectStore('actions', { keyPath: 'id' }),
      // A newer release in another tab changes the database, and would wait until this page is closed.
      blocking: (_version, _newVersion, { target }) => (target as IDBDatabase).close(),
    })
    return this.database
  }
}

async function writeRecords<Work>(
  database: IDBPDatabase<OfflineSchema<Work>>,
  records: ActionRecord<Work>[],
): Promise<void> {
  // "strict" asks for the disk itself, not the system's memory: batteries run empty on patrol.
  const { store, done } = database.transaction('actions', 'readwrite', { durability: 'strict' })
  const writes = records.map(async (record) => {
    const stored = await store.get(record.id)
    if (!stored || !isOutdated(record, stored)) await store.put(record)
  })
  await Promise.all([...writes, done])
}

function isOutdated(record: ActionRecord<unknown>, stored: ActionRecord<unknown>): boolean {
  const isDoneAlready = stored.place === 'done' && record.place !== 'done'
  return stored.version > record.version || (isDoneAlready && stored.version === record.version)
}
