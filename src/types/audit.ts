export type AuditAction =
  | 'user_created'
  | 'user_updated'
  | 'user_deleted'
  | 'user_deactivated'
  | 'user_reactivated'
  | 'role_changed'
  | 'user_invited'
  | 'site_created'
  | 'site_updated'
  | 'site_location_updated'
  | 'site_deleted'
  | 'checkpoint_created'
  | 'checkpoint_updated'
  | 'checkpoint_deleted'
  | 'client_created'
  | 'client_updated'
  | 'client_deleted'
  | 'logout'
  | 'session_force_logout'
  | 'session_timeout'
  | 'settings_updated'
  | 'data_retention_policy_changed'
  | 'scheduled_report_created'
  | 'scheduled_report_updated'
  | 'scheduled_report_deleted'
  | 'login_success'
  | 'login_failed'
  | 'password_changed'
  | 'mfa_enabled'
  | 'mfa_disabled'
  | 'data_exported'
  | 'data_deleted'
  | 'bulk_delete'
  | 'patrol_ended'
  | 'silence_answered'
  | 'shift_ended_off_site'
  | 'shift_report_corrected'
  | 'report_shared'
  | 'report_sharing_stopped'
  | 'report_mailed'
  | 'record_changed'
  | 'record_deleted'
  | 'guard_card_updated'
  | 'invite_accepted'
  | 'organization_deleted'
  | 'password_reset_requested'

export type AuditSeverity = 'critical' | 'high' | 'medium' | 'low'

/** Field name to its value before and after. */
export type AuditChanges = Record<string, { old?: unknown; new?: unknown }>

/** An event as the services report it. */
export interface AuditEvent {
  /** The organisation whose trail receives the event. */
  organizationId: string
  actorId: string
  action: AuditAction
  /** Kind of thing acted on, such as "user", "site" or "shift_report". */
  resourceType: string
  resourceId?: string
  /** The resource's display name at the time. */
  resourceName?: string
  changes?: AuditChanges
  metadata?: Record<string, unknown>
}

/** An event as the trail keeps it. */
export interface AuditLog {
  id: string
  organizationId: string
  actorId: string | null
  actorEmail: string | null
  actorRole: string | null
  /** An `AuditAction`, or a code that only the backend knows. */
  action: string
  resourceType: string
  resourceId: string | null
  resourceName: string | null
  changes: AuditChanges
  metadata: Record<string, unknown>
  ipAddress: string | null
  userAgent: string | null
  /** Milliseconds. */
  createdAt: number
}

export interface AuditLogFilters {
  action?: string
  resourceType?: string
  actorId?: string
  startDate?: Date
  endDate?: Date
  /** Sought in the resource's name and the actor's e-mail address. */
  search?: string
}

export interface AuditStats {
  totalActions: number
  actionsByType: Record<string, number>
  /** The ten most active administrators, most active first. */
  actionsByUser: { userId: string; email: string; count: number }[]
  /** The ten newest events, whatever their age. */
  recentActivity: AuditLog[]
}
