import type { IncidentCategory } from './log'

export const AdminAlertType = {
  LOCATION_MISMATCH: 'LOCATION_MISMATCH',
  SHIFT_ENDED_OFF_SITE: 'SHIFT_ENDED_OFF_SITE',
  CREDENTIAL_EXPIRING: 'CREDENTIAL_EXPIRING',
  CREDENTIAL_REVIEW: 'CREDENTIAL_REVIEW',
  EMERGENCY: 'EMERGENCY',
  GUARD_UNRESPONSIVE: 'GUARD_UNRESPONSIVE',
  GUARD_HEARD_AGAIN: 'GUARD_HEARD_AGAIN',
  MISSED_CHECKPOINT: 'MISSED_CHECKPOINT',
  GPS_OVERRIDE: 'GPS_OVERRIDE',
  MISSED_SCAN: 'MISSED_SCAN',
  HEARTBEAT_FAILURE: 'HEARTBEAT_FAILURE',
  SHIFT_EXTENDED: 'SHIFT_EXTENDED',
  PAYROLL_STOPPED: 'PAYROLL_STOPPED',
  REPORT_UNDELIVERED: 'REPORT_UNDELIVERED',
} as const
/** Severe incidents raise an alert named after their category. */
export type AdminAlertType = (typeof AdminAlertType)[keyof typeof AdminAlertType] | IncidentCategory

/** An alert to raise. */
export interface NewAdminAlert {
  /** Follows from what the alert is about where that may be noticed twice: the second time changes nothing. */
  id?: string
  type: AdminAlertType
  /** Begins with who and where: on a phone's locked screen it is all there is. */
  details: string
  /** Who hears nothing of it. */
  officerId?: string
  organizationId?: string
  /** Milliseconds; now without it. */
  occurredAt?: number
  metadata?: Record<string, unknown>
}

/** An alert in this browser's list, which administrators are shown. */
export interface AdminAlert {
  id: string
  type: AdminAlertType
  details: string
  officer_id: string
  organization_id?: string
  metadata?: Record<string, unknown>
  /** Seen in this browser, or answered. */
  read: boolean
  /** Milliseconds: a silent phone that was closed here comes up again, for nobody has found its officer. */
  hiddenUntil?: number
  /** When it arrived: milliseconds, or an ISO text. */
  timestamp: number | string
  created_at?: string
  /** When it happened (ms), where the officer's phone has told: it may have been without a network. */
  occurredAt?: number
  /** An alert without it is active. */
  status?: 'active' | 'acknowledged'
  answer?: AlertAnswer
}

/** The administrator who has taken a call on, for all. */
export interface AlertAnswer {
  userId: string
  name: string
  /** Milliseconds. */
  time: number
}

export interface CredentialExpirations {
  expiring: number
  expired: number
  /** What there is to say of the first one. */
  mostUrgent?: string
  /** What there is to say of other certificates. */
  certificates?: string
  /** Whether one of these has run out, or will within days. */
  isUrgent?: boolean
}
