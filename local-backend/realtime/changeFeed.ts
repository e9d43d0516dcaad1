import type { Database } from '../context.ts'
import {
  type Change,
  nameOf,
  type PublishedTable,
  prepareCapture,
  switchCapture,
  takeChanges,
} from './changeCapture.ts'
import type { Channel } from './channel.ts'
import { parseFilter } from './filters.ts'
import { keepReadable } from './rowAccess.ts'

/** What a client asks for when it joins; the answer repeats it with an id. */
export interface ChangeRequest {
  event: string
  schema?: string
  table?: string
  filter?: string
}

export interface ChangeSubscription {
  id: number
  wants(change: Change): boolean
}

/** Tells each channel of the row changes it asked for and may read. */
export class ChangeFeed {
  private readonly database: Database
  private readonly listeners = new Set<Channel>()
  private readonly stopHearing: () => void
  private preparation: Promise<void> | null = null
  private tables = new Map<string, PublishedTable>()
  private lastId = 0
  private hasNews = false
  private isDelivering = false

  constructor(database: Database) {
    this.database = database
    this.stopHearing = database.onCommit(() => {
      if (this.listeners.size === 0) return
      this.hasNews = true
      void this.deliverNews()
    })
  }

  async listen(channel: Channel, requests: ChangeRequest[]): Promise<void> {
    if (requests.length === 0) return
    this.preparation ??= prepareCapture(this.database).then((tables) => {
      this.tables = tables
    })
    await this.preparation
    channel.changes = requests.map((request) => this.subscribe(request))
    this.listeners.add(channel)
    await this.switchCapture()
  }

  forget(channel: Channel): void {
    if (this.listeners.delete(channel) && this.listeners.size === 0) this.switchCapture().catch(reportFailure)
  }

  close(): void {
    this.stopHearing()
    this.listeners.clear()
  }

  private switchCapture(): Promise<void> {
    return switchCapture(this.database, () => this.listeners.size > 0)
  }

  private subscribe({ event, schema = 'public', table = '', filter }: ChangeRequest): ChangeSubscription {
    const wanted = nameOf({ schema, table })
    const published = this.tables.get(wanted)
    if (!published) throw new Error(`The publication supabase_realtime has no table "${wanted}"`)
    const matches = filter ? parseFilter(filter, published.columns) : () => true
    return {
      id: ++this.lastId,
      wants: (change) =>
        nameOf(change) === wanted &&
        (event === '*' || event === change.type) &&
        // Only the key is told of a deleted row, which no filter can judge.
        (change.type === 'DELETE' || matches(change.row)),
    }
  }

  private async deliverNews(): Promise<void> {
    if (this.isDelivering) return
    this.isDelivering = true
    try {
      while (this.hasNews) {
        this.hasNews = false
        await this.deliver(await takeChanges(this.database))
      }
    } catch (error) {
      if (this.listeners.size > 0) reportFailure(error)
    } finally {
      this.isDelivering = false
    }
  }

  private async deliver(changes: Change[]): Promise<void> {
    const deliveries = changes.flatMap((change) =>
      [...this.listeners].flatMap((channel) => {
        const ids = channel.changes.filter((subscription) => subscription.wants(change)).map(({ id }) => id)
        return ids.length > 0 ? [{ reader: channel.identity, channel, change, ids }] : []
      }),
    )
    for (const { channel, change, ids } of await keepReadable(this.database, this.tables, deliveries)) {
      channel.send('postgres_changes', { ids, data: this.describe(change) })
    }
  }

  private describe({ schema, table, type, row, committedAt }: Change): Record<string, unknown> {
    const { columns = [], keys = [] } = this.tables.get(nameOf({ schema, table })) ?? {}
    const key = Object.fromEntries(keys.map(({ name }) => [name, row[name]]))
    return {
      schema,
      table,
      type,
      columns,
      commit_timestamp: committedAt,
      errors: null,
      ...(type !== 'DELETE' && { record: row }),
      ...(type !== 'INSERT' && { old_record: key }),
    }
  }
}

function reportFailure(error: unknown): void {
  console.error('Row changes could not be announced:', error)
}
