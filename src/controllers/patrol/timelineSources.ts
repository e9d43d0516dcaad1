import { logsStorageKey } from '../../config/storageKeys'
import { watchTable } from '../../services/backend/tableChanges'
import { isBackendConfigured } from '../../services/backendClient'
import { offlineService } from '../../services/offlineService'
import { LOGS_CLEARED_EVENT, parseTimeline } from '../../services/timeline/timelineCache'
import { type ChatRow, type LogEntryRow, mapChatRow, mapLogEntryRow } from '../../services/timelineService'
import type { LogEntry } from '../../types/log'
import { toTimelineEntry } from '../../utils/offlineQueue'
import { addUnknown, mergeTimeline } from '../../utils/timeline'

type Change = (update: (logs: LogEntry[]) => LogEntry[]) => void

/** Whose timeline it is; the assistant's chat has an id of its own. */
export interface TimelineOwner {
  userId: string
  shiftId: string
  conversationId: string
}

/** Follows the patrol's rows, also those that other devices write. Returns the function that ends it. */
export function followRows(
  { userId, shiftId, conversationId }: TimelineOwner,
  change: Change,
  readAgain: () => Promise<void>,
): () => void {
  if (!isBackendConfigured()) return () => {}
  const stopEntries = watchTable<LogEntryRow & Record<string, unknown>>({
    channelName: `guard_logs_entries_${userId}`,
    table: 'log_entries',
    filter: `shift_id=eq.${shiftId}`,
    onChange(event) {
      if (!event) void readAgain()
      else if (event.eventType === 'DELETE') change((logs) => logs.filter(({ id }) => id !== event.old.id))
      else if (event.eventType === 'UPDATE') change((logs) => replaceKnown(logs, mapLogEntryRow(event.new)))
      else change((logs) => receive(logs, mapLogEntryRow(event.new)))
    },
  })
  const stopChat = watchTable<ChatRow & Record<string, unknown>>({
    channelName: `guard_chat_history_${conversationId}`,
    table: 'guard_chat_history',
    filter: `conversation_id=eq.${conversationId}`,
    onChange(event) {
      if (event?.eventType === 'INSERT') change((logs) => addUnknown(logs, [mapChatRow(event.new)]))
    },
  })
  return () => {
    stopEntries()
    stopChat()
  }
}

/**
 * Follows what waits on this device to be sent: after a restart the queue may know more than the timeline's copy. Returns
 * the function that ends it.
 */
export function followQueue(
  { shiftId }: TimelineOwner,
  change: Change,
  showQueued: (entryIds: string[]) => void,
): () => void {
  const follow = () => {
    const entries = offlineService.listQueuedEntries(shiftId).map(toTimelineEntry)
    change((logs) => addUnknown(logs, entries))
    showQueued(entries.map(({ id }) => id))
  }
  follow()
  return offlineService.onStatusChange(follow)
}

/** Follows the other tabs of this device, and the patrol's own start and end. Returns the function that ends it. */
export function followDevice({ userId, shiftId }: TimelineOwner, change: Change): () => void {
  const listeners = new AbortController()
  const { signal } = listeners
  const onStorage = ({ key, newValue }: StorageEvent) => {
    if (key !== logsStorageKey(userId)) return
    const entries = parseTimeline(newValue, shiftId)
    if (newValue === null) change(() => [])
    // The copy holds the newest entries only, and these without their pictures.
    else if (entries) change((logs) => addUnknown(logs, entries))
  }
  const onCleared = (event: Event) => {
    if ((event as CustomEvent<{ userId: string }>).detail.userId === userId) change(() => [])
  }
  window.addEventListener('storage', onStorage, { signal })
  window.addEventListener(LOGS_CLEARED_EVENT, onCleared, { signal })
  return () => listeners.abort()
}

function replaceKnown(logs: LogEntry[], entry: LogEntry): LogEntry[] {
  return logs.some(({ id }) => id === entry.id) ? mergeTimeline(logs, [entry]) : logs
}

/** Of an entry from this device, it is news that the backend has it. */
function receive(logs: LogEntry[], { receivedAt, ...entry }: LogEntry): LogEntry[] {
  return logs.some(({ id }) => id === entry.id)
    ? logs.map((known) => (known.id === entry.id ? { ...known, receivedAt } : known))
    : addUnknown(logs, [{ ...entry, receivedAt }])
}
