import type { AuditAction, AuditSeverity } from '../../../types/audit'
import { formatReportDateTime } from '../../../utils/reports/reportDateTime'
import type { BadgeVariant } from '../../ui/Badge'

/** The actions of the filter; `formatAuditAction` names them. */
export const AUDIT_ACTION_GROUPS: { key: string; heading: string; actions: AuditAction[] }[] = [
  {
    key: 'user',
    heading: 'User Actions',
    actions: ['user_created', 'user_updated', 'user_deleted', 'role_changed', 'user_invited'],
  },
  {
    key: 'site',
    heading: 'Site Actions',
    actions: [
      'site_created',
      'site_updated',
      'site_deleted',
      'checkpoint_created',
      'checkpoint_updated',
      'checkpoint_deleted',
    ],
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
