import { LogAudience, type LogEntry, LogEntryType } from '../types/log'
import { isChatEcho } from '../utils/chatEcho'
import { readTime } from '../utils/clock'
import { compareEntries } from '../utils/timeline'
import { readAllPages } from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'

const ROWS_PER_READ = 500

const ENTRY_COLUMNS =
  'id, user_id, site_id, type, content, timestamp, location_lat, location_lng, location_timestamp, metadata, audience, created_at, later_notes'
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
  created_at: string
  /** Not in live messages. */
  later_notes?: string | null
}

export interface ChatRow {
  id: string
  conversation_id: string
  seq: number
  role: string
  content: string
  created_at: string
}

/** All entries and chat lines of a shift, oldest first, however many. Throws when a part cannot be read. */
export async function fetchShiftTimeline(shiftId: string, conversationId: string): Promise<LogEntry[]> {
  const client = requireBackendClient()
  const [entryRows, chatRows] = await Promise.all([
    readAllPages<LogEntryRow>(ROWS_PER_READ, (first, last) =>
      client
        .from('log_entries')
        .select(ENTRY_COLUMNS)
        .eq('shift_id', shiftId)
        .order('timestamp')
        .order('id')
        .range(first, last),
    ),
    readAllPages<ChatRow>(ROWS_PER_READ, (first, last) =>
      client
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
    receivedAt: Date.parse(row.created_at),
    ...(row.later_notes && { laterNotes: row.later_notes }),
  }
}
