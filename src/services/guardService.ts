import { DEFAULT_GEOFENCE_RADIUS_M } from '../config/constants'
import { createLogger } from '../config/logger'
import {
  ACTIVE_STATUSES,
  type ActivePatrol,
  GuardStatus,
  type OngoingPatrol,
  type PatrolStartResult,
} from '../types/guard'
import type { Site } from '../types/site'
import { UserRole } from '../types/user'
import { readTime } from '../utils/clock'
import { readFailureMessage } from '../utils/describeFailure'
import { isDuplicate, logFailure, readAnswer, toBackendError } from './backend/backendAnswers'
import { hasSessionEnded } from './backend/deviceSession'
import { invokeFunction } from './backend/functionCalls'
import { requireBackendClient } from './backendClient'
import { readCheckpoints } from './checkpointService'
import { type CheckpointRow, mapCheckpointRow, mapSiteRow, type SiteRow } from './sites/siteRows'

const logger = createLogger('GuardService')

/** The shift of a start whose outcome is unknown: it may stand in the way of the next one. */
let unansweredShiftId: string | null = null

interface StatusRow {
  status: GuardStatus
  site_name: string | null
  shift_start_time: string
  shift_id: string
  sites: SiteRow | null
  shifts: {
    site_name: string | null
    site_address: string | null
    site_location_lat: number | null
    site_location_lng: number | null
    client_name: string | null
    timezone: string | null
    checkpoints: CheckpointRow[]
  } | null
}

/**
 * Marks the officer as on patrol, and begins the shift in the same step; an officer has at most one patrol, an
 * administrator's start replaces an earlier one.
 */
export async function startPatrol(
  userId: string,
  siteId: string,
  siteName: string,
  role: UserRole,
  organizationId: string | undefined,
  shiftId: string,
): Promise<PatrolStartResult> {
  const client = requireBackendClient()
  const startTime = readTime()
  const row = {
    user_id: userId,
    status: GuardStatus.ON_PATROL,
    shift_start_time: new Date(startTime).toISOString(),
    shift_id: shiftId,
    site_id: siteId,
    site_name: siteName,
    updated_at: new Date(startTime).toISOString(),
    ...(organizationId && { organization_id: organizationId }),
  }
  try {
    if (unansweredShiftId) {
      await readAnswer(client.from('shifts').delete().eq('id', unansweredShiftId))
      unansweredShiftId = null
    }
    if (role === UserRole.ADMIN) {
      await readAnswer(client.from('guards').upsert(row, { onConflict: 'user_id' }))
      return { success: true, startTime }
    }
    const current = await readAnswer<StatusRow | null>(
      inOrganization(
        client.from('guards').select('status, site_name, sites:site_id(name)').eq('user_id', userId),
        organizationId,
      ).maybeSingle(),
    )
    if (current?.status === GuardStatus.ON_PATROL) {
      const site = current.sites?.name ?? current.site_name ?? 'Unknown Site'
      const error = `Active patrol already exists at ${site}. Please end that patrol first.`
      return { success: false, isOnPatrol: true, error }
    }
    if (await claimPatrol(row, current !== null, organizationId)) return { success: true, startTime }
    return { success: false, isOnPatrol: true, error: 'Another patrol was started. Please refresh and try again.' }
  } catch (error) {
    logger.error('Error starting patrol:', error)
    // Perhaps only the answer was lost.
    unansweredShiftId ??= shiftId
    return {
      success: false,
      error: readFailureMessage(error, 'Failed to start patrol'),
      authError: await hasSessionEnded(error),
    }
  }
}

/** Succeeds as well when there is no active patrol to end. */
export async function endPatrol(userId: string, organizationId?: string): Promise<void> {
  const patrols = requireBackendClient().from('guards').update(offDutyValues()).eq('user_id', userId)
  const ending = readAnswer(inOrganization(patrols.in('status', ACTIVE_STATUSES), organizationId))
  await logFailure(logger, 'Failed to end patrol:', ending)
}

/** Ends another officer's shift through the server, now or at `endTime` (ms). */
export async function endPatrolAsAdmin(
  targetUserId: string,
  organizationId: string | null,
  endTime?: number,
): Promise<void> {
  const ending = invokeFunction('end-shift', { organizationId, targetUserId, shiftEndTime: endTime })
  await logFailure(logger, 'Failed to end patrol as admin:', ending)
}

