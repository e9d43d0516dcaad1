import { createLogger } from '../config/logger'
import { LogAudience, type LogEntry, LogEntryType, PatrolLogAction } from '../types/log'
import { isChatEcho } from '../utils/chatEcho'
import { readTime } from '../utils/clock'
import { compareEntries } from '../utils/timeline'
import { readAllPages, readAnswer } from './backend/backendAnswers'
import { backendClient, requireBackendClient } from './backendClient'
import { buildGuardConversationId } from './shiftService'

const logger = createLogger('LogService')

const MAX_TIMELINE_ENTRIES = 250
const ROWS_PER_READ = 500
const WINDOW_MARGIN_MS = 300_000
const WIDE_WINDOW_MARGIN_MS = 1_800_000

/** These keep their place in a timeline that has more entries than room. */
const PRIORITY_TIMELINE_TYPES: LogEntryType[] = [
  LogEntryType.INCIDENT,
  LogEntryType.SCAN,
  LogEntryType.ALERT,
  LogEntryType.IMAGE,
  LogEntryType.OBSERVATION,
  LogEntryType.PATROL_SUMMARY,
]
const PATROL_ACTIONS: unknown[] = Object.values(PatrolLogAction)

/** Both ends in milliseconds and included. */
interface TimeWindow {
  from?: number
  to?: number
}

const ENTRY_COLUMNS =
  'id, user_id, site_id, type, content, timestamp, location_lat, location_lng, location_timestamp, metadata, audience'
const CHAT_COLUMNS = 'id, conversation_id, seq, role, content, created_at'

export interface LogEntryRow {
  id: string
  type: LogEntryType
  content: string
  timestamp: string
  location_lat: number | null
  location_lng: number | null
  location_timestamp: string | null
  metadata: Record<string, unknown> | null
  audience: LogAudience
}

export interface ChatRow {
  id: string
  conversation_id: string
  seq: number
  role: string
  content: string
  created_at: string
}

/** An officer's timeline with the lines of the assistant's chat, oldest first, at most `limit` (250) entries. */
export async function fetchGuardLogs(
  userId: string,
  limit = 20,
  shiftStart?: number,
  hasWideWindow = false,
  conversationId?: string,
  shiftEnd?: number,
): Promise<LogEntry[]> {
  const maxEntries = Math.min(Math.max(Math.floor(limit) || 1, 1), MAX_TIMELINE_ENTRIES)
  const marginMs = hasWideWindow ? WIDE_WINDOW_MARGIN_MS : WINDOW_MARGIN_MS
  const window: TimeWindow = {
    from: shiftStart ? shiftStart - marginMs : undefined,
    to: shiftEnd ? shiftEnd + marginMs : undefined,
  }
  if (!backendClient) return readMockTimeline(userId, window).slice(-maxEntries)

  const conversation = conversationId ?? (shiftStart ? buildGuardConversationId(userId, shiftStart) : undefined)
  const [entries, chatLines] = await Promise.all([
    readEntries(userId, window, maxEntries),
    readChatLines(userId, conversation, window, maxEntries),
  ])
  const timeline = [...entries, ...chatLines.filter((line) => !isChatEcho(line, entries))]

  const others = timeline.filter((entry) => !isPriorityEntry(entry)).sort((a, b) => compareEntries(b, a))
  const priority = timeline.filter(isPriorityEntry)
  return [...priority, ...others.slice(0, Math.max(0, maxEntries - priority.length))].sort(compareEntries)
}

/** All entries and chat lines of a shift, oldest first, however many. Throws when a part cannot be read. */
export function fetchShiftTimeline(shiftId: string, conversationId: string): Promise<LogEntry[]> {
  return readWholeTimeline((entries) => entries.eq('shift_id', shiftId), conversationId)
}

/** The same by the time of a finished shift. */
export async function fetchWholeShift(userId: string, shiftStart: number, shiftEnd: number): Promise<LogEntry[]> {
  const window = { from: shiftStart - WINDOW_MARGIN_MS, to: shiftEnd + WINDOW_MARGIN_MS }
  if (!backendClient) return readMockTimeline(userId, window)
  const choose = (entries: EntryQuery) => within(entries.eq('user_id', userId), 'timestamp', window)
  return readWholeTimeline(choose, buildGuardConversationId(userId, shiftStart))
}

