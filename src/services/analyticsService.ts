/** Figures of an organisation over a number of days. Each operation throws when a read fails that it depends on. */
import { createLogger } from '../config/logger'
import type {
  AnalyticsSummary,
  ComplianceTrendPoint,
  GuardPerformanceScore,
  HoursTrackingData,
  IncidentHeatmapDay,
  SiteComplianceCertificateData,
  SitePatrolDurationStats,
} from '../types/analytics'
import { LogEntryType } from '../types/log'
import { daysAgo, listDatesBefore, toUtcDate } from '../utils/calendarDays'
import { groupBy } from '../utils/groupBy'
import { nameSite, summarizeHours } from './analytics/hoursTracking'
import { countIncidentsByDay } from './analytics/incidentHeatmap'
import { averageDuration, averageScore, readAvatars, readShiftTotals, roundTo, sumOf } from './analytics/shiftTotals'
import { logFailure, readAnswer, readCount } from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'
import { CACHE_CONFIG, cacheService } from './cacheService'

const logger = createLogger('AnalyticsService')

export const ANALYTICS_CACHE_TTL_MS = 60_000

type Id = string | undefined

export const ANALYTICS_CACHE_KEYS = {
  hoursTracking: (organizationId: Id, startDate: string, endDate?: string, siteId?: Id, guardId?: Id) =>
    `analytics:hours:${organizationId || 'all'}:${startDate}:${endDate || 'auto'}:${siteId || 'all'}:${guardId || 'all'}`,
  complianceTrends: (organizationId: Id, days: number) => `analytics:compliance:${organizationId || 'all'}:${days}`,
  patrolDurations: (organizationId: Id, days: number) => `analytics:patrols:${organizationId || 'all'}:${days}`,
  incidentHeatmap: (organizationId: Id, days: number) => `analytics:incidents:${organizationId || 'all'}:${days}`,
  guardPerformance: (organizationId: Id, days: number) => `analytics:guards:${organizationId || 'all'}:${days}`,
  summary: (organizationId: Id, days: number) => `analytics:summary:${organizationId || 'all'}:${days}`,
}

export async function fetchHoursTracking(
  days = 30,
  organizationId?: string,
  siteId?: string,
  guardId?: string,
  startDate = toUtcDate(daysAgo(days)),
  endDate?: string,
): Promise<HoursTrackingData> {
  requireBackendClient()
  if (!organizationId) {
    logger.warn('fetchHoursTracking called without organizationId — returning empty result')
    return { totalHours: 0, totalShifts: 0, avgShiftDuration: 0, byOfficer: [], bySite: [] }
  }
  const key = ANALYTICS_CACHE_KEYS.hoursTracking(organizationId, startDate, endDate, siteId, guardId)
  const compute = async () => {
    const totals = readShiftTotals(organizationId, startDate, { endDate, siteId, guardId })
    return summarizeHours(...(await Promise.all([totals, readAvatars(organizationId)])))
  }
  return cacheService.getOrFetch(key, compute, ANALYTICS_CACHE_TTL_MS)
}

/** One point for each of the days before today, oldest first. */
export async function fetchComplianceTrends(days = 30, organizationId?: string): Promise<ComplianceTrendPoint[]> {
  const client = requireBackendClient()
  if (!organizationId) {
    logger.warn('fetchComplianceTrends called without organizationId — returning empty')
    return []
  }
  const compute = async () => {
    const midnight = new Date(new Date().setHours(0, 0, 0, 0))
    const dates = listDatesBefore(midnight, days)
    const request = { p_organization_id: organizationId, p_start_date: dates[0] ?? toUtcDate(midnight) }
    interface Row {
      report_date: string
      scored_count: number
      score_sum: number
      compliant_count: number
    }
    const rows = await logFailure(
      logger,
      'Error fetching compliance trends:',
      readAnswer<Row[]>(client.rpc('get_daily_compliance', request)),
    )
    const byDate = new Map(rows.map((row) => [row.report_date, row]))
    return dates.map((date) => {
      const row = byDate.get(date)
      return {
        date,
        complianceRate: row ? roundTo(row.score_sum / row.scored_count, 1) : 0,
        totalCheckpoints: row?.scored_count ?? 0,
        compliantCheckpoints: row?.compliant_count ?? 0,
      }
    })
  }
  return cacheService.getOrFetch(
    ANALYTICS_CACHE_KEYS.complianceTrends(organizationId, days),
    compute,
    ANALYTICS_CACHE_TTL_MS,
  )
}

/** The sites with most patrols first. */
export async function fetchPatrolDurationsBySite(
  days = 30,
  organizationId?: string,
): Promise<SitePatrolDurationStats[]> {
  requireBackendClient()
  if (!organizationId) {
    logger.warn('fetchPatrolDurationsBySite called without organizationId — returning empty result')
    return []
  }
  const compute = async () => {
    const totals = await readShiftTotals(organizationId, toUtcDate(daysAgo(days)))
    const atSites = totals.filter((row) => row.site_id)
    return [...groupBy(atSites, (row) => row.site_id)]
      .map(([, rows]) => ({
        ...nameSite(rows[0], 'Unknown Site'),
        avgDurationHours: averageDuration(rows),
        totalPatrols: sumOf(rows, 'shift_count'),
        minDuration: Math.min(...rows.map((row) => row.min_hours)),
        maxDuration: Math.max(...rows.map((row) => row.max_hours)),
      }))
      .sort((one, other) => other.totalPatrols - one.totalPatrols)
  }
  return cacheService.getOrFetch(
    ANALYTICS_CACHE_KEYS.patrolDurations(organizationId, days),
    compute,
    ANALYTICS_CACHE_TTL_MS,
  )
}

