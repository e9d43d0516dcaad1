/** The four places that tell what officers did, each read into items of the live feed. */

import { createLogger } from '../../config/logger'
import { type ActivityItem, ActivityType } from '../../types/activity'
import { GuardStatus } from '../../types/guard'
import type { LogEntryType } from '../../types/log'
import {
  FEED_ENTRY_TYPES,
  normalizeActivityType,
  readCheckpointName,
  readEventTime,
  UNKNOWN_OFFICER_ID,
} from '../../utils/activityFeed'
import { SHIFT_EVENT_PREFIX } from '../../utils/incidents'
import { formatScore } from '../../utils/reports/compliance'
import { describeUnrecordedEnd } from '../../utils/reports/unrecordedEnd'
import { logFailure, readAnswer } from '../backend/backendAnswers'
import { requireBackendClient } from '../backendClient'

const logger = createLogger('ActivityService')

/**
 * Asking for either of these makes readFeedSources read both the reports and the patrols.
 */
const SHIFT_EDGES: ActivityType[] = [ActivityType.SHIFT_START, ActivityType.SHIFT_END]

/** The shift events behind each kind of item. */
const EVENT_TYPES: Partial<Record<ActivityType, string[]>> = {
  NOTE: ['CHAT', 'NOTE', 'SYSTEM'],
  GEOFENCE_EXIT: ['GEOFENCE', 'GEOFENCE_EXIT'],
}

interface FeedRequest {
  organizationId: string
  /** An ISO text. */
  since: string
  /**
   * Null stands for every kind.
   */
  types: ActivityType[] | null
  /**
   * Log entries and shift events are read up to twice this number, reports and patrols up to this
   * number.
   */
  limit: number
}

interface Person {
  /**
   * The name is optional because readReports selects only the avatar and takes the name from the
   * report itself.
   */
  profiles: { name?: string | null; avatar_url: string | null } | null
  /** Of the shift: whoever has left has no profile here. */
  officer_name?: string | null
}
interface Place {
  site_id: string | null
  /**
   * Null when no site is joined, which describePlace turns into a missing site name.
   */
  sites: { name: string | null } | null
}

/** What the sources gave that answered; throws when none did. */
export async function readFeedSources(request: FeedRequest): Promise<{ items: ActivityItem[]; isComplete: boolean }> {
  const { types } = request
  // Kinds without log entry types add nothing here. If none of the wanted kinds has any, the list
  // stays empty and the log entries are not read at all.
  const entryTypes = (types ?? Object.values(ActivityType)).flatMap((type) => FEED_ENTRY_TYPES[type] ?? [])
  const wantsShiftEdges = !types || types.some((type) => SHIFT_EDGES.includes(type))
  // Each read starts as this array is built, so the sources are asked side by side. A source that
  // is not wanted leaves false in the array, which the filter removes. Shift events are always
  // read, so the array is never empty.
  const sources = [
    entryTypes.length > 0 && { name: 'log entries', items: readEntries(request, entryTypes) },
    { name: 'shift events', items: readShiftEvents(request) },
    wantsShiftEdges && { name: 'shift reports', items: readReports(request) },
    wantsShiftEdges && { name: 'active shifts', items: readPatrols(request) },
  ].filter((source) => source !== false)

  // Waits for every source to finish, so one rejection does not discard what the others return.
  // Each failure is logged under the name of its source.
  const answers = await Promise.allSettled(
    sources.map(({ name, items }) => logFailure(logger, `Error fetching ${name} for activity feed:`, items)),
  )
  const failures = answers.filter((answer) => answer.status === 'rejected')
  // There is at least one answer, so equal lengths mean that every source failed. The caller then
  // gets the first reason in the order of the sources, not the first in time.
  if (failures.length === answers.length) throw failures[0]?.reason
  const items = answers.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : []))
  // An incomplete result is still returned. The flag lets the caller show it without caching it.
  return { items, isComplete: failures.length === 0 }
}

