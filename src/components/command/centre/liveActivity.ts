import { type ActivityItem, ActivityType } from '../../../types/activity'
import { LogEntryType, PatrolLogAction } from '../../../types/log'
import type { RowChange } from '../../../types/rowChange'
import type { ListedSite } from '../../../types/site'
import type { User } from '../../../types/user'
import {
  FEED_ENTRY_TYPES,
  normalizeActivityType,
  readCheckpointName,
  readEventTime,
  UNKNOWN_OFFICER_ID,
} from '../../../utils/activityFeed'
import { followRow } from '../../../utils/followRow'
import { SHIFT_EVENT_PREFIX } from '../../../utils/incidents'
import { addLiveItem, type CommandCenterSnapshot } from './commandCenterSnapshot'

/** A timeline entry or a shift event as the live connection sends it: without the records it refers to. */
export interface LiveRow {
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
  sites: ListedSite[]
}

/** The figures after a change of one of the two. Texts that officers correct or delete change in the feed, too. */
export function followActivity(
  snapshot: CommandCenterSnapshot,
  change: RowChange<LiveRow>,
  known: KnownRecords,
): CommandCenterSnapshot {
  if (change.eventType === 'INSERT') {
    const { type } = change.new
    const isTold = !type || Object.values(FEED_ENTRY_TYPES).flat().includes(type)
    return isTold ? addLiveItem(snapshot, toLiveItem(change.table, change.new, known)) : snapshot
  }
  const activityFeed = followRow(
    snapshot.activityFeed,
    change,
    (row, item) => {
      const { content, checkpointName, severity, metadata } = toLiveItem(change.table, row, known)
      return item && { ...item, content, checkpointName, severity, metadata }
    },
    ({ id }) => (change.table === 'shift_events' ? SHIFT_EVENT_PREFIX + id : id),
  )
  return activityFeed === snapshot.activityFeed ? snapshot : { ...snapshot, activityFeed }
}

export function toLiveItem(table: string, row: LiveRow, { users, sites }: KnownRecords): ActivityItem {
  const isEvent = table === 'shift_events'
  const type = isEvent ? normalizeActivityType(row.event_type) : readEntryType(row)
  const officer = users.find(({ id }) => id === row.user_id)
  const severity = row.metadata?.severity
  return {
    id: isEvent ? SHIFT_EVENT_PREFIX + row.id : row.id,
    type,
    timestamp: readEventTime(row),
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

function readEntryType({ type = LogEntryType.ALERT, content, metadata }: LiveRow): ActivityItem['type'] {
  // The event that says the same comes without its officer.
  if (metadata?.action === PatrolLogAction.PATROL_START) return ActivityType.SHIFT_START
  if (metadata?.action === PatrolLogAction.PATROL_END) return ActivityType.SHIFT_END
  return type === LogEntryType.SYSTEM && /note/i.test(content ?? '') ? ActivityType.NOTE : type
}
