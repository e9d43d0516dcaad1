/** What the live board reads besides the officers on duty. */
import { createLogger } from '../config/logger'
import { LogEntryType } from '../types/log'
import type { ShiftEventRow } from '../types/shift'
import { readEventTime } from '../utils/activityFeed'
import { logFailure, readAnswer } from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'

const logger = createLogger('SimpleLiveOps')

const RECENT_EVENTS = 10
/** What waited on a phone has an entry, but perhaps no event. */
const TOLD_BY_ENTRY: string[] = [LogEntryType.INCIDENT, LogEntryType.SCAN]
const MAX_CHAT_MESSAGES = 500

/** What the officer types to the assistant is an observation. */
const CHAT_ENTRY_TYPES: LogEntryType[] = [LogEntryType.CHAT, LogEntryType.OBSERVATION, LogEntryType.IMAGE]

/** A line of an officer's conversation as it is stored. */
export interface OfficerChatRow {
  id: string
  type: LogEntryType
  content: string | null
  timestamp: string
  metadata: Record<string, unknown> | null
}

/** Check-ins have the officer's notes, too. */
export function isChatEntry({ type, metadata }: OfficerChatRow): boolean {
  return CHAT_ENTRY_TYPES.includes(type) || metadata?.isManualCheckIn === true
}

export type EventRow = Pick<ShiftEventRow, 'id' | 'event_type' | 'content' | 'timestamp' | 'metadata'>
export interface EntryRow {
  id: string
  user_id: string
  type: LogEntryType
  content: string
  timestamp: string
  created_at: string
}

/** News from the field. */
export interface LiveActivity {
  id: string
  type: string
  content: string | null
  /** Of incidents and scans: several of one night read alike. */
  officerId?: string
  /** Milliseconds, like the next. */
  happenedAt: number
  /** Hours later from a phone without a network. */
  arrivedAt: number
}

/** What came in last, newest first. */
export async function fetchLiveActivity(organizationId: string): Promise<LiveActivity[]> {
  const client = requireBackendClient()
  const events = client
    .from('shift_events')
    .select('id, event_type, content, timestamp, metadata')
    .eq('organization_id', organizationId)
    .not('event_type', 'in', `(${TOLD_BY_ENTRY})`)
    .order('timestamp', { ascending: false })
    .limit(RECENT_EVENTS)
  const entries = TOLD_BY_ENTRY.map((type) =>
    readAnswer<EntryRow[]>(
      client
        .from('log_entries')
        .select('id, user_id, type, content, timestamp, created_at')
        .eq('organization_id', organizationId)
        .eq('type', type)
        .order('created_at', { ascending: false })
        .limit(RECENT_EVENTS),
    ),
  )
  const reading = Promise.all([readAnswer<EventRow[]>(events), ...entries])
  const rows = (await logFailure(logger, 'Failed to fetch recent activity:', reading)).flat()
  return sortActivity(rows.flatMap((row) => toLiveActivity(row) ?? []))
}

/** Null for what is told by another row. */
export function toLiveActivity(row: EventRow | EntryRow): LiveActivity | null {
  const { id, content } = row
  const time = Date.parse(row.timestamp)
  if ('event_type' in row) {
    return TOLD_BY_ENTRY.includes(row.event_type)
      ? null
      : { id, type: row.event_type, content, happenedAt: readEventTime(row), arrivedAt: time }
  }
  return TOLD_BY_ENTRY.includes(row.type)
    ? {
        id,
        type: row.type,
        content,
        officerId: row.user_id,
        happenedAt: time,
        arrivedAt: Date.parse(row.created_at),
      }
    : null
}

export function sortActivity(activity: LiveActivity[]): LiveActivity[] {
  return activity.toSorted((one, other) => other.arrivedAt - one.arrivedAt).slice(0, 2 * RECENT_EVENTS)
}

/** Oldest first; of a very long conversation the newest part. */
export async function fetchOfficerChat(officerId: string, siteId?: string, since?: number): Promise<OfficerChatRow[]> {
  let entries = requireBackendClient()
    .from('log_entries')
    .select('id, type, content, timestamp, metadata')
    .eq('user_id', officerId)
    .or(`type.in.(${CHAT_ENTRY_TYPES}),metadata->>isManualCheckIn.eq.true`)
  if (siteId) entries = entries.eq('site_id', siteId)
  if (since) entries = entries.gte('timestamp', new Date(since).toISOString())
  const newest = entries.order('timestamp', { ascending: false }).limit(MAX_CHAT_MESSAGES)
  const rows = await logFailure(logger, 'Failed to load chat messages:', readAnswer<OfficerChatRow[]>(newest))
  return rows.reverse()
}