async function readEntries({ organizationId, since, limit }: FeedRequest, types: LogEntryType[]) {
  interface Row extends Person, Place {
    id: string
    type: LogEntryType
    content: string
    timestamp: string
    user_id: string
    metadata: Record<string, unknown> | null
    shifts: { officer_name: string | null } | null
  }
  // Reads up to twice the limit, 40 rows for a limit of 20, because the caller passes the merged
  // items through keepOnePerAction before it cuts the page.
  const rows = await readAnswer<Row[]>(
    requireBackendClient()
      .from('log_entries')
      .select(
        'id, type, content, timestamp, user_id, site_id, metadata, profiles!user_id(name, avatar_url), sites!site_id(name), shifts(officer_name)',
      )
      .in('type', types)
      .gte('timestamp', since)
      .eq('organization_id', organizationId)
      .order('timestamp', { ascending: false })
      .limit(2 * limit),
  )
  return rows.map((row): ActivityItem => {
    const type = normalizeActivityType(row.type)
    // The officer_name of the shift is laid under the row, which selects none of its own, so
    // describePerson sees the profile and the shift's name together. Spreading a null shift adds
    // nothing.
    return {
      id: row.id,
      type,
      timestamp: Date.parse(row.timestamp),
      userId: row.user_id,
      ...describePerson({ ...row.shifts, ...row }),
      ...describePlace(row),
      checkpointName: readCheckpointName(type, row.content),
      content: row.content,
      ...describeMetadata(row.metadata),
    }
  })
}

async function readShiftEvents({ organizationId, since, types, limit }: FeedRequest) {
  interface Row {
    id: string
    event_type: string
    content: string | null
    timestamp: string
    metadata: Record<string, unknown> | null
    /**
     * The person and the place come from the shift. Without one, the item gets UNKNOWN_OFFICER_ID
     * and the name 'Unknown'.
     */
    shifts: ({ user_id: string } & Person & Place) | null
  }
  // Nothing is sent yet: the query goes out when it is awaited, after the filter, order and limit
  // have been added.
  const events = requireBackendClient()
    .from('shift_events')
    .select(
      'id, event_type, content, timestamp, metadata, shifts!shift_id(user_id, officer_name, site_id, profiles!user_id(name, avatar_url), sites!site_id(name))',
    )
    .gte('timestamp', since)
    .eq('organization_id', organizationId)
  // A kind without an entry in EVENT_TYPES stands for itself, so NOTE and INCIDENT together ask
  // for CHAT, NOTE, SYSTEM and INCIDENT. Null adds no filter.
  const wanted = types
    ? events.in(
        'event_type',
        types.flatMap((type) => EVENT_TYPES[type] ?? [type]),
      )
    : events
  // Rows are chosen and ordered by the stored timestamp, but the item takes its time from
  // readEventTime. An event that was recorded earlier on a phone can therefore be dated before
  // since.
  const rows = await readAnswer<Row[]>(wanted.order('timestamp', { ascending: false }).limit(2 * limit))
  return rows.map((row): ActivityItem => {
    const type = normalizeActivityType(row.event_type)
    // The prefix marks the id as that of a shift event. An empty or null content is replaced by
    // the event type, so the item has a text to show.
    return {
      id: SHIFT_EVENT_PREFIX + row.id,
      type,
      timestamp: readEventTime(row),
      userId: row.shifts?.user_id ?? UNKNOWN_OFFICER_ID,
      ...describePerson(row.shifts),
      ...describePlace(row.shifts),
      checkpointName: readCheckpointName(type, row.content),
      content: row.content || row.event_type,
      ...describeMetadata(row.metadata),
    }
  })
}

/**
 * Chosen by created_at, when the report was written, and dated by shift_end_time, when the shift
 * ended. Filtering by the end of the shift would lose reports that are written after it has left
 * the window.
 */
