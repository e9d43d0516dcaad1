import { createLogger } from '../../config/logger'
import type { RowChange } from '../../types/rowChange'
import { backendClient } from '../backendClient'

const logger = createLogger('TableChanges')

export interface TableWatch<Row extends object> {
  channelName: string
  /** Several tables share the channel; `change.table` tells them apart. */
  table: string | string[]
  /** Default "*": inserts, updates and deletions. */
  event?: '*' | 'INSERT' | 'UPDATE'
  /** Which rows, such as "organization_id=eq.<id>"; absent for all that the person may read. */
  filter?: string
  /** Comes without a change after a break in the connection or a late join: nobody tells what was changed meanwhile. */
  onChange: (change?: RowChange<Row>) => void
  /** "SUBSCRIBED", "CHANNEL_ERROR", "TIMED_OUT" or "CLOSED". */
  onStatus?: (status: string) => void
}

/** A list is read while its channel is joined; only a join that takes longer misses changes after that. */
const QUICK_JOIN_MS = 250
/** What little it misses is looked for once the screen stands: a phone that has just begun has enough to do. */
const LOOK_AFTER_MS = 10_000

const closingChannels = new Map<string, Promise<void>>()

/** Hears of the changes of all rows that the person may read until the returned operation is called. */
export function watchTable<Row extends object>(watch: TableWatch<Row>): () => void {
  const { channelName, event = '*', filter, onChange, onStatus } = watch
  const tables = [watch.table].flat()
  let isStopped = false
  const calledAt = performance.now()
  let mayHaveMissed = false
  let lookAfter: ReturnType<typeof setTimeout> | undefined

  async function open() {
    // The client would hand out the old channel of the same name for as long as it is being closed.
    await closingChannels.get(channelName)
    if (isStopped || !backendClient) return null
    // Not part of the sign-in page: it comes with the first screen after that.
    const { liveClient } = await import('./liveClient')
    await liveClient?.setAuth()
    if (isStopped || !liveClient) return null
    const channel = liveClient.channel(channelName)
    for (const table of tables) {
      // The client library types each event apart, though all are heard alike.
      channel.on<Row>('postgres_changes', { event: event as '*', schema: 'public', table, filter }, (change) => {
        if (!isStopped) onChange(change)
      })
    }
    // A joined channel hears of changes only some seconds later, and has to begin anew where the backend lost its own
    // connection. Each time it says so.
    channel.on('system', {}, ({ extension, status }) => {
      if (isStopped || extension !== 'postgres_changes' || status !== 'ok') return
      if (mayHaveMissed) onChange()
      else if (performance.now() - calledAt > QUICK_JOIN_MS) lookAfter = setTimeout(() => onChange(), LOOK_AFTER_MS)
      mayHaveMissed = true
    })
    channel.subscribe((status) => {
      if (isStopped) return
      onStatus?.(status)
      if (status !== 'SUBSCRIBED') mayHaveMissed = true
    })
    return () => liveClient.removeChannel(channel)
  }

  async function close() {
    try {
      const leave = await opening
      const answer = await leave?.()
      if (leave && answer !== 'ok') logger.warn(`Error unsubscribing from ${tables} channel:`, answer)
    } catch (error) {
      logger.warn(`Error removing ${tables} channel:`, error)
    }
  }

  const opening = open().catch((error) => {
    logger.warn(`The ${tables} channel could not be opened:`, error)
    if (!isStopped) onStatus?.('CHANNEL_ERROR')
    return null
  })
  return () => {
    isStopped = true
    clearTimeout(lookAfter)
    closingChannels.set(channelName, close())
  }
}
