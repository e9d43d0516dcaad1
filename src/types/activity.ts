import type { LogEntryType } from './log'

export const ActivityType = {
  SCAN: 'SCAN',
  INCIDENT: 'INCIDENT',
  SHIFT_START: 'SHIFT_START',
  SHIFT_END: 'SHIFT_END',
  ALERT: 'ALERT',
  NOTE: 'NOTE',
  GEOFENCE_EXIT: 'GEOFENCE_EXIT',
  PATROL_START: 'PATROL_START',
} as const
export type ActivityType = (typeof ActivityType)[keyof typeof ActivityType]

/** Something that an officer did, as the live feed shows it. */
export interface ActivityItem {
  /** Its form tells the source: a timeline entry's own id, or a prefix or suffix for the others. */
  id: string
  /** Entries that have just arrived keep the type of their row. */
  type: ActivityType | LogEntryType
  /** Milliseconds. */
  timestamp: number
  userId: string
  userName: string
  userAvatar?: string
  siteName?: string
  siteId?: string
  checkpointName?: string
  content: string
  severity?: string
  metadata?: Record<string, unknown>
}

export interface ActivityFeedOptions {
  /** From 1 to 100, 20 without it. */
  limit?: number
  /** Items of the merged list to skip. */
  offset?: number
  types?: ActivityType[]
  /** Milliseconds or an ISO text; 48 hours ago without it. */
  since?: number | string
}
