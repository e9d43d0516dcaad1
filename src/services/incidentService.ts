/** The incidents that officers reported, each merged from its timeline entry and its shift event. */
import { createLogger } from '../config/logger'
import type { IncidentFilters, IncidentPage, IncidentRecord } from '../types/incident'
import { readTime } from '../utils/clock'
import { dedupeIncidents, SHIFT_EVENT_PREFIX } from '../utils/incidents'
import { isUuid } from '../utils/uuid'
import { expectChange, logFailure, readAnswer, retryChange } from './backend/backendAnswers'
import { backendClient, requireBackendClient } from './backendClient'
import {
  fetchLogEntryIncidents,
  fetchShiftEventIncidents,
  readEntryIncident,
  type SourceIncidents,
} from './incidents/incidentSources'
import { fetchTodayIncidentCount } from './logStatisticsService'

const logger = createLogger('IncidentService')

export const INCIDENT_PAGE_SIZE = 20

/** One page of the incidents, newest first. Throws when neither source answers. */
export async function fetchIncidents(
  organizationId: string,
  filters: IncidentFilters = {},
  offset = 0,
  pageSize = INCIDENT_PAGE_SIZE,
): Promise<IncidentPage> {
  const nothing = { incidents: [], totalCount: 0 }
  if (!backendClient) {
    logger.warn('fetchIncidents: the backend client is not initialised')
    return nothing
  }
  if (!organizationId) {
    logger.warn('fetchIncidents called without organizationId')
    return nothing
  }
  const rowLimit = 2 * (offset + pageSize)
  const answers = await Promise.allSettled([
    fetchLogEntryIncidents(organizationId, filters, rowLimit),
    fetchShiftEventIncidents(organizationId, filters, rowLimit),
  ])
  const [entries, events] = answers
  if (entries.status === 'rejected' && events.status === 'rejected') throw entries.reason
  const sources = answers
    .flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : []))
    // Without the entries, their events are all there is.
    .map((source, place) => (place === 1 ? withoutCopies(source) : source))
  const found = dedupeIncidents(sources.flatMap(({ incidents }) => incidents)).sort(
    (one, other) => other.timestamp - one.timestamp,
  )
  // An incident is normally in both sources: while rows are left, the longer one tells how many there are.
  const longerTotals = sources.filter(({ incidents, total }) => total > incidents.length).map(({ total }) => total)
  return {
    incidents: found.slice(offset, offset + pageSize),
    totalCount: Math.max(found.length, ...longerTotals),
  }
}

/**
 * An event that names its entry bears the time at which that arrived: it may be of the chosen days where the incident itself
 * is not.
 */
function withoutCopies({ incidents, total }: SourceIncidents): SourceIncidents {
  const own = incidents.filter(({ originalLogId }) => !originalLogId)
  return { incidents: own, total: total - incidents.length + own.length }
}

/** The incident behind a link; only timeline entries have one. */
export async function fetchIncidentById(organizationId: string, incidentId: string): Promise<IncidentRecord | null> {
  if (!backendClient || !organizationId || !isUuid(incidentId)) return null
  return readEntryIncident(organizationId, incidentId)
}

/** How many incidents officers reported in the last 24 hours. */
export async function fetchIncidentBadgeCount(organizationId: string): Promise<number> {
  return organizationId ? fetchTodayIncidentCount(organizationId) : 0
}

/** Marks the copy that administrators see, or takes the mark back. */
export async function setIncidentReviewed(
  incidentId: string,
  reviewerId: string,
  reviewerName: string,
  isReviewed: boolean,
): Promise<void> {
  const client = requireBackendClient()
  const isShiftEvent = incidentId.startsWith(SHIFT_EVENT_PREFIX)
  const table = isShiftEvent ? 'shift_events' : 'log_entries'
  const id = isShiftEvent ? incidentId.slice(SHIFT_EVENT_PREFIX.length) : incidentId
  const row = await logFailure(
    logger,
    'Failed to fetch incident for review',
    readAnswer<{ metadata: Record<string, unknown> | null } | null>(
      client.from(table).select('metadata').eq('id', id).maybeSingle(),
    ),
  )
  if (!row) throw new Error('Incident not found')
  const metadata = {
    ...row.metadata,
    reviewed: isReviewed,
    reviewedAt: isReviewed ? new Date(readTime()).toISOString() : null,
    reviewedBy: isReviewed ? reviewerId : null,
    reviewedByName: isReviewed ? reviewerName : null,
  }
  const write = () => expectChange(client.from(table).update({ metadata }, { count: 'exact' }).eq('id', id))
  await logFailure(logger, 'Failed to update incident review status', retryChange(write))
}
