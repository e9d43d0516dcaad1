import { DAY_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import type { ShiftReport, ShiftReportStatus } from '../types/shiftReport'
import type { User } from '../types/user'
import { formatReportDate, toDateKey, toLocalDateKey } from '../utils/reports/reportDateTime'
import { hasTimes } from '../utils/reports/shiftCoverage'
import { nameSitesApart } from '../utils/siteNames'
import { logFailure, readAllPages, readAnswer } from './backend/backendAnswers'
import { backendClient, requireBackendClient } from './backendClient'
import {
  mapShiftReportRow,
  parseReportDate,
  reportSortTime,
  type ShiftReportRow,
  sortReportsNewestFirst,
  sortReportsOldestFirst,
} from './reports/shiftReportRows'

export { appendHandoffNotesToSummary } from '../utils/reports/shiftReportPayloads'
export {
  mapShiftReportRow,
  reportSortTime,
  sortReportsNewestFirst,
  sortReportsOldestFirst,
} from './reports/shiftReportRows'
export {
  flushPendingShiftReports,
  isSchemaOrPermissionError,
  ShiftReportSavedLocallyError,
  saveShiftReport,
} from './reports/shiftReportSaving'

const logger = createLogger('ReportService')

const MOCK_REPORTS_KEY = 'tq_mock_shift_reports'
/** The times of a timesheet entry and of its report were taken at slightly different moments. */
const START_TOLERANCE_MS = 120_000
const REPORTS_PER_READ = 500
const MAX_CANDIDATES = 10

export async function fetchShiftReportById(reportId: string): Promise<ShiftReport | null> {
  if (!backendClient) return readMockShiftReports().find(({ id }) => id === reportId) ?? null
  const query = requireBackendClient().from('shift_reports').select('*').eq('id', reportId).single()
  return mapShiftReportRow(await logFailure(logger, 'Error fetching shift report by ID:', readAnswer(query)))
}

/** An officer's own reports, newest date first. Start and end are date keys. */
export async function fetchMyShiftReports(
  guardId: string,
  limit = 100,
  startDate?: string,
  endDate?: string,
): Promise<ShiftReport[]> {
  let query = requireBackendClient().from('shift_reports').select('*').eq('guard_id', guardId)
  if (startDate) query = query.gte('date', startDate)
  if (endDate) query = query.lte('date', endDate)
  const newest = query
    .order('date', { ascending: false })
    .order('shift_start_time', { ascending: false, nullsFirst: false })
  const reading = readAnswer<ShiftReportRow[]>(newest.limit(limit))
  return (await logFailure(logger, 'Error fetching my shift reports:', reading)).map(mapShiftReportRow)
}

/** What narrows a list of reports before the newest ones are taken. */
export interface ShiftReportFilters {
  /** Part of the officer's or site's name, of the report's text or of its id. */
  search?: string
  status?: ShiftReportStatus
  /** Null for reports without a site. */
  siteId?: string | null
  guardId?: string
}

/** An organisation's newest reports, for its administrators. Start and end are date keys. */
export async function fetchShiftReports(
  organizationId?: string,
  limit = 100,
  startDate?: string,
  endDate?: string,
  { search = '', status, siteId, guardId }: ShiftReportFilters = {},
): Promise<ShiftReport[]> {
  if (!backendClient) return selectMockReports(limit, startDate, endDate)
  const reading = readAnswer<ShiftReportRow[]>(
    requireBackendClient().rpc('find_shift_reports', {
      p_organization_id: organizationId ?? null,
      p_limit: limit,
      p_start_date: startDate,
      p_end_date: endDate,
      p_search: search.trim(),
      p_status: status,
      p_site_id: siteId === null ? '' : siteId,
      p_guard_id: guardId,
    }),
  )
  return sortReportsNewestFirst(
    (await logFailure(logger, 'Error fetching shift reports:', reading)).map(mapShiftReportRow),
  )
}

/** The organisation's people: who may have written reports. */
export async function fetchReportAuthors(organizationId: string): Promise<Pick<User, 'id' | 'name'>[]> {
  const client = backendClient
  if (!client) return []
  const people = await readAllPages<{ id: string; name: string | null }>(REPORTS_PER_READ, (firstRow, lastRow) =>
    client
      .from('profiles')
      .select('id, name')
      .eq('organization_id', organizationId)
      .order('id')
      .range(firstRow, lastRow),
  )
  return people.flatMap(({ id, name }) => (name ? [{ id, name }] : []))
}

/**
 * Sites that were deleted, but have reports. Their names tell until when they were guarded: another site may be called the
 * same by now.
 */
export async function fetchFormerSites(organizationId: string): Promise<{ id: string; name: string }[]> {
  const client = backendClient
  if (!client) return []
  const rows = await readAnswer<{ id: string; name: string; client_name: string | null; last_date: string }[]>(
    client.rpc('get_former_sites', { p_organization_id: organizationId }),
  )
  const sites = rows.map(({ id, name, client_name, last_date }) => ({
    ...{ id, name, clientName: client_name ?? '' },
    lastDay: formatReportDate(last_date, { month: 'short' }),
  }))
  return nameSitesApart(sites).map(({ id, name, lastDay }) => ({ id, name: `${name}, until ${lastDay}` }))
}

/** A site's reports of a period, both days included, oldest first. */
export async function fetchSiteReports(
  siteId: string,
  startDate: Date,
  endDate: Date,
  organizationId?: string,
): Promise<ShiftReport[]> {
  const client = requireBackendClient()
  const reading = readAllPages<ShiftReportRow>(REPORTS_PER_READ, (firstRow, lastRow) => {
    const reports = client
      .from('shift_reports')
      .select('*, shifts(client_id)')
      .eq('site_id', siteId)
      .gte('date', toDateKey(startDate))
      .lte('date', toDateKey(endDate))
    const own = organizationId ? reports.eq('organization_id', organizationId) : reports
    return own.order('date').order('id').range(firstRow, lastRow)
  })
  return sortReportsOldestFirst(
    (await logFailure(logger, 'Error fetching site reports:', reading)).map(mapShiftReportRow),
  )
}

/** The report of one shift of one officer, by its start or else by its day; null when there is none. */
export async function findShiftReportByGuardAndTime(
  guardId: string,
  shiftStartTime: number,
  organizationId: string,
  shiftEndTime = shiftStartTime,
): Promise<ShiftReport | null> {
  if (!backendClient) return null
  const ownReports = () =>
    requireBackendClient()
      .from('shift_reports')
      .select('*')
      .eq('guard_id', guardId)
      .eq('organization_id', organizationId)

  const byStart = await ownReports()
    .gte('shift_start_time', new Date(shiftStartTime - START_TOLERANCE_MS).toISOString())
    .lte('shift_start_time', new Date(shiftStartTime + START_TOLERANCE_MS).toISOString())
    .order('created_at', { ascending: false })
    .limit(1)
  if (byStart.error) {
    logger.warn('Failed to find shift report by guard and time', byStart.error)
    return null
  }
  if (byStart.data[0]) return mapShiftReportRow(byStart.data[0])

  const byDate = await ownReports()
    .eq('date', toLocalDateKey(shiftStartTime))
    .order('created_at', { ascending: false })
    .limit(MAX_CANDIDATES)
  if (byDate.error) {
    logger.warn('Failed fallback report lookup by guard/date', byDate.error)
    return null
  }
  return pickClosestReport(byDate.data.map(mapShiftReportRow), shiftStartTime, shiftEndTime)
}

interface ShiftReportCandidate {
  report: ShiftReport
  overlaps: boolean
  combinedDistance: number
  startDistance: number
}

/** Among the reports of the day; one of another shift, whose times lie apart, never counts. */
function pickClosestReport(reports: ShiftReport[], start: number, end: number): ShiftReport | null {
  const [best] = reports
    .map((report) => rateCandidate(report, start, end))
    .filter(({ report, overlaps }) => overlaps || !hasTimes(report))
    .sort(
      (one, other) =>
        Number(other.overlaps) - Number(one.overlaps) ||
        one.combinedDistance - other.combinedDistance ||
        one.startDistance - other.startDistance,
    )
  return best?.report ?? null
}

function rateCandidate(report: ShiftReport, start: number, end: number): ShiftReportCandidate {
  const reportStart = report.shiftStartTime ?? report.date
  const reportEnd = report.shiftEndTime ?? reportStart
  const startDistance = Math.abs(reportStart - start)
  return {
    report,
    overlaps: hasTimes(report) && reportStart <= end && start <= reportEnd,
    startDistance,
    combinedDistance: startDistance + Math.abs(reportEnd - end),
  }
}

/** Sample reports of a device without a backend. */
export function readMockShiftReports(): ShiftReport[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(MOCK_REPORTS_KEY) ?? '[]')
    return Array.isArray(stored) ? stored : []
  } catch (error) {
    logger.warn('Failed to parse mock shift reports from storage', error)
    return []
  }
}

function selectMockReports(limit: number, startDate?: string, endDate?: string): ShiftReport[] {
  const earliest = startDate ? parseReportDate(startDate) : Number.NEGATIVE_INFINITY
  const latest = endDate ? parseReportDate(endDate) + DAY_MS - 1 : Number.POSITIVE_INFINITY
  return readMockShiftReports()
    .filter(({ date }) => date >= earliest && date <= latest)
    .sort((one, other) => reportSortTime(other) - reportSortTime(one))
    .slice(0, limit)
}