/** Whether the backend has the officer on patrol: less to read than the patrol itself. */
export async function isOnPatrol(userId: string): Promise<boolean> {
  return (await fetchPatrolOf(userId)) !== null
}

/** Null for whoever is not on patrol. */
export async function fetchPatrolOf(userId: string): Promise<OngoingPatrol | null> {
  const guards = requireBackendClient().from('guards').select('site_name, shift_start_time').eq('user_id', userId)
  const row = await readAnswer<{ site_name: string | null; shift_start_time: string } | null>(
    guards.in('status', ACTIVE_STATUSES).maybeSingle(),
  )
  return row && { siteName: row.site_name, startTime: Date.parse(row.shift_start_time) }
}

/**
 * The officer's running patrol, or null when there is none. Of a site that was deleted meanwhile, `knownSite` is what
 * the phone still has; another phone gets what the shift has kept, so that the officer can end it there.
 */
export async function getActivePatrol(
  userId: string,
  organizationId?: string,
  knownSite?: Site | null,
): Promise<ActivePatrol | null> {
  requireBackendClient()
  return logFailure(logger, 'Error fetching active patrol:', readActivePatrol(userId, organizationId, knownSite))
}

async function readActivePatrol(
  userId: string,
  organizationId?: string,
  knownSite?: Site | null,
): Promise<ActivePatrol | null> {
  const patrols = requireBackendClient()
    .from('guards')
    .select(
      'shift_start_time, shift_id, sites:site_id(*), shifts(site_name, site_address, site_location_lat, site_location_lng, client_name, timezone, checkpoints)',
    )
  const own = patrols.eq('user_id', userId).in('status', ACTIVE_STATUSES)
  const current = await readAnswer<StatusRow | null>(inOrganization(own, organizationId).maybeSingle())
  if (!current) return null
  const shift = { shiftId: current.shift_id, startTime: Date.parse(current.shift_start_time) }
  if (!current.sites && knownSite) return { site: knownSite, ...shift }
  if (!current.sites) return { site: describeDeletedSite(current), ...shift }
  const site = { ...mapSiteRow(current.sites, []), checkpoints: await readCheckpoints(current.sites.id) }
  return { site, ...shift }
}

/** Nobody knows its id any more, but records need one. */
function describeDeletedSite({ shift_id: id, shifts: shift }: StatusRow): Site {
  return {
    id,
    name: shift?.site_name ?? 'Unknown Site',
    clientName: shift?.client_name ?? '',
    address: shift?.site_address ?? '',
    location: { lat: shift?.site_location_lat ?? 0, lng: shift?.site_location_lng ?? 0, timestamp: 0 },
    timezone: shift?.timezone ?? undefined,
    geofenceRadius: DEFAULT_GEOFENCE_RADIUS_M,
    checkpoints: shift?.checkpoints.map(mapCheckpointRow) ?? [],
    patrolScanRequired: false,
    contactName: '',
    contactPhone: '',
    instructions: '',
  }
}

export function offDutyValues() {
  return {
    status: GuardStatus.OFF_DUTY,
    shift_start_time: null,
    site_id: null,
    site_name: null,
    updated_at: new Date(readTime()).toISOString(),
  }
}

/** Old status rows may lack their organisation. */
function inOrganization<Query extends { or(filters: string): Query }>(query: Query, organizationId?: string): Query {
  return organizationId ? query.or(`organization_id.eq.${organizationId},organization_id.is.null`) : query
}

/** Writes the start unless another device was faster. */
async function claimPatrol(
  row: { user_id: string; shift_id: string },
  hasStatusRow: boolean,
  organizationId?: string,
): Promise<boolean> {
  const client = requireBackendClient()
  const { data, error, status } = await (hasStatusRow
    ? inOrganization(
        client.from('guards').update(row).eq('user_id', row.user_id).neq('status', GuardStatus.ON_PATROL),
        organizationId,
      ).select('user_id')
    : client.from('guards').insert(row).select('user_id'))
  if (!error && data.length > 0) return true

  const isAnswerLost = status === 0
  if (error && !isAnswerLost && !isDuplicate(error)) throw toBackendError(error, status)
  // A browser repeats a request whose connection broke, so the start in the way may be this very one.
  const own = await readAnswer<unknown[]>(
    client.from('guards').select('user_id').eq('user_id', row.user_id).eq('shift_id', row.shift_id),
  )
  if (own.length > 0) return true
  if (error && isAnswerLost) throw toBackendError(error, status)
  return false
}
