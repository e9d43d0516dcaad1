/** What administrators see and end of the sign-ins that `sessionService` records: officers' phones do without it. */
import { MINUTE_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import type { OrganizationSessionPage, SessionStats, UserSession } from '../../types/session'
import { logAuditEvent } from '../auditService'
import { expectChange, logFailure, readAnswer, readCountedPage } from '../backend/backendAnswers'
import { backendClient, requireBackendClient } from '../backendClient'
import { mapUserSessionRow, type UserSessionRow } from '../sessionService'

const logger = createLogger('SessionService')

const RECENT_ACTIVITY_MS = 15 * MINUTE_MS
const MAX_USER_SESSIONS = 100
const MAX_PAGE_SIZE = 100
const DEFAULT_LOGOUT_REASON = 'Administrative action'

export async function getUserSessions(userId: string): Promise<UserSession[]> {
  const newest = requireBackendClient()
    .from('user_sessions')
    .select('*')
    .eq('user_id', userId)
    .order('last_active_at', { ascending: false })
    .limit(MAX_USER_SESSIONS)
  const rows = await logFailure(logger, 'Error fetching user sessions:', readAnswer<UserSessionRow[]>(newest))
  if (rows.length === MAX_USER_SESSIONS) logger.warn('Session history hit its limit for user', userId)
  return rows.map(mapUserSessionRow)
}

/** People sign out while somebody looks at the last page: beyond the end, it is the last one that there still is. */
export async function getOrganizationSessions(
  organizationId: string,
  activeOnly = true,
  page = 1,
  pageSize = 50,
): Promise<OrganizationSessionPage> {
  const pageNumber = Math.max(page, 1)
  const rowsPerPage = Math.min(Math.max(pageSize, 1), MAX_PAGE_SIZE)
  let query = requireBackendClient()
    .from('user_sessions')
    .select('*, profiles!user_sessions_user_id_fkey(id, name, email, role)', { count: 'exact' })
    .eq('organization_id', organizationId)
  if (activeOnly) query = query.eq('is_active', true)
  const sorted = query.order('last_active_at', { ascending: false }).order('id')
  const reading = readCountedPage<UserSessionRow>(pageNumber, rowsPerPage, (first, last) => sorted.range(first, last))
  const found = await logFailure(logger, 'Error fetching organization sessions:', reading)
  return {
    sessions: found.rows.map(mapUserSessionRow),
    userInfo: new Map(
      found.rows.flatMap(({ user_id, profiles }) =>
        profiles ? [[user_id, { name: profiles.name, email: profiles.email, role: profiles.role }]] : [],
      ),
    ),
    total: found.total,
    page: found.page,
    pageSize: rowsPerPage,
  }
}

/** Signs a person out on all devices; resolves to how many sessions that ended. */
export async function forceLogoutUser(
  userId: string,
  adminId: string,
  organizationId: string,
  reason?: string,
  name?: string,
): Promise<number> {
  const logout = requireBackendClient().rpc('force_logout_user', {
    p_user_id: userId,
    p_admin_id: adminId,
    p_reason: reason || DEFAULT_LOGOUT_REASON,
  })
  const ended = await logFailure(logger, 'Error forcing logout:', readAnswer<number | null>(logout))
  void logAuditEvent({
    organizationId,
    actorId: adminId,
    action: 'session_force_logout',
    resourceType: 'user',
    resourceId: userId,
    resourceName: name,
    metadata: { reason, sessionsTerminated: ended },
  })
  return ended ?? 0
}

/** Ends one session; the backend drops the sign-in behind it. */
export async function forceLogoutSession(
  sessionId: string,
  adminId: string,
  organizationId: string,
  reason?: string,
  name?: string,
): Promise<void> {
  const values = {
    is_active: false,
    force_logout_at: new Date().toISOString(),
    force_logout_by: adminId,
    force_logout_reason: reason || DEFAULT_LOGOUT_REASON,
  }
  const end = requireBackendClient().from('user_sessions').update(values, { count: 'exact' }).eq('id', sessionId)
  await logFailure(logger, 'Error forcing session logout:', expectChange(end))
  void logAuditEvent({
    organizationId,
    actorId: adminId,
    action: 'session_force_logout',
    resourceType: 'session',
    resourceId: sessionId,
    resourceName: name,
    metadata: { reason },
  })
}

export async function getSessionStats(organizationId: string): Promise<SessionStats> {
  if (!backendClient) return { totalActive: 0, byDevice: {}, recentlyActive: 0 }
  const cutoff = Date.now() - RECENT_ACTIVITY_MS
  const query = backendClient.from('user_sessions').select('device_type, last_active_at')
  const rows = await readAnswer<Pick<UserSessionRow, 'device_type' | 'last_active_at'>[]>(
    query.eq('organization_id', organizationId).eq('is_active', true),
  ).catch((error) => {
    logger.error('Error fetching session stats:', error)
    return []
  })
  const byDevice: Record<string, number> = {}
  for (const { device_type } of rows) {
    const device = device_type || 'unknown'
    byDevice[device] = (byDevice[device] ?? 0) + 1
  }
  const recentlyActive = rows.filter((row) => Date.parse(row.last_active_at) > cutoff).length
  return { totalActive: rows.length, byDevice, recentlyActive }
}
