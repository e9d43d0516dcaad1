import type { LogEntry } from './log'
import type { Checkpoint, GeoPoint } from './site'

export type ShiftReportStatus = 'COMPLETED' | 'PENDING' | 'INCIDENT_REVIEW'

/** How well a shift's data prove that the officer was on site and at work. */
export type VcTier = 'EXCELLENT' | 'GOOD' | 'WEAK' | 'UNVERIFIED'

/** Stored as it is with the report. A part is present only when its rule fired. */
export interface VcBreakdown {
  baseScore: number
  finalScore: number
  tier: VcTier
  noGpsSamples?: number
  weakGpsAccuracy?: number
  startVerificationFailed?: number
  inactivityGap?: number
  checkpointCoverage: number
  offlineWithEvidence?: number
  offlineNoEvidence?: number
  photoEvidence?: number
  voiceLogs?: number
  allCheckpoints?: number
  hardCapApplied?: 'START_FAIL' | 'NO_EVIDENCE'
  hardCapMax?: number
}

/** The record that closes an officer's shift; times in milliseconds. */
export interface ShiftReport {
  id: string
  guardId: string
  shiftId: string
  guardName: string
  date: number
  createdAt?: number
  /** Report Markdown. */
  summary: string
  /** How many entries its text was written from. */
  toldEntries?: number
  status: ShiftReportStatus
  complianceScore: number | null
  /** Which checkpoints were left out, and whether rounds were late. */
  roundsRemark?: string
  durationHours: number
  siteId?: string
  /** Of the client for whom the shift was worked; lists of a site's reports alone have it. */
  clientId?: string
  clientName?: string
  siteName?: string
  siteAddress?: string
  /** The site's, in which all times of the shift are told. */
  timezone?: string
  verificationConfidence: number | null
  vcTier: VcTier | null
  vcBreakdown: VcBreakdown | null
  shiftStartTime?: number
  shiftEndTime?: number
  handoffNotes?: string
  /** Absent: the note is for every incoming officer. */
  handoffToGuardId?: string
  handoffToGuardName?: string
  handoffAcknowledgedAt?: number
  /** ISO time by officer id. */
  handoffAcknowledgedBy?: Record<string, string>
  /** The report whose handoff this officer had acknowledged before the shift. */
  handoffFromReportId?: string
  endLocationVerified?: boolean
  /** Metres. */
  distanceFromSiteAtEnd?: number
  endLocation?: { lat: number; lng: number }
  /** Of incidents that have been deleted since: whether the office had looked at each. */
  wasReviewed?: boolean
  /** When the backend added what had come after the report. */
  renewedAt?: number
  isCorrected?: boolean
  correctedAt?: number
  correctedBy?: string
  originalShiftStartTime?: number
  originalShiftEndTime?: number
  correctionReason?: string
}

/** What closes a shift, as the end-of-shift sheet knows it. */
export interface SaveShiftReportParams {
  /** Older apps left reports without one. */
  shiftId?: string
  guardId: string
  guardName: string
  organizationId?: string
  siteId?: string
  siteName?: string
  siteAddress?: string
  clientName?: string
  summary: string
  /** Counts when the times do not give a duration. */
  durationHours: number
  complianceScore?: number
  status: ShiftReportStatus
  logs?: LogEntry[]
  locationPings?: GeoPoint[]
  checkpoints?: Checkpoint[]
  startVerificationPassed?: boolean
  startFallbackEvidence?: boolean
  shiftStartTime?: number
  shiftEndTime?: number
  /** The officer entered the end. */
  isEndStated?: boolean
  endLocationVerified?: boolean
  distanceFromSiteAtEnd?: number
  endLocation?: { lat: number; lng: number }
  handoffNotes?: string
  handoffToGuardId?: string
  handoffToGuardName?: string
  handoffFromReportId?: string
}
