import type { RealtimePostgresChangesPayload } from '@supabase/supabase-js'
import { createLogger } from '../../config/logger'
import { backendClient } from '../backendClient'

const logger = createLogger('TableChanges')

interface TableWatch<Row extends Record<string, unknown>> {
  channelName: string
  table: string
  /** Which rows, such as "organization_id=eq.<id>". */
  filter: string
  /** Comes without a change after a break in the connection: nobody tells what was changed meanwhile. */
  onChange: (change?: RealtimePostgresChangesPayload<Row>) => void
  /** "SUBSCRIBED", "CHANNEL_ERROR", "TIMED_OUT" or "CLOSED". */
  onStatus?: (status: string) => void
}

const closingChannels = new Map<string, Promise<void>>()

/** Hears of every inserted, changed and deleted row until the returned operation is called. */
export function watchTable<Row extends Record<string, unknown>>(watch: TableWatch<Row>): () => void {
  const { channelName, table, filter, onChange, onStatus } = watch
  let isStopped = false
  let isInterrupted = false

  async function open() {
    // The client would hand out the old channel of the same name for as long as it is being closed.
    await closingChannels.get(channelName)
    if (isStopped || !backendClient) return null
    return backendClient
      .channel(channelName)
      .on<Row>('postgres_changes', { event: '*', schema: 'public', table, filter }, (change) => {
        if (!isStopped) onChange(change)
      })
      .subscribe((status) => {
        if (isStopped) return
        onStatus?.(status)
        if (isInterrupted && status === 'SUBSCRIBED') onChange()
        isInterrupted = status !== 'SUBSCRIBED'
      })
  }

  async function close() {
    try {
      const channel = await opening
      if (!channel) return
      const answer = await backendClient?.removeChannel(channel)
      if (answer !== 'ok') logger.warn(`Error unsubscribing from ${table} channel:`, answer)
    } catch (error) {
      logger.warn(`Error removing ${table} channel:`, error)
    }
  }

  const opening = open()
  return () => {
    isStopped = true
    closingChannels.set(channelName, close())
  }
}
