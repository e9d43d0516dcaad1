import type { GeoPoint } from './site'

export const LogEntryType = {
  CHAT: 'CHAT',
  SCAN: 'SCAN',
  ALERT: 'ALERT',
  INCIDENT: 'INCIDENT',
  SYSTEM: 'SYSTEM',
  IMAGE: 'IMAGE',
  ANALYSIS: 'ANALYSIS',
  OBSERVATION: 'OBSERVATION',
  PATROL_SUMMARY: 'PATROL_SUMMARY',
} as const
export type LogEntryType = (typeof LogEntryType)[keyof typeof LogEntryType]

/** `metadata.action` of the system entries that frame a patrol. */
export const PatrolLogAction = {
  PATROL_START: 'PATROL_START',
  PATROL_END: 'PATROL_END',
  PATROL_WALK_START: 'PATROL_WALK_START',
  PATROL_WALK_END: 'PATROL_WALK_END',
} as const
export type PatrolLogAction = (typeof PatrolLogAction)[keyof typeof PatrolLogAction]

/** Who sees a timeline entry. */
export const LogAudience = { OFFICER: 'officer', ADMIN: 'admin', BOTH: 'both', INTERNAL: 'internal' } as const
export type LogAudience = (typeof LogAudience)[keyof typeof LogAudience]

export const IncidentSeverity = { LOW: 'LOW', MEDIUM: 'MEDIUM', HIGH: 'HIGH', CRITICAL: 'CRITICAL' } as const
export type IncidentSeverity = (typeof IncidentSeverity)[keyof typeof IncidentSeverity]

export const IncidentCategory = {
  SECURITY: 'SECURITY',
  MEDICAL: 'MEDICAL',
  FIRE: 'FIRE',
  MAINTENANCE: 'MAINTENANCE',
  SAFETY: 'SAFETY',
  PROPERTY: 'PROPERTY',
  NOTICE: 'NOTICE',
  OTHER: 'OTHER',
} as const
export type IncidentCategory = (typeof IncidentCategory)[keyof typeof IncidentCategory]

/** One item of an officer's timeline; `timestamp` in milliseconds. */
export interface LogEntry {
  id: string
  timestamp: number
  type: LogEntryType
  content: string
  location?: GeoPoint
  metadata?: Record<string, unknown>
  audience?: LogAudience
  /** When the backend got it: later than its time where it waited on a phone. */
  receivedAt?: number
  /** What those at the site wrote after an incident. */
  laterNotes?: string
}

/** One scan of a checkpoint; `timestamp` in milliseconds. */
export interface CheckpointScan {
  id: string
  userId: string
  userName: string
  timestamp: number
  location: { lat: number; lng: number } | null
}
