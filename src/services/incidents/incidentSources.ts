/** The two places where a reported incident is kept. */
import { createLogger } from '../../config/logger'
import type { IncidentFilters, IncidentRecord } from '../../types/incident'
import { IncidentCategory, IncidentSeverity, LogEntryType } from '../../types/log'
import { ShiftEventType } from '../../types/shift'
import { buildContainsFilter } from '../../utils/containsFilter'
import { type IncidentRow, SHIFT_EVENT_PREFIX, toIncidentRecord } from '../../utils/incidents'
import { logFailure, readAnswer, readCountedPage } from '../backend/backendAnswers'
import { requireBackendClient } from '../backendClient'

const logger = createLogger('IncidentService')

const SEARCHED = ['content', 'metadata->>actionTaken', 'metadata->>siteName', 'metadata->>guardName']
/** Whoever types two letters finds most people. */
const MOST_NAMED = 50
const COLUMNS = 'id, timestamp, content, metadata, location_lat, location_lng'
const SHIFT_NAMES = 'officer_name, site_address'
const NAMES = 'user_id, site_id, profiles!user_id(name), sites!site_id(name, address)'

interface Names {
  user_id: string | null
  site_id: string | null
  profiles: { name: string | null } | null
  sites: { name: string | null; address: string | null } | null
  /** Of the shift, like the next: whoever has left has no profile here. */
  officer_name?: string | null
  /** Of a site that was deleted since, nothing else is left. */
  site_address?: string | null
}
type ShiftNames = Pick<Names, 'officer_name' | 'site_address'>
type EntryRow = IncidentRow & Names & { later_notes: string | null; shifts: ShiftNames | null }
type EventRow = IncidentRow & { shifts: Names | null }

/** The newest incidents of a source, newest first, and how many it has. */
export interface SourceIncidents {
  incidents: IncidentRecord[]
  total: number
}

export async function fetchLogEntryIncidents(
  organizationId: string,
  filters: IncidentFilters,
  rowLimit: number,
): Promise<SourceIncidents> {
  let entries = selectEntries(organizationId)
  if (filters.siteId) entries = entries.eq('site_id', filters.siteId)
  if (filters.guardId) entries = entries.eq('user_id', filters.guardId)
  const newest = narrow(entries, filters, await findNamed(organizationId, filters)).order('timestamp', {
    ascending: false,
  })
  const reading = readCountedPage<EntryRow>(1, rowLimit, (first, last) => newest.range(first, last))
  const { rows, total } = await logFailure(logger, 'Failed to fetch incidents from log_entries', reading)
  return { incidents: rows.map(toEntryIncident), total }
}

/** The officer and the site are those of the shift. */
export async function fetchShiftEventIncidents(
  organizationId: string,
  filters: IncidentFilters,
  rowLimit: number,
): Promise<SourceIncidents> {
  let events = requireBackendClient()
    .from('shift_events')
    .select(`${COLUMNS}, shifts!shift_id!inner(${SHIFT_NAMES}, ${NAMES})`, { count: 'exact' })
    .eq('event_type', ShiftEventType.INCIDENT)
    .eq('organization_id', organizationId)
  if (filters.siteId) events = events.eq('shifts.site_id', filters.siteId)
  if (filters.guardId) events = events.eq('shifts.user_id', filters.guardId)
  const newest = narrow(events, filters).order('timestamp', { ascending: false })
  const reading = readCountedPage<EventRow>(1, rowLimit, (first, last) => newest.range(first, last))
  const { rows, total } = await logFailure(logger, 'Failed to fetch incidents from shift_events', reading)
  const incidents = rows.map((row) =>
    toIncidentRecord({ ...row, id: SHIFT_EVENT_PREFIX + row.id }, readOrigin(row.shifts)),
  )
  return { incidents, total }
}

