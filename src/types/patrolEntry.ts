import type { IncidentCategory, IncidentSeverity, LogEntryType } from './log'
import type { ShiftEventType } from './shift'
import type { GeoPoint } from './site'

/** Whose record an entry enters. */
export interface PatrolReference {
  userId: string
  siteId: string
  organizationId?: string
  shiftId: string
}

/** The event that tells an entry's action in the shift's record. */
export interface EntryEvent {
  type: ShiftEventType
  content: string
  metadata: Record<string, unknown>
}

/** Where an entry went: to the backend, or to the device's queue, there perhaps until somebody signs in again. */
export type EntryFate = 'stored' | 'waiting' | 'signedOut'

/** How far from a checkpoint it was scanned. */
export interface ScanVerification {
  verified: boolean
  /** −1 when no distance could be measured. */
  distanceMeters: number
  /** Metres. */
  gpsAccuracy: number | null
  withinRange: boolean
  message: string
}

/** What the incident form hands in. Photos and videos are storage paths or addresses. */
export interface IncidentSubmission {
  category: IncidentCategory
  severity: IncidentSeverity
  description: string
  actionTaken: string
  photos: string[]
  videos: string[]
  /** Evidence that could not go up yet: photos as data URLs, videos as files. */
  waitingFiles?: (string | Blob)[]
}

/** The position of a check-in that waits for its notes. */
export interface PendingCheckInLocation extends GeoPoint {
  distanceToSite?: number
  accuracyWarning: boolean
  offSiteWarning: boolean
  siteRadiusMeters?: number
}

/** How far the recording of photos and videos is. */
export type MediaStage = 'uploading' | 'analyzing' | 'responding'

/** A round of the site within a shift. */
export interface PatrolWalk {
  id: string
  /** Of the one entry that tells of its end, however many pages have seen that. */
  summaryId?: string
  shiftId: string
  /** Milliseconds. */
  startTime: number
  status: 'active' | 'completed'
  /** Once it has ended. */
  eventDetails: { type: LogEntryType; content: string; timestamp: number }[]
  endTime?: number
  summary?: string
}