/** One entry for each day, oldest first; without an organisation, all that the person may see. */
export async function fetchIncidentHeatmap(days = 90, organizationId?: string): Promise<IncidentHeatmapDay[]> {
  requireBackendClient()
  return cacheService.getOrFetch(
    ANALYTICS_CACHE_KEYS.incidentHeatmap(organizationId, days),
    () => countIncidentsByDay(days, organizationId),
    ANALYTICS_CACHE_TTL_MS,
  )
}

/** The officers with the best scores first. */
export async function fetchGuardPerformance(days = 30, organizationId?: string): Promise<GuardPerformanceScore[]> {
  const client = requireBackendClient()
  if (!organizationId) {
    logger.warn('fetchGuardPerformance called without organizationId — returning empty result')
    return []
  }
  const compute = async () => {
    const start = toUtcDate(daysAgo(days))
    const request = { p_organization_id: organizationId, p_start_date: start }
    interface Row {
      user_id: string
      incident_count: number
      scan_count: number
    }
    const [totals, counts, avatars] = await Promise.all([
      readShiftTotals(organizationId, start),
      logFailure(
        logger,
        'Error fetching guard performance entries:',
        readAnswer<Row[]>(client.rpc('get_officer_entry_counts', request)),
      ),
      readAvatars(organizationId),
    ])
    const countsByOfficer = new Map(counts.map((row) => [row.user_id, row]))
    return [...groupBy(totals, (row) => row.guard_id)]
      .map(([guardId, rows]) => ({
        guardId,
        guardName: rows[0]?.guard_name ?? '',
        avatar: avatars.get(guardId),
        totalShifts: sumOf(rows, 'shift_count'),
        avgComplianceScore: sumOf(rows, 'scored_count') > 0 ? averageScore(rows) : null,
        ratedShifts: sumOf(rows, 'scored_count'),
        totalIncidents: countsByOfficer.get(guardId)?.incident_count ?? 0,
        avgPatrolDuration: averageDuration(rows),
        checkpointsScanned: countsByOfficer.get(guardId)?.scan_count ?? 0,
        lastActiveDate: rows[0]?.last_date ?? null,
      }))
      .sort((one, other) => (other.avgComplianceScore ?? -1) - (one.avgComplianceScore ?? -1))
  }
  return cacheService.getOrFetch(
    ANALYTICS_CACHE_KEYS.guardPerformance(organizationId, days),
    compute,
    ANALYTICS_CACHE_TTL_MS,
  )
}

export async function fetchAnalyticsSummary(days = 30, organizationId?: string): Promise<AnalyticsSummary> {
  const client = requireBackendClient()
  if (!organizationId) {
    logger.warn('fetchAnalyticsSummary called without organizationId — returning defaults')
    return {
      totalPatrols: 0,
      avgComplianceRate: 0,
      totalIncidents: 0,
      activeGuards: 0,
      totalSites: 0,
      avgPatrolDuration: 0,
    }
  }
  const compute = async () => {
    const request = { p_organization_id: organizationId, p_start: daysAgo(days).toISOString() }
    interface Row {
      shift_count: number
      officer_count: number
      average_score: number
      average_hours: number
      incident_count: number
      site_count: number
    }
    const summary = readAnswer<Row>(client.rpc('get_agency_summary', request).single())
    const row = await logFailure(logger, 'Error fetching analytics summary:', summary)
    return {
      totalPatrols: row.shift_count,
      avgComplianceRate: roundTo(row.average_score, 1),
      totalIncidents: row.incident_count,
      activeGuards: row.officer_count,
      totalSites: row.site_count,
      avgPatrolDuration: roundTo(row.average_hours, 2),
    }
  }
  return cacheService.getOrFetch(
    ANALYTICS_CACHE_KEYS.summary(organizationId, days),
    compute,
    CACHE_CONFIG.DASHBOARD_STATS_TTL,
  )
}

/** What a certificate says about one site; null when there is no such site. */
export async function fetchSiteComplianceForCertificate(
  siteId: string,
  days = 30,
): Promise<SiteComplianceCertificateData | null> {
  const client = requireBackendClient()
  const start = daysAgo(days)
  interface SiteRow {
    organization_id: string
    name: string
    client_name: string | null
    address: string | null
  }
  const site = await logFailure(
    logger,
    'Error fetching site for certificate:',
    readAnswer<SiteRow | null>(
      client.from('sites').select('organization_id, name, client_name, address').eq('id', siteId).maybeSingle(),
    ),
  )
  if (!site) return null
  const [totals, totalCheckpoints, checkpointScans, incidentCount] = await Promise.all([
    readShiftTotals(site.organization_id, toUtcDate(start), { siteId }),
    countRows('checkpoints', { site_id: siteId }),
    countRows('log_entries', { type: LogEntryType.SCAN, site_id: siteId }, start),
    countRows('log_entries', { type: LogEntryType.INCIDENT, site_id: siteId }, start),
  ])
  return {
    siteName: site.name,
    clientName: site.client_name || 'N/A',
    address: site.address || 'N/A',
    avgComplianceScore: averageScore(totals),
    totalPatrols: sumOf(totals, 'shift_count'),
    totalCheckpoints,
    checkpointScans,
    incidentCount,
    periodStart: toUtcDate(start),
    periodEnd: toUtcDate(new Date()),
  }
}

function countRows(table: string, values: Record<string, string>, since?: Date): Promise<number> {
  const rows = requireBackendClient().from(table).select('id', { count: 'exact', head: true }).match(values)
  const counted = since ? rows.gte('timestamp', since.toISOString()) : rows
  return logFailure(logger, `Error counting ${table}:`, readCount(counted))
}
