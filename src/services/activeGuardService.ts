/*
 * Reads the officers on duty in an organisation and turns their stored rows into ActiveGuard
 * objects. The list goes through the cache, and the version with statistics builds on that list by
 * adding scan counts read from log_entries. The plain count bypasses the cache and asks the
 * backend each time. The status helpers need only a GuardStatusRow, without the joined profile, so
 * they also fit rows that arrive over the live connection.
 */
import { createLogger } from '../config/logger'
import type { ActiveGuard, GuardStatus } from '../types/guard'
import { ACTIVE_STATUSES } from '../types/guard'
import { LogEntryType } from '../types/log'
import { splitIntoBatches } from '../utils/batches'
import { readTime } from '../utils/clock'
import { groupBy } from '../utils/groupBy'
import { toMilliseconds } from '../utils/storedTime'
import { logFailure, MAX_IDS_PER_REQUEST, readAnswer, readCount } from './backend/backendAnswers'
import { backendClient, requireBackendClient } from './backendClient'
import { CACHE_CONFIG, CACHE_KEYS, cacheService } from './cacheService'

const logger = createLogger('GuardService')

/** A row of the live status as it is stored, and as the live connection sends it. */
export interface GuardStatusRow {
  user_id: string
  status: GuardStatus
  current_location_lat: number | null
  current_location_lng: number | null
  current_location_timestamp: string | null
  battery_level: number | null
  shift_start_time: string | null
  updated_at: string
  site_id: string | null
  site_name: string | null
  organization_id: string | null
}
/**
 * The joined guard_cards can be one object, a list or null. mapActiveGuard brings the three to one
 * shape.
 */
interface ActiveGuardRow extends GuardStatusRow {
  profiles: {
    name: string | null
    avatar_url: string | null
    guard_cards: { expiration: string | null } | { expiration: string | null }[] | null
  } | null
}

/** The officers on duty in an organisation. Throws when they cannot be read: nobody on duty is an alarm of its own. */
export async function fetchActiveGuards(organizationId: string): Promise<ActiveGuard[]> {
  const client = backendClient
  if (!client) return []
  if (!organizationId) {
    logger.warn('fetchActiveGuards called without organizationId — returning empty')
    return []
  }
  // Handed to the cache as a function, so the query is built only when the cache calls for it.
  const fetchRows = async () => {
    const guards = client
      .from('guards')
      .select('*, profiles:user_id(name, avatar_url, guard_cards(expiration))')
      .in('status', ACTIVE_STATUSES)
      .eq('organization_id', organizationId)
    const rows = await logFailure(logger, 'Error fetching active guards:', readAnswer<ActiveGuardRow[]>(guards))
    return rows.map(mapActiveGuard)
  }
  return cacheService.getOrFetch(CACHE_KEYS.activeGuards(organizationId), fetchRows, CACHE_CONFIG.GUARD_STATUS_TTL)
}

/**
 * With head set, the answer carries the count but no rows. The two filters are the same as in
 * fetchActiveGuards and have to change together with them, or the number and the list would
 * disagree.
 */
export function countActiveGuards(organizationId: string): Promise<number> {
  const guards = requireBackendClient().from('guards').select('user_id', { count: 'exact', head: true })
  const onDuty = readCount(guards.in('status', ACTIVE_STATUSES).eq('organization_id', organizationId))
  return logFailure(logger, 'Error counting active guards:', onDuty)
}

/**
 * Uses the same key as fetchActiveGuards, and leaves other organisations' lists alone.
 */
export function invalidateActiveGuardsCache(organizationId: string): void {
  cacheService.invalidate(CACHE_KEYS.activeGuards(organizationId))
}

/** The officers on duty with their checkpoint scans since midnight, local time. */
export async function fetchGuardsWithStats(organizationId: string): Promise<ActiveGuard[]> {
  const guards = await fetchActiveGuards(organizationId)
  if (guards.length === 0) return []
  try {
    // Only the scan counts are inside the try. A failure to read the officers reaches the caller,
    // while a failure here still returns them, with scansToday at 0 and no lastActivityTime. A 0
    // can therefore also mean that the scans could not be read.
    const scansByUser = await readScansToday(guards.map((guard) => guard.id))
    // An officer without scans has no entry in the map and gets 0. The spread makes new objects,
    // so the ones obtained through the cache are not changed.
    return guards.map((guard) => ({
      ...guard,
      scansToday: scansByUser.get(guard.id)?.length ?? 0,
      lastActivityTime: guard.currentLocation?.timestamp,
    }))
  } catch (error) {
    logger.error('Error fetching guard scan counts:', error)
    return guards.map((guard) => ({ ...guard, scansToday: 0 }))
  }
}

/**
 * The ids are split so that no request names more than MAX_IDS_PER_REQUEST, and the batches run
 * side by side. One failed batch rejects the whole read, so no partial counts come out.
 */
async function readScansToday(userIds: string[]): Promise<Map<string, unknown[]>> {
  // setHours works in the device's time zone, and toISOString below converts the result to UTC. At
  // UTC+2, the day starts at 22:00 UTC of the day before.
  const midnight = new Date().setHours(0, 0, 0, 0)
  const answers = await Promise.all(
    splitIntoBatches(userIds, MAX_IDS_PER_REQUEST).map((batch) =>
      readAnswer<{ user_id: string }[]>(
        requireBackendClient()
          .from('log_entries')
          .select('user_id')
          .eq('type', LogEntryType.SCAN)
          .gte('timestamp', new Date(midnight).toISOString())
          .in('user_id', batch),
      ),
    ),
  )
  return groupBy(answers.flat(), (scan) => scan.user_id)
}

function mapActiveGuard(row: ActiveGuardRow): ActiveGuard {
  // Null becomes an empty list and leaves card undefined, a single object becomes a list of one,
  // and of several cards the first is taken.
  const [card] = [row.profiles?.guard_cards ?? []].flat()
  // An officer without a card gets no guardCard, while a card for which no expiration can be read
  // gets 0.
  return {
    id: row.user_id,
    name: row.profiles?.name ?? 'Unknown Guard',
    ...readLiveStatus(row),
    profileImage: row.profiles?.avatar_url ?? undefined,
    organizationId: row.organization_id ?? undefined,
    guardCard: card && { expiration: toMilliseconds(card.expiration) ?? 0 },
  }
}

export function isOnDuty({ status }: Pick<GuardStatusRow, 'status'>): boolean {
  return ACTIVE_STATUSES.some((active) => active === status)
}

/** What changes while an officer is on duty. */
export function readLiveStatus(row: GuardStatusRow) {
  // A null latitude also means no position. When the latitude is there, a missing longitude
  // becomes 0 and a missing time becomes the present one.
  return {
    status: row.status,
    // 0 is written for "no position".
    currentLocation: row.current_location_lat
      ? {
          lat: row.current_location_lat,
          lng: row.current_location_lng ?? 0,
          timestamp: toMilliseconds(row.current_location_timestamp) ?? readTime(),
        }
      : undefined,
    batteryLevel: row.battery_level,
    shiftStartTime: toMilliseconds(row.shift_start_time),
    siteId: row.site_id ?? undefined,
    assignedRoute: row.site_name ?? 'Unknown Site',
    heardAt: toMilliseconds(row.updated_at),
  }
}