type EntryQuery = ReturnType<typeof selectEntries>

const selectEntries = () => requireBackendClient().from('log_entries').select(ENTRY_COLUMNS)

async function readWholeTimeline(
  choose: (entries: EntryQuery) => EntryQuery,
  conversationId: string,
): Promise<LogEntry[]> {
  const [entryRows, chatRows] = await Promise.all([
    readAllPages<LogEntryRow>(ROWS_PER_READ, (first, last) =>
      choose(selectEntries()).order('timestamp').order('id').range(first, last),
    ),
    readAllPages<ChatRow>(ROWS_PER_READ, (first, last) =>
      requireBackendClient()
        .from('guard_chat_history')
        .select(CHAT_COLUMNS)
        .eq('conversation_id', conversationId)
        .order('seq')
        .range(first, last),
    ),
  ])
  const entries = entryRows.map(mapLogEntryRow)
  const chatLines = chatRows.map(mapChatRow).filter((line) => !isChatEcho(line, entries))
  return [...entries, ...chatLines].sort(compareEntries)
}

function isPriorityEntry({ type, metadata }: LogEntry): boolean {
  if (type !== LogEntryType.SYSTEM) return PRIORITY_TIMELINE_TYPES.includes(type)
  return PATROL_ACTIONS.includes(metadata?.action)
}

async function readEntries(userId: string, window: TimeWindow, maxRows: number): Promise<LogEntry[]> {
  try {
    const query = selectEntries().eq('user_id', userId)
    const rows = await readAnswer<LogEntryRow[]>(
      within(query, 'timestamp', window).order('timestamp', { ascending: false }).limit(maxRows),
    )
    return rows.map(mapLogEntryRow)
  } catch (error) {
    logger.error('Error fetching log_entries:', error)
    return []
  }
}

async function readChatLines(
  userId: string,
  conversationId: string | undefined,
  window: TimeWindow,
  maxRows: number,
): Promise<LogEntry[]> {
  try {
    const query = requireBackendClient().from('guard_chat_history').select(CHAT_COLUMNS)
    const ofOfficer = conversationId ? query.eq('conversation_id', conversationId) : query.eq('user_id', userId)
    const rows = await readAnswer<ChatRow[]>(
      within(ofOfficer, 'created_at', window).order('created_at', { ascending: false }).limit(maxRows),
    )
    return rows.map(mapChatRow)
  } catch (error) {
    logger.error('Error fetching guard_chat_history:', error)
    return []
  }
}

interface TimeFilters<Query> {
  gte(column: string, value: string): Query
  lte(column: string, value: string): Query
}

function within<Query extends TimeFilters<Query>>(query: Query, column: string, { from, to }: TimeWindow): Query {
  const begun = from === undefined ? query : query.gte(column, new Date(from).toISOString())
  return to === undefined ? begun : begun.lte(column, new Date(to).toISOString())
}

export function mapChatRow(row: ChatRow): LogEntry {
  return {
    id: row.id,
    timestamp: Date.parse(row.created_at),
    type: LogEntryType.CHAT,
    content: row.content,
    metadata: { role: row.role, conversationId: row.conversation_id, seq: row.seq },
    audience: LogAudience.OFFICER,
  }
}

export function mapLogEntryRow(row: LogEntryRow): LogEntry {
  const hasLocation = row.location_lat !== null && row.location_lng !== null
  return {
    id: row.id,
    timestamp: Date.parse(row.timestamp),
    type: row.type,
    content: row.content,
    ...(hasLocation && {
      location: {
        lat: row.location_lat as number,
        lng: row.location_lng as number,
        timestamp: row.location_timestamp ? Date.parse(row.location_timestamp) : readTime(),
      },
    }),
    ...(row.metadata && { metadata: row.metadata }),
    audience: row.audience,
  }
}

function readMockTimeline(userId: string, { from = 0, to = Number.POSITIVE_INFINITY }: TimeWindow): LogEntry[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(`tq_mock_guard_logs_${userId}`) ?? '[]')
    const entries: LogEntry[] = Array.isArray(stored) ? stored : []
    return entries
      .filter(({ timestamp }) => timestamp >= from && timestamp <= to)
      .sort((a, b) => a.timestamp - b.timestamp)
  } catch (error) {
    logger.error('Failed to parse mock guard logs from storage', error)
    return []
  }
}
