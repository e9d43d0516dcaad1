/** The two places where a reported incident is kept. */
import { createLogger } from '../../config/logger'
import type { IncidentFilters, IncidentRecord } from '../../types/incident'
import { LogEntryType } from '../../types/log'
import { ShiftEventType } from '../../types/shift'
import { buildContainsFilter } from '../../utils/containsFilter'
import { type IncidentRow, SHIFT_EVENT_PREFIX, toIncidentRecord } from '../../utils/incidents'
import { logFailure, readAnswer } from '../backend/backendAnswers'
import { requireBackendClient } from '../backendClient'

const logger = createLogger('IncidentService')

const COLUMNS = 'id, timestamp, content, metadata, location_lat, location_lng'
const NAMES = 'user_id, site_id, profiles!user_id(name), sites!site_id(name)'

interface Names {
  user_id: string | null
  site_id: string | null
  profiles: { name: string | null } | null
  sites: { name: string | null } | null
}
type EntryRow = IncidentRow & Names
type EventRow = IncidentRow & { shifts: Names | null }

/** Newest first. */
export async function fetchLogEntryIncidents(
  organizationId: string,
  filters: IncidentFilters,
  rowLimit: number,
): Promise<IncidentRecord[]> {
  let entries = selectEntries(organizationId)
  if (filters.siteId) entries = entries.eq('site_id', filters.siteId)
  if (filters.guardId) entries = entries.eq('user_id', filters.guardId)
  const newest = narrow(entries, filters).order('timestamp', { ascending: false }).limit(rowLimit)
  const rows = await logFailure(logger, 'Failed to fetch incidents from log_entries', readAnswer<EntryRow[]>(newest))
  return rows.map((row) => toIncidentRecord(row, readOrigin(row)))
}

/** Newest first. The officer and the site are those of the shift. */
export async function fetchShiftEventIncidents(
  organizationId: string,
  filters: IncidentFilters,
  rowLimit: number,
): Promise<IncidentRecord[]> {
  const events = requireBackendClient()
    .from('shift_events')
    .select(`${COLUMNS}, shifts!shift_id(${NAMES})`)
    .eq('event_type', ShiftEventType.INCIDENT)
    .eq('organization_id', organizationId)
  const newest = narrow(events, filters).order('timestamp', { ascending: false }).limit(rowLimit)
  const rows = await logFailure(logger, 'Failed to fetch incidents from shift_events', readAnswer<EventRow[]>(newest))
  return rows
    .map((row) => toIncidentRecord({ ...row, id: SHIFT_EVENT_PREFIX + row.id }, readOrigin(row.shifts)))
    .filter(({ siteId }) => !filters.siteId || siteId === filters.siteId)
    .filter(({ guardId }) => !filters.guardId || guardId === filters.guardId)
}

export async function readEntryIncident(organizationId: string, id: string): Promise<IncidentRecord | null> {
  const entry = selectEntries(organizationId).eq('id', id).maybeSingle()
  const row = await logFailure(logger, 'Failed to fetch incident by id', readAnswer<EntryRow | null>(entry))
  return row && toIncidentRecord(row, readOrigin(row))
}

function selectEntries(organizationId: string) {
  return requireBackendClient()
    .from('log_entries')
    .select(`${COLUMNS}, ${NAMES}`)
    .eq('type', LogEntryType.INCIDENT)
    .eq('organization_id', organizationId)
}

interface Narrowable<Query> {
  gte(column: string, value: string): Query
  lte(column: string, value: string): Query
  or(filters: string): Query
}

function narrow<Query extends Narrowable<Query>>(
  query: Query,
  { dateRange, searchQuery = '' }: IncidentFilters,
): Query {
  const text = searchQuery.trim()
  const dated = dateRange
    ? query.gte('timestamp', dateRange.start.toISOString()).lte('timestamp', dateRange.end.toISOString())
    : query
  return text ? dated.or(buildContainsFilter(['content'], text)) : dated
}

function readOrigin(names: Names | null) {
  return {
    guardId: names?.user_id,
    guardName: names?.profiles?.name,
    siteId: names?.site_id,
    siteName: names?.sites?.name,
  }
}
