/** What the officers of an organisation did lately, from the four places where it is written down. */
import { DAY_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import type { ActivityFeedOptions, ActivityItem } from '../types/activity'
import { LogEntryType } from '../types/log'
import { keepOnePerAction } from '../utils/activityFeed'
import { readFeedSources } from './activity/feedSources'
import { logFailure, readAnswer, readCount } from './backend/backendAnswers'
import { backendClient, requireBackendClient } from './backendClient'
import { cacheService } from './cacheService'

export { normalizeActivityType } from '../utils/activityFeed'

const logger = createLogger('ActivityService')

const FEED_TTL_MS = 15_000
/**
 * Applies only when the caller gives no since.
 */
const FEED_WINDOW_MS = 2 * DAY_MS
const DEFAULT_LIMIT = 20
const MAX_LIMIT = 100

/** Some sources did not answer: what the others gave may be shown, but not kept. */
class IncompleteFeedError extends Error {
  /**
   * These items are already filtered, sorted and cut to the page, so fetchActivityFeed can return
   * them as they are.
   */
  constructor(readonly items: ActivityItem[]) {
    super('Some sources of the activity feed did not answer')
  }
}

/** Newest first. Throws when no source answers. */
export async function fetchActivityFeed(
  organizationId: string,
  options: ActivityFeedOptions = {},
): Promise<ActivityItem[]> {
  requireBackendClient()
  if (!organizationId) {
    logger.warn('fetchActivityFeed called without organizationId — returning empty')
    return []
  }
  // Rounds down and keeps the limit between 1 and 100: 250.9 gives 100, 0 gives 1, and no limit
  // gives 20. A negative offset becomes 0.
  const limit = Math.min(Math.max(Math.floor(options.limit ?? DEFAULT_LIMIT), 1), MAX_LIMIT)
  const offset = Math.max(Math.floor(options.offset ?? 0), 0)
  // An empty list of types means the same as none: every kind.
  const types = options.types?.length ? options.types : null
  // Holds every input that shapes the page, after rounding, so equal requests share an entry.
  // Without since the key has 0 and not the present time, which would make each key different and
  // the cache useless. The same types in another order give another key.
  const key = `activity:feed:${organizationId}:${limit}:${offset}:${types?.join(',') ?? 'all'}:${options.since ?? 0}`

  const buildFeed = async () => {
    // Worked out when the feed is really read, so the default window ends at that moment.
    const since = new Date(options.since ?? Date.now() - FEED_WINDOW_MS).toISOString()
    const { items, isComplete } = await readFeedSources({ organizationId, since, types, limit })
    // The page is cut last, from the merged and sorted list. Offset 4 with limit 5 gives the items
    // at index 4 to 8 of all sources together, not of each one.
    const feed = keepOnePerAction(items)
      // Reports end a shift, and patrols begin one: both are read for either.
      .filter(({ type }) => !types || types.some((wanted) => wanted === type))
      .sort((one, other) => other.timestamp - one.timestamp)
      .slice(offset, offset + limit)
    // Throwing carries the page past the cache, so the next call asks the sources again. The catch
    // below turns it back into a normal result.
    if (!isComplete) throw new IncompleteFeedError(feed)
    return feed
  }
  try {
    return await cacheService.getOrFetch(key, buildFeed, FEED_TTL_MS)
  } catch (error) {
    if (error instanceof IncompleteFeedError) return error.items
    throw error
  }
}

/** Checkpoint scans of the last 24 hours. */
export async function fetchTodayScansCount(organizationId: string): Promise<number> {
  if (!backendClient) return 0
  if (!organizationId) {
    logger.warn('fetchTodayScansCount called without organizationId — returning 0')
    return 0
  }
  // Asks for the exact number without the rows. The result is not cached, so each call makes a
  // request.
  const scans = backendClient
    .from('log_entries')
    .select('id', { count: 'exact', head: true })
    .eq('type', LogEntryType.SCAN)
    .gte('timestamp', aDayAgo())
    .eq('organization_id', organizationId)
  return logFailure(logger, 'Error fetching today scans count:', readCount(scans))
}

/** Hours in the shift reports of the last 24 hours, with one decimal. */
export async function fetchTodayHoursLogged(organizationId: string): Promise<number> {
  if (!backendClient) return 0
  if (!organizationId) {
    logger.warn('fetchTodayHoursLogged called without organizationId — returning 0')
    return 0
  }
  const reports = backendClient
    .from('shift_reports')
    .select('duration_hours')
    .gte('created_at', aDayAgo())
    .eq('organization_id', organizationId)
  const rows = await logFailure(
    logger,
    'Error fetching today hours logged:',
    readAnswer<{ duration_hours: number | null }[]>(reports),
  )
  // Reports without a duration count as 0, and no reports give 0. Multiplying by 10 before
  // rounding keeps one decimal: 7.25 and 3.5 add up to 10.75, which becomes 10.8.
  return Math.round(rows.reduce((sum, row) => sum + (row.duration_hours ?? 0), 0) * 10) / 10
}

function aDayAgo(): string {
  // A rolling window and not the calendar day: at 09:00 UTC it starts at 09:00 UTC the day before.
  return new Date(Date.now() - DAY_MS).toISOString()
}
