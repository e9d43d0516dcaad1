import { type ActivityItem, ActivityType } from '../../../types/activity'
import { LogEntryType } from '../../../types/log'
import type { Site } from '../../../types/site'
import type { User } from '../../../types/user'
import { normalizeActivityType, readCheckpointName, UNKNOWN_OFFICER_ID } from '../../../utils/activityFeed'
import { SHIFT_EVENT_PREFIX } from '../../../utils/incidents'

/** A timeline entry or a shift event as the live connection sends it: without the records it refers to. */
export interface LiveRow extends Record<string, unknown> {
  id: string
  type?: LogEntryType
  event_type?: string
  content: string | null
  timestamp: string
  user_id?: string
  site_id?: string | null
  metadata: Record<string, unknown> | null
}

interface KnownRecords {
  users: User[]
  sites: Site[]
}

export function toLiveItem(table: string, row: LiveRow, { users, sites }: KnownRecords): ActivityItem {
  const isEvent = table === 'shift_events'
  const type = isEvent ? normalizeActivityType(row.event_type) : readEntryType(row)
  const officer = users.find(({ id }) => id === row.user_id)
  const severity = row.metadata?.severity
  return {
    id: isEvent ? SHIFT_EVENT_PREFIX + row.id : row.id,
    type,
    timestamp: Date.parse(row.timestamp),
    userId: row.user_id ?? UNKNOWN_OFFICER_ID,
    userName: officer?.name || 'Officer',
    siteId: row.site_id ?? undefined,
    siteName: sites.find(({ id }) => id === row.site_id)?.name,
    checkpointName: readCheckpointName(type, row.content),
    content: row.content || row.event_type || 'Shift event',
    severity: typeof severity === 'string' ? severity : undefined,
    metadata: row.metadata ?? undefined,
  }
}

function readEntryType({ type = LogEntryType.ALERT, content }: LiveRow): ActivityItem['type'] {
  return type === LogEntryType.SYSTEM && /note/i.test(content ?? '') ? ActivityType.NOTE : type
}
