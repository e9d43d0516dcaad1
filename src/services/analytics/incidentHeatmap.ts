import { createLogger } from '../../config/logger'
import type { IncidentHeatmapDay } from '../../types/analytics'
import { LogEntryType } from '../../types/log'
import { daysAgo, listDatesBefore, toUtcDate } from '../../utils/calendarDays'
import { logFailure, readAllPages, readAnswer } from '../backend/backendAnswers'
import { requireBackendClient } from '../backendClient'

const logger = createLogger('AnalyticsService')
const PAGE_SIZE = 10_000

/** How many incidents each day had, also the days without any. */
export async function countIncidentsByDay(days: number, organizationId?: string): Promise<IncidentHeatmapDay[]> {
  const start = daysAgo(days)
  const frame = listDatesBefore(new Date(), days).map(
    (date): IncidentHeatmapDay => ({ date, count: 0, severity: { low: 0, medium: 0, high: 0, critical: 0 } }),
  )
  const byDate = new Map(frame.map((day) => [day.date, day]))
  await logFailure(
    logger,
    'Error fetching incident heatmap:',
    organizationId ? addDailyCounts(byDate, organizationId, start) : addEachIncident(byDate, start),
  )
  return frame
}

type Days = Map<string, IncidentHeatmapDay>

async function addDailyCounts(byDate: Days, organizationId: string, start: Date): Promise<void> {
  interface Row {
    incident_date: string
    total_count: number
    low_count: number
    medium_count: number
    high_count: number
    critical_count: number
  }
  const request = { p_organization_id: organizationId, p_start_date: toUtcDate(start) }
  const rows = await readAnswer<Row[]>(requireBackendClient().rpc('get_organization_daily_incidents', request))
  for (const row of rows) {
    const day = byDate.get(row.incident_date)
    if (!day) continue
    day.count = row.total_count
    day.severity = { low: row.low_count, medium: row.medium_count, high: row.high_count, critical: row.critical_count }
  }
}

/** Without an organisation there is nothing that the database could add up: all that the person may read counts. */
async function addEachIncident(byDate: Days, start: Date): Promise<void> {
  interface Row {
    timestamp: string
    severity: string | null
    metadata: { severity?: unknown } | null
  }
  const client = requireBackendClient()
  const incidents = await readAllPages<Row>(PAGE_SIZE, (first, last) =>
    client
      .from('log_entries')
      .select('timestamp, severity, metadata')
      .eq('type', LogEntryType.INCIDENT)
      .gte('timestamp', start.toISOString())
      .order('id')
      .range(first, last),
  )
  for (const { timestamp, severity, metadata } of incidents) {
    const day = byDate.get(toUtcDate(new Date(timestamp)))
    if (!day) continue
    day.count++
    const level = String(severity || metadata?.severity || 'low').toLowerCase()
    if (level in day.severity) day.severity[level as keyof IncidentHeatmapDay['severity']]++
  }
}
