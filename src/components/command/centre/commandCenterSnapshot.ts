import { DAY_MS, MINUTE_MS } from '../../../config/constants'
import { type ActivityItem, ActivityType } from '../../../types/activity'
import { keepOnePerAction, tellsKnownAction } from '../../../utils/activityFeed'

const SNAPSHOT_KEY = 'tq_command_center_state'
const SNAPSHOT_LIFE_MS = 5 * MINUTE_MS
const MAX_FEED_ITEMS = 100

/** What the command centre shows; kept for a while, so that it comes back at once after a reload. */
export interface CommandCenterSnapshot {
  organizationId?: string
  activeGuardsCount: number
  /** Percent; null where no watch has a score. */
  complianceRate: number | null
  /** Percentage points. */
  complianceTrend: number
  incidentCount: number
  /** Hours. */
  avgShiftDuration: number
  todayScans: number
  todayHours: number
  /** Newest first. */
  activityFeed: ActivityItem[]
  /** When this was known to be so (ms). */
  timestamp: number
}

/** What an agency without any records has. */
export const EMPTY_SNAPSHOT: CommandCenterSnapshot = {
  activeGuardsCount: 0,
  complianceRate: null,
  complianceTrend: 0,
  incidentCount: 0,
  avgShiftDuration: 0,
  todayScans: 0,
  todayHours: 0,
  activityFeed: [],
  timestamp: 0,
}

export function readSnapshot(organizationId: string | undefined): CommandCenterSnapshot | null {
  try {
    const snapshot: CommandCenterSnapshot | null = JSON.parse(sessionStorage.getItem(SNAPSHOT_KEY) ?? 'null')
    if (!snapshot) return null
    // The next person on this machine may belong to another agency.
    const isForeign = snapshot.organizationId !== undefined && snapshot.organizationId !== organizationId
    if (!isForeign && Date.now() - snapshot.timestamp <= SNAPSHOT_LIFE_MS) {
      return { ...snapshot, activityFeed: snapshot.activityFeed.slice(0, MAX_FEED_ITEMS) }
    }
    sessionStorage.removeItem(SNAPSHOT_KEY)
  } catch {
    // As good as none.
  }
  return null
}

export function saveSnapshot(snapshot: CommandCenterSnapshot): void {
  try {
    sessionStorage.setItem(SNAPSHOT_KEY, JSON.stringify(snapshot))
  } catch {
    // Only the next opening is slower.
  }
}

/** Carries what has just happened into the figures. An action counts once, however many of its rows arrive. */
export function addLiveItem(snapshot: CommandCenterSnapshot, item: ActivityItem): CommandCenterSnapshot {
  const { activityFeed, incidentCount, todayScans } = snapshot
  if (activityFeed.some(({ id }) => id === item.id)) return snapshot
  // What a phone sends after hours without a network may be of another day.
  const newestFirst = [item, ...activityFeed].sort((one, other) => other.timestamp - one.timestamp)
  const isCounted = !tellsKnownAction(item, activityFeed) && Date.now() - item.timestamp < DAY_MS
  return {
    ...snapshot,
    activityFeed: keepOnePerAction(newestFirst).slice(0, MAX_FEED_ITEMS),
    incidentCount: incidentCount + (isCounted && item.type === ActivityType.INCIDENT ? 1 : 0),
    todayScans: todayScans + (isCounted && item.type === ActivityType.SCAN ? 1 : 0),
  }
}
