/** What becomes an item of the live feed, and which rows tell the same action. */
import { MINUTE_MS } from '../config/constants'
import { type ActivityItem, ActivityType } from '../types/activity'
import { LogEntryType, PatrolLogAction } from '../types/log'
import { SHIFT_EVENT_PREFIX } from './incidents'

const ECHO_WINDOW_MS = 5000
const SHIFT_EDGE_WINDOW_MS = MINUTE_MS

export const UNKNOWN_OFFICER_ID = 'unknown'

/** The timeline entries behind each kind of item; the feed tells nothing of the others, such as the assistant's answers. */
export const FEED_ENTRY_TYPES: Partial<Record<ActivityType, LogEntryType[]>> = {
  SCAN: [LogEntryType.SCAN],
  INCIDENT: [LogEntryType.INCIDENT],
  ALERT: [LogEntryType.ALERT],
  NOTE: [LogEntryType.SYSTEM, LogEntryType.OBSERVATION, LogEntryType.IMAGE],
}

const EVENT_TYPES: Record<string, ActivityType> = {
  ...ActivityType,
  GEOFENCE: ActivityType.GEOFENCE_EXIT,
  CHAT: ActivityType.NOTE,
  SYSTEM: ActivityType.NOTE,
  CHECK_IN: ActivityType.NOTE,
  SHIFT_EXTENDED: ActivityType.NOTE,
  PATROL_END: ActivityType.NOTE,
  IMAGE: ActivityType.NOTE,
  OBSERVATION: ActivityType.NOTE,
}

export function normalizeActivityType(eventType: string | null | undefined): ActivityType {
  return EVENT_TYPES[eventType?.toUpperCase() ?? ''] ?? ActivityType.ALERT
}

/** A shift event is made when its entry arrives, which may be days after the phone recorded it. */
export function readEventTime(row: { timestamp: string; metadata: Record<string, unknown> | null }): number {
  return Number(row.metadata?.recordedAt) || Date.parse(row.timestamp)
}

/** The checkpoint that a scan names; scans whose position was in doubt name none. */
export function readCheckpointName(type: string, content: string | null): string | undefined {
  const [, name] =
    (type === ActivityType.SCAN && /Verified Checkpoint: (.*?)(?:\(GPS [^()]*\))?$/.exec(content ?? '')) || []
  return name?.trim() || undefined
}

export function normalizeFeedContent(content: string): string {
  return content.replaceAll(/\s+/g, ' ').trim().toLowerCase()
}

/** The officer's own note that a patrol is over. */
export function isPatrolEndedItem({ type, content }: ActivityItem): boolean {
  const isPossible = type === ActivityType.SHIFT_END || type === ActivityType.NOTE
  return isPossible && /^(patrol ended|ended patrol)($| at )/.test(normalizeFeedContent(content))
}

/** The report of a finished shift in one line. */
export function isShiftSummaryItem({ type, content }: ActivityItem): boolean {
  const text = normalizeFeedContent(content)
  return type === ActivityType.SHIFT_END && text.includes('ended shift') && /compliance|\|/.test(text)
}

/** Of several rows about one action only that stays which tells most. */
export function keepOnePerAction(items: ActivityItem[]): ActivityItem[] {
  return items.filter((item) => !mayBeEcho(item) || !items.some((other) => isToldBetterBy(item, other)))
}

/** Whether one of these tells the same action, better or worse. */
export function tellsKnownAction(item: ActivityItem, known: ActivityItem[]): boolean {
  return known.some((other) => other.id === item.id || isToldBetterBy(item, other) || isToldBetterBy(other, item))
}

/** A thousand officers on patrol are no echoes: only few items need to be compared with all others. */
function mayBeEcho(item: ActivityItem): boolean {
  return isShiftEvent(item) || (findShiftEdge(item)?.rank ?? 0) > 0
}

function isToldBetterBy(item: ActivityItem, other: ActivityItem): boolean {
  const gapMs = Math.abs(item.timestamp - other.timestamp)
  if (isShiftEvent(item) && !isShiftEvent(other)) {
    if (item.metadata?.originalLogId === other.id) return true
    if (gapMs < ECHO_WINDOW_MS && item.type === other.type && item.content === other.content) return true
  }
  if (gapMs > SHIFT_EDGE_WINDOW_MS) return false
  const edge = findShiftEdge(item)
  const otherEdge = edge && findShiftEdge(other)
  return !!otherEdge && otherEdge.name === edge.name && otherEdge.rank < edge.rank && haveSameOfficer(item, other)
}

function haveSameOfficer(item: ActivityItem, other: ActivityItem): boolean {
  // An event that has just arrived does not say whose it is.
  if (item.userId === UNKNOWN_OFFICER_ID || other.userId === UNKNOWN_OFFICER_ID) return true
  return item.userId === other.userId && item.siteId === other.siteId
}

/** Begin and end of a shift leave up to three rows, and no key tells that they belong together. */
function findShiftEdge(item: ActivityItem): { name: 'start' | 'end'; rank: number } | null {
  const { type, metadata } = item
  if (!isShiftEvent(item)) {
    if (metadata?.action === PatrolLogAction.PATROL_START) return { name: 'start', rank: 2 }
    if (metadata?.action === PatrolLogAction.PATROL_END || isPatrolEndedItem(item)) return { name: 'end', rank: 2 }
  }
  const eventRank = item.userId === UNKNOWN_OFFICER_ID ? 3 : 1
  if (type === ActivityType.SHIFT_START) return { name: 'start', rank: isShiftEvent(item) ? eventRank : 0 }
  if (type === ActivityType.SHIFT_END) return { name: 'end', rank: isShiftSummaryItem(item) ? 0 : eventRank }
  return null
}

function isShiftEvent({ id }: ActivityItem): boolean {
  return id.startsWith(SHIFT_EVENT_PREFIX)
}
