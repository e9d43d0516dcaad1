import { createLogger } from '../config/logger'
import type { AuditAction, AuditChanges, AuditEvent } from '../types/audit'
import { backendClient } from './backendClient'

const logger = createLogger('AuditService')

/** Writes one event to the organisation's trail. Never fails, so callers need not wait for it. */
export async function logAuditEvent(event: AuditEvent): Promise<void> {
  if (!backendClient) {
    logger.warn('Backend not configured: audit entry skipped')
    return
  }
  try {
    const { error } = await backendClient.rpc('log_audit_event', {
      p_organization_id: event.organizationId,
      p_actor_id: event.actorId,
      p_action: event.action,
      p_resource_type: event.resourceType,
      p_resource_id: event.resourceId || null,
      p_resource_name: event.resourceName || null,
      p_changes: event.changes ?? {},
      p_metadata: event.metadata ?? {},
      p_ip_address: null,
      p_user_agent: globalThis.navigator?.userAgent ?? null,
    })
    if (error) logger.error('Error logging audit event:', error)
  } catch (error) {
    logger.error('Failed to log audit event:', error)
  }
}

/** For services that may not know who acts, or for which organisation: without either, nothing is written. */
export function logAttributedEvent(
  event: Omit<AuditEvent, 'actorId' | 'organizationId'> & { actorId?: string; organizationId?: string | null },
): void {
  const { actorId, organizationId } = event
  if (actorId && organizationId) void logAuditEvent({ ...event, actorId, organizationId })
}

/** The listed fields whose value differs, compared by their JSON text. */
export function computeChanges<Row extends object>(
  before: Partial<Row> | null | undefined,
  after: Partial<Row>,
  fields: readonly (keyof Row & string)[],
): AuditChanges {
  const changed = fields.filter((field) => JSON.stringify(before?.[field]) !== JSON.stringify(after[field]))
  return Object.fromEntries(changed.map((field) => [field, { old: before?.[field], new: after[field] }]))
}

interface Account {
  organizationId: string
  userId: string
  userName: string
}

export function logPasswordChanged({ changedBy, ...account }: Account & { changedBy: string }): Promise<void> {
  return logAuthenticationChange('password_changed', account, { changedBy })
}

export function logMfaEnabled({ factorType, ...account }: Account & { factorType: string }): Promise<void> {
  return logAuthenticationChange('mfa_enabled', account, { factorType })
}

export function logMfaDisabled({ disabledBy, ...account }: Account & { disabledBy: string }): Promise<void> {
  return logAuthenticationChange('mfa_disabled', account, { disabledBy })
}

function logAuthenticationChange(
  action: AuditAction,
  { organizationId, userId, userName }: Account,
  details: Record<string, string>,
): Promise<void> {
  return logAuditEvent({
    organizationId,
    actorId: userId,
    action,
    resourceType: 'authentication',
    resourceId: userId,
    resourceName: userName,
    metadata: { ...details, timestamp: new Date().toISOString() },
  })
}
