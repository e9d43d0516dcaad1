import type { LogAudience, LogEntryType } from './log'
import type { ShiftReport } from './shiftReport'

export interface SiteFieldEvent {
  id: string
  timestamp: number
  type: LogEntryType
  content: string
  guardId: string
  guardName: string
  audience: LogAudience
  metadata: Record<string, unknown> | null
  location: { lat: number; lng: number } | null
  shiftId: string
  /** Date key of the day on which its shift began. */
  date: string
}

export interface FieldEventsByType {
  scans: SiteFieldEvent[]
  incidents: SiteFieldEvent[]
  observations: SiteFieldEvent[]
  alerts: SiteFieldEvent[]
  images: SiteFieldEvent[]
  analyses: SiteFieldEvent[]
  system: SiteFieldEvent[]
  other: SiteFieldEvent[]
}

export interface SiteOfficerSummary {
  id: string
  name: string
  shifts: number
  hours: number
  /** Shifts with a compliance score. */
  rated: number
  /** Null for somebody whose first shift is still under way. */
  avgCompliance: number | null
}

export interface OfficerFieldEventSummary {
  guardId: string
  guardName: string
  totalEvents: number
  scans: number
  incidents: number
  observations: number
  alerts: number
  images: number
}

export interface SiteShiftTimelineEntry {
  reportId: string
  guardId: string
  guardName: string
  startTime: number | null
  endTime: number | null
  durationHours: number
  complianceScore: number | null
  roundsRemark?: string
  hasHandoff: boolean
  handoffTo?: string
  isCorrected: boolean
}

export interface OverlappingShift {
  reportId1: string
  guardName1: string
  startTime1: number
  endTime1: number
  reportId2: string
  guardName2: string
  startTime2: number
  endTime2: number
  overlapStart: number
  overlapEnd: number
  overlapMinutes: number
}

/** A stretch without anybody on site, between two shifts. */
export interface CoverageGap {
  gapStart: number
  gapEnd: number
  gapMinutes: number
  precedingReportId: string
  precedingGuardName: string
  followingReportId: string
  followingGuardName: string
}

export interface SiteDayBreakdown {
  /** Date key, "2026-03-01". */
  date: string
  shifts: number
  hours: number
  officers: string[]
  shiftTimeline: SiteShiftTimelineEntry[]
  hasOverlap: boolean
  hasGap: boolean
  gapMinutes: number
  fieldEvents: SiteFieldEvent[]
  fieldEventsByType: FieldEventsByType
}

/** What one site's client is told of a range of days: all shifts that began on them, with all that they hold. */
export interface SiteReportSummary {
  siteId: string
  siteName: string
  siteAddress?: string
  clientName?: string
  /** Earlier clients, whose shifts of these days are left out; for the office alone. */
  otherClients: string[]
  startDate: Date
  endDate: Date
  totalShifts: number
  totalHours: number
  /** None at a post without checkpoints. */
  averageComplianceScore: number | null
  totalIncidents: number
  officersWorked: SiteOfficerSummary[]
  dailyBreakdown: SiteDayBreakdown[]
  reports: ShiftReport[]
  fieldEvents: SiteFieldEvent[]
  fieldEventsByType: FieldEventsByType
  officerFieldEventSummaries: OfficerFieldEventSummary[]
  totalScans: number
  totalObservations: number
  totalAlerts: number
  /** Photos of all entries, those of incidents and check-ins too. */
  totalImages: number
  coverageAnalysis: {
    overlappingShifts: OverlappingShift[]
    coverageGaps: CoverageGap[]
    totalGapMinutes: number
    hasOverlaps: boolean
    hasGaps: boolean
  }
  incompleteShiftWarnings: string[]
}
