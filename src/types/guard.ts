import type { ServiceResult } from './result'
import type { GeoPoint, Site } from './site'

/** An officer's live status. */
export const GuardStatus = {
  OFF_DUTY: 'OFF_DUTY',
  ON_PATROL: 'ON_PATROL',
  IDLE: 'IDLE',
  INCIDENT: 'INCIDENT',
} as const
export type GuardStatus = (typeof GuardStatus)[keyof typeof GuardStatus]
/** `INCIDENT` counts as on patrol wherever patrols are read or ended. */
export const ACTIVE_STATUSES: GuardStatus[] = [GuardStatus.ON_PATROL, GuardStatus.INCIDENT]

/** An officer on duty, as live views show them. */
export interface ActiveGuard {
  /** The officer's user id. */
  id: string
  name: string
  status: GuardStatus
  currentLocation?: GeoPoint
  /** Percent; null where the phone does not tell. */
  batteryLevel: number | null
  shiftStartTime?: number
  siteId?: string
  /** The site's name, which another client's may have, too. */
  assignedRoute: string
  profileImage?: string
  organizationId?: string
  /** `expiration` in milliseconds, 0 for none. */
  guardCard?: { expiration: number }
  scansToday?: number
  lastActivityTime?: number
  /** When the phone last told that the officer is there (ms). */
  heardAt?: number
}

export interface ActivePatrol {
  shiftId: string
  site: Site
  startTime: number
}

/** Where and since when (ms) somebody is on patrol. */
export interface OngoingPatrol {
  siteName: string | null
  startTime: number
}

export interface PatrolStartResult extends ServiceResult {
  startTime?: number
  /** Refused for a patrol that was begun on another device. */
  isOnPatrol?: boolean
}

export interface GuardStatusUpdateResult extends ServiceResult {
  /** Number of the attempt that ended the call, counting from 0. */
  retriedCount?: number
  /** What the backend said, where it was asked. */
  cause?: unknown
}

export interface PathPointsSaveResult {
  success: boolean
  savedCount: number
  failedCount: number
  /** The points not stored, in their given order. */
  failedPoints?: GeoPoint[]
  authError?: boolean
  /** What the backend said last, where it was asked. */
  error?: unknown
}

export interface OrphanCleanupResult {
  cleanedCount: number
  cleanedUserIds: string[]
}
