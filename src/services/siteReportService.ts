import { createLogger } from '../config/logger'
import type { LogAudience, LogEntryType } from '../types/log'
import type { SiteFieldEvent, SiteReportSummary } from '../types/siteReport'
import { splitIntoBatches } from '../utils/batches'
import { buildSiteReport } from '../utils/reports/siteReport'
import { logFailure, MAX_IDS_PER_REQUEST, readAllPages } from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'
import { fetchSiteReports } from './reportService'

const logger = createLogger('ReportService')

const EVENTS_PER_READ = 2000
const EVENT_COLUMNS = 'id, user_id, type, content, timestamp, location_lat, location_lng, audience, metadata'

interface FieldEventRow {
  id: string
  user_id: string
  type: LogEntryType
  content: string
  timestamp: string
  location_lat: number | null
  location_lng: number | null
  audience: LogAudience
  metadata: Record<string, unknown> | null
}

/** Null when the site has no shift reports in the range. */
export async function generateSiteReportSummary(
  siteId: string,
  startDate: Date,
  endDate: Date,
  organizationId?: string,
): Promise<SiteReportSummary | null> {
  const [oldest, ...others] = await fetchSiteReports(siteId, startDate, endDate, organizationId)
  if (!oldest) return null
  const events = await fetchSiteFieldEvents(siteId, startDate, endDate).catch((error) => {
    logger.warn('Failed to fetch site field events, continuing without them:', error)
    return []
  })
  return buildSiteReport({ siteId, startDate, endDate }, [oldest, ...others], events)
}

/** The site's timeline of a range, without chats and internal notes, oldest first. */
export async function fetchSiteFieldEvents(siteId: string, startDate: Date, endDate: Date): Promise<SiteFieldEvent[]> {
  const client = requireBackendClient()
  const reading = readAllPages<FieldEventRow>(EVENTS_PER_READ, (firstRow, lastRow) =>
    client
      .from('log_entries')
      .select(EVENT_COLUMNS)
      .eq('site_id', siteId)
      .gte('timestamp', startDate.toISOString())
      .lte('timestamp', endDate.toISOString())
      .neq('type', 'CHAT')
      .neq('audience', 'internal')
      .order('timestamp')
      .order('id')
      .range(firstRow, lastRow),
  )
  const rows = await logFailure(logger, 'Error fetching site field events:', reading)
  const names = await fetchNames([...new Set(rows.map((row) => row.user_id))])
  return rows.map((row) => mapFieldEventRow(row, names))
}

async function fetchNames(userIds: string[]): Promise<Map<string, string>> {
  const answers = await Promise.all(
    splitIntoBatches(userIds, MAX_IDS_PER_REQUEST).map((ids) =>
      requireBackendClient().from('profiles').select('id, name').in('id', ids),
    ),
  )
  return new Map(answers.flatMap(({ data }) => data ?? []).map(({ id, name }) => [id, name || 'Unknown']))
}

function mapFieldEventRow(row: FieldEventRow, names: Map<string, string>): SiteFieldEvent {
  const { location_lat: lat, location_lng: lng } = row
  return {
    id: row.id,
    timestamp: new Date(row.timestamp).getTime(),
    type: row.type,
    content: row.content,
    guardId: row.user_id,
    guardName: names.get(row.user_id) ?? 'Unknown Officer',
    audience: row.audience,
    metadata: row.metadata,
    // Zero is what forms write for "no position".
    location: lat && lng ? { lat, lng } : null,
  }
}
