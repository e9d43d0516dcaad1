import type { AuditAction, AuditSeverity } from '../../../types/audit'
import { formatReportDateTime } from '../../../utils/reports/reportDateTime'
import type { BadgeVariant } from '../../ui/Badge'

/** The actions of the filter; `formatAuditAction` names them. */
export const AUDIT_ACTION_GROUPS: { key: string; heading: string; actions: AuditAction[] }[] = [
  {
    key: 'user',
    heading: 'User Actions',
    actions: [
      'user_created',
      'user_updated',
      'user_deactivated',
      'user_reactivated',
      'user_deleted',
      'role_changed',
      'user_invited',
      'invite_accepted',
      'guard_card_updated',
      'password_changed',
    ],
  },
  {
    key: 'site',
    heading: 'Site Actions',
    actions: [
      'site_created',
      'site_updated',
      'site_location_updated',
      'site_deleted',
      'checkpoint_created',
      'checkpoint_updated',
      'checkpoint_deleted',
      'client_created',
      'client_updated',
      'client_deleted',
    ],
  },
  {
    key: 'patrol',
    heading: 'Patrol Actions',
    actions: ['patrol_ended', 'silence_answered', 'shift_ended_off_site'],
  },
  {
    key: 'record',
    heading: 'Record Actions',
    actions: ['record_changed', 'record_deleted', 'data_exported', 'data_deleted', 'bulk_delete'],
  },
  {
    key: 'report',
    heading: 'Report Actions',
    actions: ['report_shared', 'report_sharing_stopped', 'report_mailed', 'shift_report_corrected'],
  },
  {
    key: 'session',
    heading: 'Session Actions',
    actions: ['session_force_logout', 'session_timeout', 'login_success', 'logout', 'login_failed'],
  },
  {
    key: 'settings',
    heading: 'Settings Actions',
    actions: [
      'settings_updated',
      'data_retention_policy_changed',
      'scheduled_report_created',
      'scheduled_report_updated',
      'scheduled_report_deleted',
    ],
  },
]

export const AUDIT_RESOURCE_TYPE_LABELS: Record<string, string> = {
  user: 'User',
  site: 'Site',
  checkpoint: 'Checkpoint',
  client: 'Client',
  authentication: 'Sign-In',
  session: 'Session',
  alert: 'Alert',
  session_settings: 'Session Settings',
  data_retention_settings: 'Data Retention',
  organization: 'Organization',
  shift: 'Shift',
  shift_report: 'Shift Report',
  site_report: 'Site Report',
  log_entry: 'Timeline Entry',
  time_log: 'Hours',
  guard_card: 'Guard Card',
  scheduled_report: 'Email Report',
  data_cleanup: 'Data Cleanup',
  user_data: 'User Data',
  gdpr_ccpa_request: 'GDPR/CCPA Request',
}

export const SEVERITY_VARIANTS: Record<AuditSeverity, BadgeVariant> = {
  critical: 'danger',
  high: 'warning',
  medium: 'info',
  low: 'neutral',
}

/** "Dec 9, 2026, 4:05:09 PM". */
export function formatAuditTime(time: string | number): string {
  return formatReportDateTime(time, { second: '2-digit' })
}
