import type { ActiveGuard } from './guard'
import type { GeoPoint, Site } from './site'

/** What the patrol set-up knows about the officer's position when a patrol starts. */
export interface PatrolStartOptions {
  guardLocation: { lat: number; lng: number } | null
  /** The officer confirmed the location by hand. */
  overrideUsed: boolean
  reason: 'OFF_SITE' | 'INDOOR' | 'WEAK_GPS' | null
  /** Metres. */
  distanceToSite?: number
  accuracy?: number
  /** The phone has not told its place for minutes. */
  isPlaceOld?: boolean
}

/** How an officer has ended the shift. */
export interface ShiftEnd {
  /** Milliseconds. */
  at: number
  /** Its report waits for a network, and ends it on the backend. */
  isReportWaiting?: boolean
  /** The one whose end was confirmed: this device may have learnt since that it was over, or that the next one runs. */
  watch?: { site: Site; shiftStartTime: number; shiftId: string }
}

/** Tells the officer why a patrol is gone from the screen. */
export interface ClearPatrolOptions {
  /** Not by the officer. */
  isUnexpected?: boolean
  /** For its length: nobody may have been there for hours. */
  wasLocked?: boolean
  showToast?: boolean
  toastTitle?: string
  toastMessage?: string
}

export interface PatrolContextValue {
  /** The site being patrolled; a patrol is active while it is set. */
  activeSite: Site | null
  shiftStartTime: number | null
  shiftId: string | null
  /**
   * Whether the officer patrols with this device: the patrol was begun on it, or something scanned or written since. A
   * laptop at home knows of the patrol too, but must not tell its own place as that of the phone, nor hide its silence.
   */
  isHere: boolean
  isStartingPatrol: boolean
  isEndingShift: boolean
  isSessionRestored: boolean
  startPatrol: (site: Site, options?: PatrolStartOptions) => Promise<boolean>
  endShift: (end?: ShiftEnd) => Promise<boolean>
  restoreSession: () => Promise<void>
  /** Somebody works with the patrol on this device. */
  takeUpPatrol: (shiftId: string) => void
  /** Drops the patrol on this device alone. */
  clearPatrolSession: (options?: ClearPatrolOptions) => void
  /** While a sheet is open for writing, a patrol that was ended elsewhere stays on this device for some minutes. */
  setWriting: (isWriting: boolean) => void
  /** Notes a scan on the active site, so that it outlives a reload also before it is sent; `scannedAt` in milliseconds. */
  persistCheckpointLastScanned: (siteId: string, checkpointId: string, scannedAt: number) => void
  closeSiteNews: () => void
}

/** Where a fix lies in relation to a site; all lengths in metres. */
export interface SiteVerification {
  distanceMeters: number
  /** The distance less the fix's accuracy. */
  effectiveDistanceMeters: number
  geofenceRadiusMeters: number
  geofenceBufferMeters: number
  isOnSite: boolean
  isOffSite: boolean
  /** Off site by a fix that is good enough to tell administrators. */
  alertEligible: boolean
}

export type ManualCheckInResult =
  | {
      success: true
      location: GeoPoint
      distanceToSite?: number
      accuracyWarning: boolean
      offSiteWarning: boolean
      siteRadiusMeters?: number
    }
  | { success: false; error: string }

/** How long the shift has run against its limits. */
export interface ShiftLimits {
  softLimitMinutes: number
  hardLimitMinutes: number
  elapsedMinutes: number
  isLocked: boolean
  /** Milliseconds. */
  lockedAt: number | null
  lockedReason: string | null
  isWarning: boolean
  isOvertime: boolean
  /** End of an extension (ms). */
  overrideUntil: number | null
}

export type GuardCardGateStatus = 'MISSING' | 'REJECTED' | 'PENDING' | 'EXPIRED' | 'EXPIRING' | 'ACTIVE'

/** Whether an officer's licence allows a patrol. */
export interface GuardCardEligibility {
  status: GuardCardGateStatus
  canStartPatrol: boolean
  /** Whole days; 0 on the day of expiry. */
  daysUntilExpiry?: number
  /** Absent when there is nothing to say. */
  message?: string
}

/** The officer as the live map of the own patrol shows them. */
export interface SelfGuardMarker extends ActiveGuard {
  /** Oldest point first. */
  path: GeoPoint[]
}
