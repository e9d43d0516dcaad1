import { countActiveGuards } from '../../../services/activeGuardService'
import { fetchActivityFeed, fetchTodayHoursLogged, fetchTodayScansCount } from '../../../services/activityFeedService'
import { fetchAnalyticsSummary, fetchComplianceTrends } from '../../../services/analyticsService'
import { cacheService } from '../../../services/cacheService'
import { fetchTodayIncidentCount } from '../../../services/logStatisticsService'
import type { ComplianceTrendPoint } from '../../../types/analytics'
import { withTimeout } from '../../../utils/withTimeout'
import type { CommandCenterSnapshot } from './commandCenterSnapshot'

const PERIOD_DAYS = 30
const FEED_LIMIT = 50
/** Past this, the next try is worth more than the answer to this one. */
const TIMEOUT_MS = 45_000

/**
 * What the cache would give out first and renew later: a refresh that shows it would call figures fresh that are
 * minutes old, also while nothing answers any more.
 */
const CACHED_READS = ['dashboard:incidents:', 'activity:feed:', 'analytics:summary:', 'analytics:compliance:']

/** Everything at once, or a failure: figures of different times would not belong together. */
export async function readCommandCenter(organizationId: string): Promise<CommandCenterSnapshot> {
  for (const prefix of CACHED_READS) cacheService.invalidatePrefix(prefix)
  const timestamp = Date.now()
  const reads = Promise.all([
    countActiveGuards(organizationId),
    fetchAnalyticsSummary(PERIOD_DAYS, organizationId),
    fetchComplianceTrends(PERIOD_DAYS, organizationId),
    fetchTodayIncidentCount(organizationId),
    fetchTodayScansCount(organizationId),
    fetchTodayHoursLogged(organizationId),
    fetchActivityFeed(organizationId, { limit: FEED_LIMIT }),
  ])
  const answers = await withTimeout(reads, TIMEOUT_MS)
  const [activeGuardsCount, summary, trend, incidentCount, todayScans, todayHours, activityFeed] = answers
  return {
    organizationId,
    activeGuardsCount,
    // The trend ends yesterday, and an agency's first watches may have ended today.
    complianceRate:
      summary.avgComplianceRate || trend.some((day) => day.totalCheckpoints > 0) ? summary.avgComplianceRate : null,
    complianceTrend: computeComplianceTrend(trend),
    incidentCount,
    avgShiftDuration: summary.avgPatrolDuration,
    todayScans,
    todayHours,
    activityFeed,
    timestamp,
  }
}

/** How the later half of the days with reports compares with the earlier one, in percentage points. */
export function computeComplianceTrend(points: ComplianceTrendPoint[]): number {
  const rates = points.filter((point) => point.totalCheckpoints > 0).map((point) => point.complianceRate)
  if (rates.length < 2) return 0
  const middle = Math.floor(rates.length / 2)
  const average = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length
  return average(rates.slice(middle)) - average(rates.slice(0, middle))
}
