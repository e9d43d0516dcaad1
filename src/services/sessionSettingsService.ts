import { createLogger } from '../config/logger'
import type { SessionSettings } from '../types/session'
import { ValidationError } from '../utils/errors'
import { logAuditEvent } from './auditService'
import { expectChange, readAnswer, retryChange } from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'

const logger = createLogger('SessionService')

export const DEFAULT_SESSION_SETTINGS: SessionSettings = {
  sessionTimeoutMinutes: 480,
  idleTimeoutMinutes: 60,
  maxSessionsPerUser: 5,
  requireLogoutOnClose: false,
}

const LIMITS = [
  { field: 'sessionTimeoutMinutes', label: 'Session timeout', lowest: 30, highest: 10_080, unit: ' minutes' },
  { field: 'idleTimeoutMinutes', label: 'Idle timeout', lowest: 5, highest: 1440, unit: ' minutes' },
  { field: 'maxSessionsPerUser', label: 'Maximum sessions per user', lowest: 1, highest: 20, unit: '' },
] as const

/** As the organisation's row keeps them; older records have the names of `SessionSettings`. */
export interface StoredSessionSettings extends Partial<SessionSettings> {
  session_timeout_minutes?: number
  idle_timeout_minutes?: number
  max_sessions_per_user?: number
  require_logout_on_close?: boolean
}

/** The organisation's policy; the defaults where none is stored or it cannot be read. */
export async function getSessionSettings(organizationId: string): Promise<SessionSettings> {
  return readSessionSettings(organizationId).catch(() => DEFAULT_SESSION_SETTINGS)
}

/** The same for whoever changes the policy: defaults shown after a failed read would be saved over what is stored. */
export async function readSessionSettings(organizationId: string): Promise<SessionSettings> {
  return toSessionSettings(await readStoredSessionSettings(organizationId))
}

export async function updateSessionSettings(
  organizationId: string,
  changes: Partial<SessionSettings>,
  actorId: string,
): Promise<void> {
  const client = requireBackendClient()
  try {
    const before = await readSessionSettings(organizationId)
    const after: SessionSettings = {
      sessionTimeoutMinutes: changes.sessionTimeoutMinutes ?? before.sessionTimeoutMinutes,
      idleTimeoutMinutes: changes.idleTimeoutMinutes ?? before.idleTimeoutMinutes,
      maxSessionsPerUser: changes.maxSessionsPerUser ?? before.maxSessionsPerUser,
      requireLogoutOnClose: changes.requireLogoutOnClose ?? before.requireLogoutOnClose,
    }
    checkLimits(after)
    const stored: StoredSessionSettings = {
      session_timeout_minutes: after.sessionTimeoutMinutes,
      idle_timeout_minutes: after.idleTimeoutMinutes,
      max_sessions_per_user: after.maxSessionsPerUser,
      require_logout_on_close: after.requireLogoutOnClose,
    }
    // Without an answer the change might stand without its entry in the audit trail.
    await retryChange(() =>
      expectChange(
        client.from('organizations').update({ session_settings: stored }, { count: 'exact' }).eq('id', organizationId),
      ),
    )
    void logAuditEvent({
      organizationId,
      actorId,
      action: 'settings_updated',
      resourceType: 'session_settings',
      changes: {
        sessionTimeoutMinutes: { old: before.sessionTimeoutMinutes, new: after.sessionTimeoutMinutes },
        idleTimeoutMinutes: { old: before.idleTimeoutMinutes, new: after.idleTimeoutMinutes },
      },
    })
  } catch (error) {
    logger.error('Error updating session settings:', error)
    throw error
  }
}

/** Empty for an organisation without a policy; throws when it cannot be read. */
export async function readStoredSessionSettings(organizationId: string): Promise<StoredSessionSettings> {
  const organizations = requireBackendClient().from('organizations')
  const row = await readAnswer<{ session_settings: StoredSessionSettings | null } | null>(
    organizations.select('session_settings').eq('id', organizationId).maybeSingle(),
  )
  return row?.session_settings ?? {}
}

function toSessionSettings(stored: StoredSessionSettings): SessionSettings {
  return {
    sessionTimeoutMinutes: stored.session_timeout_minutes || DEFAULT_SESSION_SETTINGS.sessionTimeoutMinutes,
    idleTimeoutMinutes: stored.idle_timeout_minutes || DEFAULT_SESSION_SETTINGS.idleTimeoutMinutes,
    maxSessionsPerUser: stored.max_sessions_per_user || DEFAULT_SESSION_SETTINGS.maxSessionsPerUser,
    requireLogoutOnClose: stored.require_logout_on_close || DEFAULT_SESSION_SETTINGS.requireLogoutOnClose,
  }
}

function checkLimits(settings: SessionSettings): void {
  for (const { field, label, lowest, highest, unit } of LIMITS) {
    const value = settings[field]
    if (!Number.isInteger(value) || value < lowest || value > highest) {
      throw new ValidationError(`${label} must be between ${lowest} and ${highest}${unit}`, label)
    }
  }
}
