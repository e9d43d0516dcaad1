import { MINUTE_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import { SESSION_ID_KEY, STORAGE_KEYS } from '../config/storageKeys'
import type { DeviceType, UserSession } from '../types/session'
import type { UserRole } from '../types/user'
import { toMilliseconds } from '../utils/storedTime'
import { parseUserAgent } from '../utils/userAgent'
import { isUuid } from '../utils/uuid'
import { logFailure, readAnswer } from './backend/backendAnswers'
import { backendClient, requireBackendClient } from './backendClient'
import {
  DEFAULT_SESSION_SETTINGS,
  readStoredSessionSettings,
  type StoredSessionSettings,
} from './sessionSettingsService'

const logger = createLogger('SessionService')

export interface UserSessionRow {
  id: string
  user_id: string
  organization_id: string
  device_type: DeviceType | null
  browser: string | null
  os: string | null
  ip_address: string | null
  location_city: string | null
  location_country: string | null
  is_active: boolean
  last_active_at: string
  created_at: string
  expires_at: string | null
  force_logout_at: string | null
  force_logout_by: string | null
  force_logout_reason: string | null
  /** Only where the query embeds it. */
  profiles?: { id: string; name: string; email: string; role: UserRole } | null
}

/** Records a sign-in on this device. The person's oldest sessions beyond the organisation's limit are retired. */
export async function createSession(userId: string, organizationId: string): Promise<UserSession | null> {
  if (!backendClient) {
    logger.warn('Backend not configured: no session recorded')
    return null
  }
  logger.info('Creating session for user', userId)
  const sessions = backendClient.from('user_sessions')
  try {
    const stored = await readStoredSessionSettings(organizationId).catch((): StoredSessionSettings => ({}))
    const defaults = DEFAULT_SESSION_SETTINGS
    const timeoutMinutes =
      stored.session_timeout_minutes ?? stored.sessionTimeoutMinutes ?? defaults.sessionTimeoutMinutes
    const maxSessions = stored.max_sessions_per_user ?? stored.maxSessionsPerUser ?? defaults.maxSessionsPerUser

    const now = Date.now()
    const userAgent = globalThis.navigator?.userAgent ?? ''
    const { deviceType, browser, os } = parseUserAgent(userAgent)
    const row = {
      user_id: userId,
      organization_id: organizationId,
      device_type: deviceType,
      browser,
      os,
      user_agent: userAgent,
      is_active: true,
      is_on_patrol: isOnPatrolHere(),
      last_active_at: new Date(now).toISOString(),
      expires_at: new Date(now + timeoutMinutes * MINUTE_MS).toISOString(),
    }
    const created = mapUserSessionRow(await readAnswer<UserSessionRow>(sessions.insert(row).select('*').single()))
    logger.info('Session created', created.id)
    // The sign-in stands: without its row's id, this device would never tell that it is in use.
    await retireSessions(userId, Math.max(1, maxSessions)).catch((error) =>
      logger.warn('Failed to sign out surplus devices:', error),
    )
    return created
  } catch (error) {
    logger.error('Error creating session:', error)
    throw error
  }
}

/**
 * Signs out the devices that were used least recently. This one's earlier rows ended with its new one, and do not count;
 * nor does a device on patrol, whose officer must not be cut off.
 */
async function retireSessions(userId: string, maxSessions: number): Promise<void> {
  const sessions = requireBackendClient().from('user_sessions')
  const active = await readAnswer<{ id: string }[]>(
    sessions
      .select('id')
      .eq('user_id', userId)
      .match({ is_active: true, is_on_patrol: false })
      .order('last_active_at', { ascending: false })
      .order('created_at', { ascending: false }),
  )
  const surplus = active.slice(maxSessions).map(({ id }) => id)
  if (surplus.length === 0) return
  const end = { is_active: false, force_logout_at: new Date().toISOString(), force_logout_reason: 'Too many devices' }
  await readAnswer(sessions.update(end).in('id', surplus))
}

/**
 * Carries on with the session that this device remembers, after a reload of the app. Null when it has ended or belongs
 * to somebody else: the person has then signed in anew.
 */
export async function resumeSession(
  sessionId: string,
  userId: string,
  organizationId: string,
): Promise<UserSession | null> {
  if (!backendClient || !isUuid(sessionId)) return null
  // Not by `expires_at`: the backend ends what has lasted too long, and spares a patrol.
  const resumed = backendClient
    .from('user_sessions')
    .update({ last_active_at: new Date().toISOString() })
    .match({ id: sessionId, user_id: userId, organization_id: organizationId, is_active: true })
    .is('force_logout_at', null)
    .select('*')
    .maybeSingle()
  const row = await logFailure(logger, 'Error resuming session:', readAnswer<UserSessionRow | null>(resumed))
  return row && mapUserSessionRow(row)
}

/** The heartbeat of a signed-in device. */
export async function updateSessionActivity(sessionId: string): Promise<void> {
  if (!backendClient) return
  const update = backendClient
    .from('user_sessions')
    .update({ last_active_at: new Date().toISOString(), is_on_patrol: isOnPatrolHere() })
    .match({ id: sessionId, is_active: true })
  await logFailure(logger, 'Error updating session activity:', readAnswer(update))
  // When an administrator has ended the sign-in, this answer makes the client library sign the device out.
  await backendClient.auth.getUser()
}

function isOnPatrolHere(): boolean {
  return localStorage.getItem(STORAGE_KEYS.ACTIVE_SITE) !== null
}

/** When the agency's limit will sign this device out (ms); null until that is near. */
export async function readSignOutTime(): Promise<number | null> {
  const sessionId = localStorage.getItem(SESSION_ID_KEY)
  if (!backendClient || !sessionId) return null
  const query = backendClient.from('user_sessions').select('sign_out_at').eq('id', sessionId).maybeSingle()
  return toMilliseconds((await readAnswer<{ sign_out_at: string | null } | null>(query))?.sign_out_at) ?? null
}

export async function endSession(sessionId: string): Promise<void> {
  if (!backendClient) return
  logger.info('Ending session', sessionId)
  const end = backendClient.from('user_sessions').update({ is_active: false }).eq('id', sessionId)
  await logFailure(logger, 'Error ending session:', readAnswer(end))
  logger.info('Session ended', sessionId)
}

/** Whether the session still counts as signed in; what cannot be read does not. */
export async function checkSessionValid(sessionId: string): Promise<boolean> {
  if (!backendClient) return true
  const query = backendClient.from('user_sessions').select('is_active, force_logout_at, expires_at')
  const row = await readAnswer<Pick<UserSessionRow, 'is_active' | 'force_logout_at' | 'expires_at'> | null>(
    query.eq('id', sessionId).maybeSingle(),
  ).catch(() => null)
  if (!row?.is_active || row.force_logout_at) return false
  return !row.expires_at || Date.parse(row.expires_at) > Date.now()
}

export function mapUserSessionRow(row: UserSessionRow): UserSession {
  return {
    id: row.id,
    userId: row.user_id,
    organizationId: row.organization_id,
    deviceType: row.device_type || 'unknown',
    browser: row.browser || 'Unknown',
    os: row.os || 'Unknown',
    ipAddress: row.ip_address ?? undefined,
    locationCity: row.location_city ?? undefined,
    locationCountry: row.location_country ?? undefined,
    isActive: row.is_active,
    lastActiveAt: Date.parse(row.last_active_at),
    createdAt: Date.parse(row.created_at),
    expiresAt: toMilliseconds(row.expires_at),
    forceLogoutAt: toMilliseconds(row.force_logout_at),
    forceLogoutBy: row.force_logout_by ?? undefined,
    forceLogoutReason: row.force_logout_reason ?? undefined,
  }
}
