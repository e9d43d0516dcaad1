import { HOUR_MS, MINUTE_MS } from '../../config/constants'
import { logsStorageKey } from '../../config/storageKeys'
import { watchTable } from '../../services/backend/tableChanges'
import { isBackendConfigured } from '../../services/backendClient'
import { buildGuardConversationId } from '../../services/shiftService'
import { LOGS_CLEARED_EVENT, parseTimeline } from '../../services/timelineCache'
import {
  type ChatRow,
  fetchShiftTimeline,
  type LogEntryRow,
  mapChatRow,
  mapLogEntryRow,
} from '../../services/timelineService'
import type { LogEntry } from '../../types/log'
import { readTime } from '../../utils/clock'
import { addUnknown, mergeTimeline, SHIFT_MARGIN_MS, trimToPatrolStart } from '../../utils/timeline'

type Change = (update: (logs: LogEntry[]) => LogEntry[]) => void

const LATE_SHIFT_MS = 15 * MINUTE_MS
const WIDE_MARGIN_MS = 2 * HOUR_MS
const DEFAULT_REACH_MS = 24 * HOUR_MS

/**
 * Reads the whole shift and resolves to the change that it makes to the list. A shift that has run for a while, but has
 * no entries, may have begun earlier than its recorded start says.
 */
export async function fetchPatrolTimeline(
  userId: string,
  shiftStart: number | undefined,
  isDeviceEmpty: boolean,
): Promise<(logs: LogEntry[]) => LogEntry[]> {
  const read = (marginMs: number) =>
    fetchShiftTimeline(
      userId,
      buildGuardConversationId(userId, shiftStart),
      shiftStart ? shiftStart - marginMs : readTime() - DEFAULT_REACH_MS,
    )
  const isLate = shiftStart !== undefined && readTime() - shiftStart > LATE_SHIFT_MS
  let marginMs = isLate && isDeviceEmpty ? WIDE_MARGIN_MS : SHIFT_MARGIN_MS
  let fetched = await read(marginMs)
  if (fetched.length === 0 && isLate && !isDeviceEmpty) {
    marginMs = WIDE_MARGIN_MS
    fetched = await read(marginMs)
  }
  // Only together do they tell where the patrol began: its start may still wait on this device.
  return (logs) => trimToPatrolStart(mergeTimeline(logs, fetched), shiftStart, marginMs)
}

/** Follows the officer's rows, also those that other devices write. Returns the function that ends it. */
export function followRows(
  userId: string,
  shiftStart: number | undefined,
  change: Change,
  readAgain: () => Promise<void>,
): () => void {
  if (!isBackendConfigured()) return () => {}
  const conversationId = buildGuardConversationId(userId, shiftStart)
  const stopEntries = watchTable<LogEntryRow & Record<string, unknown>>({
    channelName: `guard_logs_entries_${userId}`,
    table: 'log_entries',
    filter: `user_id=eq.${userId}`,
    onChange(event) {
      if (!event) void readAgain()
      else if (event.eventType === 'DELETE') change((logs) => logs.filter(({ id }) => id !== event.old.id))
      else if (event.eventType === 'UPDATE') change((logs) => replaceKnown(logs, mapLogEntryRow(event.new)))
      else if (!shiftStart || Date.parse(event.new.timestamp) >= shiftStart - SHIFT_MARGIN_MS) {
        // Work of an earlier patrol may arrive during this one.
        change((logs) => addUnknown(logs, [mapLogEntryRow(event.new)]))
      }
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

/** Follows the other tabs of this device, and the patrol's own start and end. Returns the function that ends it. */
export function followDevice(userId: string, change: Change): () => void {
  const listeners = new AbortController()
  const { signal } = listeners
  const onStorage = ({ key, newValue }: StorageEvent) => {
    if (key !== logsStorageKey(userId)) return
    const entries = parseTimeline(newValue)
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
