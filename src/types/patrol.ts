import type { Site } from './site'

/** What the patrol set-up knows about the officer's position when a patrol starts. */
export interface PatrolStartOptions {
  guardLocation: { lat: number; lng: number } | null
  /** The officer confirmed the location by hand. */
  overrideUsed: boolean
  reason: 'OFF_SITE' | 'INDOOR' | 'WEAK_GPS' | null
  /** Metres. */
  distanceToSite?: number
  accuracy?: number
}

/** Tells the officer why a patrol is gone from the screen. */
export interface ClearPatrolOptions {
  showToast?: boolean
  toastTitle?: string
  toastMessage?: string
}

export interface PatrolContextValue {
  /** The site being patrolled; a patrol is active while it is set. */
  activeSite: Site | null
  shiftStartTime: number | null
  shiftId: string | null
  isStartingPatrol: boolean
  isEndingShift: boolean
  isSessionRestored: boolean
  startPatrol: (site: Site, options?: PatrolStartOptions) => Promise<boolean>
  endShift: () => Promise<boolean>
  restoreSession: () => Promise<void>
  clearPatrolSession: (options?: ClearPatrolOptions) => void
}