export async function readEntryIncident(organizationId: string, id: string): Promise<IncidentRecord | null> {
  const entry = selectEntries(organizationId).eq('id', id).maybeSingle()
  const row = await logFailure(logger, 'Failed to fetch incident by id', readAnswer<EntryRow | null>(entry))
  return row && toEntryIncident(row)
}

function toEntryIncident(row: EntryRow): IncidentRecord {
  const incident = toIncidentRecord(row, readOrigin({ ...row.shifts, ...row }))
  return { ...incident, laterNotes: row.later_notes ?? undefined }
}

function selectEntries(organizationId: string) {
  return requireBackendClient()
    .from('log_entries')
    .select(`${COLUMNS}, created_at, later_notes, ${NAMES}, shifts(${SHIFT_NAMES})`, { count: 'exact' })
    .eq('type', LogEntryType.INCIDENT)
    .eq('organization_id', organizationId)
}

/** The entries have the names of their time, the list shows those of today. */
async function findNamed(organizationId: string, filters: IncidentFilters): Promise<string[]> {
  const text = filters.searchQuery?.trim()
  if (!text) return []
  const conditions = [
    ['sites', 'site_id'],
    ['profiles', 'user_id'],
  ].map(async ([table = '', column]) => {
    const named = requireBackendClient().from(table).select('id').eq('organization_id', organizationId)
    const rows = await readAnswer<{ id: string }[]>(named.or(buildContainsFilter(['name'], text)).limit(MOST_NAMED))
    return rows.length > 0 ? `${column}.in.(${rows.map(({ id }) => id)})` : []
  })
  const found = Promise.all([...conditions, findNoted(organizationId, text, filters)])
  return (await logFailure(logger, 'Failed to look up names', found)).flat()
}

/** What came of an incident stands in notes of the hours after it. */
async function findNoted(
  organizationId: string,
  text: string,
  { dateRange, siteId }: IncidentFilters,
): Promise<string[]> {
  const request = {
    p_organization_id: organizationId,
    p_search: text,
    p_start: dateRange?.start.toISOString(),
    p_end: dateRange?.end.toISOString(),
    p_site_id: siteId,
  }
  const ids = await readAnswer<string[]>(requireBackendClient().rpc('find_noted_incidents', request))
  return ids.length > 0 ? [`id.in.(${ids})`] : []
}

interface Narrowable<Query> {
  gte(column: string, value: string): Query
  lte(column: string, value: string): Query
  or(filters: string): Query
}

function narrow<Query extends Narrowable<Query>>(
  query: Query,
  { dateRange, searchQuery = '', severity = [], category = [] }: IncidentFilters,
  named: string[] = [],
): Query {
  const text = searchQuery.trim()
  const conditions = [
    text && [buildContainsFilter(SEARCHED, text), ...named].join(),
    buildChoiceFilter('severity', severity, Object.values(IncidentSeverity), IncidentSeverity.LOW),
    buildChoiceFilter('category', category, Object.values(IncidentCategory), IncidentCategory.OTHER),
  ]
  const dated = dateRange
    ? query.gte('timestamp', dateRange.start.toISOString()).lte('timestamp', dateRange.end.toISOString())
    : query
  return conditions.reduce<Query>((narrowed, condition) => (condition ? narrowed.or(condition) : narrowed), dated)
}

/** What is missing or unknown counts as the fallback, as it is shown. */
function buildChoiceFilter(key: string, wanted: string[], known: string[], fallback: string): string {
  const others = known.filter((value) => !wanted.includes(value))
  if (wanted.length === 0 || others.length === 0) return ''
  const column = `metadata->>${key}`
  return wanted.includes(fallback) ? `${column}.is.null,${column}.not.in.(${others})` : `${column}.in.(${wanted})`
}

function readOrigin(names: Names | null) {
  return {
    guardId: names?.user_id,
    guardName: names?.profiles?.name ?? names?.officer_name,
    siteId: names?.site_id,
    siteName: names?.sites?.name,
    siteAddress: names?.sites ? names.sites.address : names?.site_address,
  }
}
