// Lengths of shifts are in hours, dates are texts such as "2026-01-31".

export interface HoursTrackingData {
  totalHours: number
  totalShifts: number
  avgShiftDuration: number
  byOfficer: OfficerHours[]
  bySite: SiteHours[]
}

export interface OfficerHours {
  officerId: string
  officerName: string
  avatar?: string
  totalHours: number
  shiftCount: number
  avgShiftDuration: number
  sites: { siteId: string; siteName: string; hours: number }[]
  lastShiftDate: string | null
}

export interface SiteHours {
  siteId: string
  siteName: string
  totalHours: number
  shiftCount: number
  avgShiftDuration: number
  officers: { officerId: string; officerName: string; hours: number }[]
}

/** Counts shift reports, whatever the names of the last two say: those with a score, and those with 80 or more. */
export interface ComplianceTrendPoint {
  date: string
  complianceRate: number
  totalCheckpoints: number
  compliantCheckpoints: number
}

export interface SitePatrolDurationStats {
  siteId: string
  siteName: string
  avgDurationHours: number
  totalPatrols: number
  minDuration: number
  maxDuration: number
}

export interface IncidentHeatmapDay {
  date: string
  count: number
  severity: { low: number; medium: number; high: number; critical: number }
}

export interface GuardPerformanceScore {
  guardId: string
  guardName: string
  avatar?: string
  totalShifts: number
  /** None of whoever only guards posts without checkpoints. */
  avgComplianceScore: number | null
  ratedShifts: number
  totalIncidents: number
  avgPatrolDuration: number
  checkpointsScanned: number
  lastActiveDate: string | null
}

export interface AnalyticsSummary {
  totalPatrols: number
  avgComplianceRate: number
  totalIncidents: number
  activeGuards: number
  /** All sites, whatever the period. */
  totalSites: number
  avgPatrolDuration: number
}

export interface SiteComplianceCertificateData {
  siteName: string
  clientName: string
  address: string
  avgComplianceScore: number
  totalPatrols: number
  totalCheckpoints: number
  checkpointScans: number
  incidentCount: number
  periodStart: string
  periodEnd: string
}
