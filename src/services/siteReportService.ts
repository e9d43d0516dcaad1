import { DAY_MS, HOUR_MS, MINUTE_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import type { LogAudience, LogEntryType } from '../types/log'
import type { ShiftReport } from '../types/shiftReport'
import type { SiteFieldEvent, SiteReportSummary } from '../types/siteReport'
import { splitIntoBatches } from '../utils/batches'
import { type ClientOfSite, isSameClient } from '../utils/clientOfSite'
import { countOf } from '../utils/countOf'
import { addLaterNotes } from '../utils/reports/laterNotes'
import { isMistakenShift } from '../utils/reports/mistakenShift'
import { toDateKey, toLocalDateKey } from '../utils/reports/reportDateTime'
import { isAfterWatch, isIncident, tellPlace } from '../utils/reports/shiftFacts'
import { buildSiteReport } from '../utils/reports/siteReport'
import { logFailure, MAX_IDS_PER_REQUEST, readAllPages, readAnswer } from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'
import { fetchSiteReports } from './reportService'
import { toZonedDateKey } from './timeLogService'

const logger = createLogger('ReportService')

const EVENTS_PER_READ = 2000
/** A gap over the first or last days of the range lies between two shifts, of which one is outside. */
const SURROUNDINGS_MS = 7 * DAY_MS
/** The client reads it, too: figures that lack something must not look whole. */
const ENTRIES_MISSING =
  'What the officers recorded could not be read. Incidents, photos and scans may be missing: create this report again.'
const NIGHT_BEFORE =
  'Shifts that began on the day before are told under that day, also what happened there after midnight'
const NIGHT_AFTER = 'Shifts that began after midnight of the last night are told under the next day'
/** So long after midnight it is still the night. */
const NIGHT_MS = 6 * HOUR_MS
const RELIEF_MS = 5 * MINUTE_MS
const EVENT_COLUMNS =
  'id, shift_id, user_id, type, content, timestamp, location_lat, location_lng, audience, metadata, later_notes'

interface FieldEventRow {
  id: string
  shift_id: string
  user_id: string
  type: LogEntryType
  content: string
  timestamp: string
  location_lat: number | null
  location_lng: number | null
  audience: LogAudience
  metadata: Record<string, unknown> | null
  later_notes: string | null
}

/** A shift whose entries are told. */
interface SiteShift {
  id: string
  guardName: string
  /** Date key of its beginning. */
  date: string
  shiftEndTime?: number
}

/**
 * Null when the site has no shift reports in the range. A site that has changed hands tells each client of its own shifts:
 * the last one, where no other is named.
 */
export async function generateSiteReportSummary(
  siteId: string,
  startDate: Date,
  endDate: Date,
  organizationId?: string,
  clientName?: string,
): Promise<SiteReportSummary | null> {
  const days = [toDateKey(startDate), toDateKey(endDate)] as const
  const lookedFrom = new Date(startDate.getTime() - SURROUNDINGS_MS)
  const lookedUntil = new Date(endDate.getTime() + SURROUNDINGS_MS)
  const [stored, openShifts] = await Promise.all([
    fetchSiteReports(siteId, lookedFrom, lookedUntil, organizationId),
    fetchOpenShifts(siteId, [toDateKey(lookedFrom), days[1]]).catch(() => null),
  ])
  const found = selectShifts(stored, openShifts ?? [], days, clientName)
  if (!found) return null
  const { reports, nights, reliefs, timezone, ...surroundings } = found
  // What the relief noted of an incident is told with it: it is read by itself, as of another report.
  const [events, ofReliefs] = await Promise.all(
    [[...reports.map(toSiteShift), ...surroundings.openShifts, ...nights], reliefs].map((shifts) =>
      fetchShiftFieldEvents(shifts).catch((error) => {
        logger.warn('Failed to fetch site field events, continuing without them:', error)
        return null
      }),
    ),
  )
  const isOfNight = ({ shiftId }: SiteFieldEvent) => nights.some(({ id }) => id === shiftId)
  const ownEvents = events?.filter((event) => !isOfNight(event)) ?? []
  const summary = buildSiteReport({ siteId, startDate, endDate }, reports, ownEvents, surroundings)
  const countIncidents = (found: SiteFieldEvent[] = []) => {
    const { length } = found.filter(
      (event) => isIncident(event) && toZonedDateKey(event.timestamp, timezone) >= days[0],
    )
    return length > 0 ? `: ${countOf(length, 'incident')}.` : '.'
  }
  if (nights.length > 0) {
    summary.incompleteShiftWarnings.unshift(NIGHT_BEFORE + countIncidents(events?.filter(isOfNight)))
  }
  if (reliefs.length > 0) summary.incompleteShiftWarnings.unshift(NIGHT_AFTER + countIncidents(ofReliefs ?? []))
  if (!openShifts || !events || !ofReliefs) summary.incompleteShiftWarnings.unshift(ENTRIES_MISSING)
  return summary
}

/** What the report of these days has to tell its client, and what lies around it. */
function selectShifts(
  stored: ShiftReport[],
  openShifts: Awaited<ReturnType<typeof fetchOpenShifts>>,
  days: readonly [string, string],
  clientName?: string,
) {
  const found = stored.filter(
    ({ shiftStartTime, shiftEndTime, status }) =>
      !isMistakenShift(shiftStartTime, shiftEndTime) || status === 'INCIDENT_REVIEW',
  )
  const isBefore = ({ date }: ShiftReport) => toLocalDateKey(date) < days[0]
  const isAfter = ({ date }: Pick<ShiftReport, 'date'>) => toLocalDateKey(date) > days[1]
  const isInRange = (report: ShiftReport) => !isBefore(report) && !isAfter(report)
  const newest = found.findLast(
    (report) => isInRange(report) && (clientName === undefined || report.clientName === clientName),
  )
  if (!newest) return null
  const client = readClient(newest)
  const own = found.filter((report) => isSameClient(readClient(report), client))
  const ownOpen = openShifts.filter((shift) => isSameClient(shift.client, client))
  const open = ownOpen.filter(({ date }) => date >= days[0])
  const earlier = [...own.filter(isBefore), ...ownOpen.filter((shift) => !open.includes(shift))]
  return {
    timezone: newest.timezone,
    reports: own.filter(isInRange),
    others: found.filter((report) => !own.includes(report)),
    openShifts: open,
    earlier,
    later: own.filter(isAfter),
    // Whoever asks for days asks for what has happened on them. At midnight, officers relieve each other within minutes.
    nights: earlier
      .filter(({ shiftEndTime = 0 }) => {
        return shiftEndTime === Infinity || toZonedDateKey(shiftEndTime - RELIEF_MS, newest.timezone) >= days[0]
      })
      .map((shift) => ('shiftId' in shift ? toSiteShift(shift) : shift)),
    reliefs: own
      .filter(
        ({ shiftStartTime, timezone, ...report }) =>
          shiftStartTime && isAfter(report) && toZonedDateKey(shiftStartTime - NIGHT_MS, timezone) === days[1],
      )
      .map(toSiteShift),
  }
}

function toSiteShift({ shiftId: id, guardName, date, shiftEndTime }: ShiftReport): SiteShift {
  return { id, guardName, date: toLocalDateKey(date), shiftEndTime }
}

function readClient({ clientId, clientName }: ShiftReport): ClientOfSite {
  return { client_id: clientId ?? null, client_name: clientName ?? null }
}

interface OpenShiftRow extends ClientOfSite {
  id: string
  start_time: string
  timezone: string | null
  profiles: { name: string | null } | null
}

/** Those that began on these days. They have no report yet, but entries. */
async function fetchOpenShifts(siteId: string, [firstDay, lastDay]: readonly [string, string]) {
  const shifts = requireBackendClient()
    .from('shifts')
    .select('id, start_time, timezone, client_id, client_name, profiles!user_id(name)')
    .eq('site_id', siteId)
    .in('status', ['ACTIVE', 'LOCKED'])
  const rows = await logFailure(logger, 'Error fetching open shifts:', readAnswer<OpenShiftRow[]>(shifts))
  return rows
    .map(({ id, start_time: start, timezone, profiles, ...client }) => ({
      id,
      guardName: profiles?.name || 'Unknown',
      shiftStartTime: Date.parse(start),
      shiftEndTime: Infinity,
      date: toZonedDateKey(Date.parse(start), timezone ?? undefined),
      client,
    }))
    .filter(({ date }) => firstDay <= date && date <= lastDay)
}

/** The timeline of these shifts, without chats and internal notes, oldest first. */
async function fetchShiftFieldEvents(shifts: SiteShift[]): Promise<SiteFieldEvent[]> {
  const client = requireBackendClient()
  const shiftsById = new Map(shifts.map((shift) => [shift.id, shift]))
  const readings = splitIntoBatches([...shiftsById.keys()], MAX_IDS_PER_REQUEST).map((ids) =>
    readAllPages<FieldEventRow>(EVENTS_PER_READ, (firstRow, lastRow) =>
      client
        .from('log_entries')
        .select(EVENT_COLUMNS)
        .in('shift_id', ids)
        .neq('type', 'CHAT')
        .neq('audience', 'internal')
        .order('timestamp')
        .order('id')
        .range(firstRow, lastRow),
    ),
  )
  const rows = (await logFailure(logger, 'Error fetching site field events:', Promise.all(readings))).flat()
  return rows
    .flatMap((row) => {
      const shift = shiftsById.get(row.shift_id)
      return shift ? [mapFieldEventRow(addUntoldNotes(row, rows), shift)] : []
    })
    .filter((event) => !isAfterWatch(event, shiftsById.get(event.shiftId)?.shiftEndTime))
    .sort((one, other) => one.timestamp - other.timestamp)
}

/** How an incident ended may stand in the watch of a relief, which is told under the next day. */
function addUntoldNotes(row: FieldEventRow, told: FieldEventRow[]): FieldEventRow {
  // The same words, such as "All clear", may have been said of an earlier round. Those of photos stand in quotation marks.
  const isTold = (note: string) =>
    told.some(
      ({ timestamp, content }) =>
        timestamp > row.timestamp && (content.endsWith(note) || content.endsWith(`"${note}"`)),
    )
  const notes = row.later_notes?.split(' · ').filter((note) => !isTold(note))
  if (!notes?.length) return row
  const actionTaken = addLaterNotes(row.metadata?.actionTaken as string | undefined, notes.join(' · '))
  return { ...row, metadata: { ...row.metadata, actionTaken } }
}

function mapFieldEventRow(row: FieldEventRow, { guardName, date }: SiteShift): SiteFieldEvent {
  const { location_lat: lat, location_lng: lng } = row
  return {
    id: row.id,
    timestamp: new Date(row.timestamp).getTime(),
    type: row.type,
    content: tellPlace(row),
    guardId: row.user_id,
    guardName,
    audience: row.audience,
    metadata: row.metadata,
    // Zero is what forms write for "no position".
    location: lat && lng ? { lat, lng } : null,
    shiftId: row.shift_id,
    date,
  }
}
