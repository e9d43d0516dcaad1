/** What the live board reads besides the officers on duty. */
import { createLogger } from '../config/logger'
import { LogEntryType } from '../types/log'
import type { ShiftEventRow } from '../types/shift'
import { logFailure, readAnswer } from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'

const logger = createLogger('SimpleLiveOps')

const RECENT_EVENTS = 10
const MAX_CHAT_MESSAGES = 500

export const CHAT_ENTRY_TYPES: LogEntryType[] = [LogEntryType.CHAT, LogEntryType.IMAGE]

/** A line of an officer's conversation as it is stored. */
export interface OfficerChatRow {
  id: string
  type: LogEntryType
  content: string | null
  timestamp: string
  metadata: Record<string, unknown> | null
}

/** Newest first. */
export async function fetchRecentShiftEvents(organizationId: string): Promise<ShiftEventRow[]> {
  const events = requireBackendClient()
    .from('shift_events')
    .select('id, event_type, content, timestamp, metadata')
    .eq('organization_id', organizationId)
    .order('timestamp', { ascending: false })
    .limit(RECENT_EVENTS)
  return logFailure(logger, 'Failed to fetch recent activity:', readAnswer<ShiftEventRow[]>(events))
}

/** Oldest first; of a very long conversation the newest part. */
export async function fetchOfficerChat(officerId: string, siteId?: string, since?: number): Promise<OfficerChatRow[]> {
  let entries = requireBackendClient()
    .from('log_entries')
    .select('id, type, content, timestamp, metadata')
    .eq('user_id', officerId)
    .in('type', CHAT_ENTRY_TYPES)
  if (siteId) entries = entries.eq('site_id', siteId)
  if (since) entries = entries.gte('timestamp', new Date(since).toISOString())
  const newest = entries.order('timestamp', { ascending: false }).limit(MAX_CHAT_MESSAGES)
  const rows = await logFailure(logger, 'Failed to load chat messages:', readAnswer<OfficerChatRow[]>(newest))
  return rows.reverse()
}