async function readReports({ organizationId, since, limit }: FeedRequest) {
  interface Row extends Person {
    id: string
    guard_id: string
    guard_name: string | null
    site_name: string | null
    site_id: string | null
    duration_hours: number | null
    compliance_score: number | null
    shift_end_time: string
    shifts: { time_logs: Parameters<typeof describeUnrecordedEnd>[0] | null } | null
  }
  const rows = await readAnswer<Row[]>(
    requireBackendClient()
      .from('shift_reports')
      .select(
        'id, guard_id, guard_name, site_name, site_id, duration_hours, compliance_score, shift_end_time, profiles!guard_id(avatar_url), shifts(time_logs(status, metadata))',
      )
      .gte('created_at', since)
      .eq('organization_id', organizationId)
      .order('created_at', { ascending: false })
      .limit(limit),
  )
  return rows.map((row): ActivityItem => {
    // A missing duration counts as 0 and shows as 0.0h.
    const durationHours = row.duration_hours ?? 0
    const complianceScore = row.compliance_score
    // Null is passed on as it is, because Math.round(null) would give 0 and make a missing score
    // look like the worst one. A score of 87.6 is formatted as 88, while the metadata keeps 87.6.
    const score = formatScore(complianceScore === null ? null : Math.round(complianceScore))
    const place = row.site_name ? ` at ${row.site_name}` : ''
    // Whoever has not been heard since is not known to have gone home.
    const hours = row.shifts?.time_logs
    // Without time logs there is no doubt to tell, and the text ends after the compliance.
    const doubt = hours ? describeUnrecordedEnd(hours) : null
    // For a site named Mill and 7.46 hours the content starts with "Ended shift at Mill | 7.5h".
    // Without a site name the "at" part is dropped.
    return {
      id: `${row.id}-end`,
      type: ActivityType.SHIFT_END,
      // A phone without a network, or the jobs, write the report hours later.
      timestamp: Date.parse(row.shift_end_time),
      userId: row.guard_id,
      userName: row.guard_name || 'Unknown',
      userAvatar: row.profiles?.avatar_url || undefined,
      siteName: row.site_name || undefined,
      siteId: row.site_id ?? undefined,
      content: `Ended shift${place} | ${durationHours.toFixed(1)}h | ${score} compliance${doubt ? ` | ${doubt}` : ''}`,
      metadata: { durationHours, complianceScore },
    }
  })
}

/** However long ago these patrols began: their officers are out there now. */
async function readPatrols({ organizationId, limit }: FeedRequest) {
  interface Row extends Person, Place {
    user_id: string
    /**
     * Never null here, because the query leaves out officers without a start time.
     */
    shift_start_time: string
  }
  // Only officers whose status is ON_PATROL are read, so one who is on duty with another status
  // yields no start item.
  const rows = await readAnswer<Row[]>(
    requireBackendClient()
      .from('guards')
      .select('user_id, shift_start_time, site_id, profiles!user_id(name, avatar_url), sites!site_id(name)')
      .not('shift_start_time', 'is', null)
      .eq('status', GuardStatus.ON_PATROL)
      .eq('organization_id', organizationId)
      .order('shift_start_time', { ascending: false })
      .limit(limit),
  )
  // The start time is part of the id, so repeated reads of one patrol give the same id and the
  // officer's next shift gets a new one.
  return rows.map(
    (row): ActivityItem => ({
      id: `shift-start-${row.user_id}-${row.shift_start_time}`,
      type: ActivityType.SHIFT_START,
      timestamp: Date.parse(row.shift_start_time),
      userId: row.user_id,
      ...describePerson(row),
      ...describePlace(row),
      content: `Started shift${row.sites?.name ? ` at ${row.sites.name}` : ''}`,
    }),
  )
}

function describePerson(row: Person | null) {
  // The profile's name comes first, then the name kept with the shift, then 'Unknown'. Empty
  // strings are passed over as null is, and a null row gives 'Unknown' without an avatar.
  const { profiles, officer_name: name } = row ?? {}
  return { userName: profiles?.name || name || 'Unknown', userAvatar: profiles?.avatar_url || undefined }
}

function describePlace(row: Place | null) {
  // An empty site name becomes undefined, while the site id is kept even when no name is known.
  return { siteName: row?.sites?.name || undefined, siteId: row?.site_id ?? undefined }
}

/**
 * The metadata has no fixed shape, so severity is taken only when it is a non-empty string. A
 * number such as 3 gives no severity but stays in the metadata.
 */
function describeMetadata(metadata: Record<string, unknown> | null) {
  const { severity } = metadata ?? {}
  return { severity: typeof severity === 'string' && severity ? severity : undefined, metadata: metadata ?? undefined }
}
