export type GpsSignalState =
  | 'initializing'
  | 'acquiring'
  | 'locked'
  | 'weak_signal'
  | 'stale'
  | 'timeout'
  | 'permission_denied'
  | 'unavailable'
  | 'error'

/** An accepted fix; `timestamp` is when it was received. */
export interface GpsFix {
  lat: number
  lng: number
  /** Metres. */
  accuracy: number
  timestamp: number
}

/** What a map tells its owner about the device's position. */
export interface GpsStatusUpdate {
  status: GpsSignalState
  location: GpsFix | null
  accuracy: number | null
  error: string | null
}

/** Whether the officer may start a patrol at the chosen site, and why. */
export interface PatrolLocationCheck {
  status: GpsSignalState
  location: GpsFix | null
  accuracy: number | null
  distanceToSite: number | null
  isOnSite: boolean
  canStartPatrol: boolean
  needsIndoorOverride: boolean
  siteLocationValid: boolean
  /** The officer confirmed being on site where GPS could not tell; the start counts as an override. */
  isConfirmedByHand: boolean
}
