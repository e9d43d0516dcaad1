import type { ShiftReport } from '../../types/shiftReport'
import type {
  FieldEventsByType,
  OfficerFieldEventSummary,
  SiteDayBreakdown,
  SiteFieldEvent,
  SiteOfficerSummary,
  SiteReportSummary,
  SiteShiftTimelineEntry,
} from '../../types/siteReport'
import { groupBy } from '../groupBy'
import { toLocalDateKey } from './reportDateTime'
import {
  buildIncompleteShiftWarnings,
  detectCoverageGaps,
  detectOverlappingShifts,
  reportDurationHours,
  roundToTenth,
} from './shiftCoverage'

export interface SiteReportRange {
  siteId: string
  startDate: Date
  endDate: Date
}

/** Puts a site report together from the range's shift reports, oldest first, and its timeline entries. */
export function buildSiteReport(
  { siteId, startDate, endDate }: SiteReportRange,
  reports: [ShiftReport, ...ShiftReport[]],
  fieldEvents: SiteFieldEvent[],
): SiteReportSummary {
  const [oldest] = reports
  const fieldEventsByType = groupFieldEventsByType(fieldEvents)
  const overlappingShifts = detectOverlappingShifts(reports)
  const coverageGaps = detectCoverageGaps(reports)
  const inReviewCount = reports.filter(({ status }) => status === 'INCIDENT_REVIEW').length
  return {
    siteId,
    siteName: oldest.siteName ?? 'Unknown Site',
    siteAddress: oldest.siteAddress,
    clientName: oldest.clientName,
    startDate,
    endDate,
    totalShifts: reports.length,
    totalHours: roundToTenth(sumHours(reports)),
    averageComplianceScore: averageCompliance(reports),
    totalIncidents: fieldEventsByType.incidents.length || inReviewCount,
    officersWorked: summarizeOfficers(reports),
    dailyBreakdown: buildDays(reports, fieldEvents),
    reports,
    fieldEvents,
    fieldEventsByType,
    officerFieldEventSummaries: summarizeOfficerFieldEvents(fieldEvents),
    totalScans: fieldEventsByType.scans.length,
    totalObservations: fieldEventsByType.observations.length,
    totalAlerts: fieldEventsByType.alerts.length,
    totalImages: fieldEventsByType.images.length,
    coverageAnalysis: {
      overlappingShifts,
      coverageGaps,
      totalGapMinutes: sumGapMinutes(coverageGaps),
      hasOverlaps: overlappingShifts.length > 0,
      hasGaps: coverageGaps.length > 0,
    },
    incompleteShiftWarnings: buildIncompleteShiftWarnings(reports),
  }
}

const GROUPS: Record<string, keyof FieldEventsByType> = {
  SCAN: 'scans',
  INCIDENT: 'incidents',
  OBSERVATION: 'observations',
  ALERT: 'alerts',
  IMAGE: 'images',
  ANALYSIS: 'analyses',
  SYSTEM: 'system',
}

export function groupFieldEventsByType(events: SiteFieldEvent[]): FieldEventsByType {
  const groups: FieldEventsByType = {
    scans: [],
    incidents: [],
    observations: [],
    alerts: [],
    images: [],
    analyses: [],
    system: [],
    other: [],
  }
  for (const event of events) groups[GROUPS[event.type] ?? 'other'].push(event)
  return groups
}

export function summarizeOfficerFieldEvents(events: SiteFieldEvent[]): OfficerFieldEventSummary[] {
  return [...groupBy(events, ({ guardId }) => guardId)]
    .map(([guardId, own]) => {
      const { scans, incidents, observations, alerts, images } = groupFieldEventsByType(own)
      return {
        guardId,
        guardName: own[0]?.guardName ?? '',
        totalEvents: own.length,
        scans: scans.length,
        incidents: incidents.length,
        observations: observations.length,
        alerts: alerts.length,
        images: images.length,
      }
    })
    .sort((one, other) => other.totalEvents - one.totalEvents)
}

function summarizeOfficers(reports: ShiftReport[]): SiteOfficerSummary[] {
  return [...groupBy(reports, ({ guardId }) => guardId)]
    .map(([id, own]) => ({
      id,
      name: own[0]?.guardName ?? '',
      shifts: own.length,
      hours: roundToTenth(sumHours(own)),
      avgCompliance: averageCompliance(own),
    }))
    .sort((one, other) => other.hours - one.hours)
}

function buildDays(reports: ShiftReport[], fieldEvents: SiteFieldEvent[]): SiteDayBreakdown[] {
  const reportsByDay = groupBy(reports, ({ date }) => toLocalDateKey(date))
  const eventsByDay = groupBy(fieldEvents, ({ timestamp }) => toLocalDateKey(timestamp))
  return [...new Set([...reportsByDay.keys(), ...eventsByDay.keys()])]
    .sort()
    .map((date) => buildDay(date, reportsByDay.get(date) ?? [], eventsByDay.get(date) ?? []))
}

function buildDay(date: string, reports: ShiftReport[], events: SiteFieldEvent[]): SiteDayBreakdown {
  const fieldEvents = events.toSorted(
    (one, other) => one.timestamp - other.timestamp || one.guardName.localeCompare(other.guardName),
  )
  // A day without shifts still names who left entries on it.
  const officers = new Set((reports.length > 0 ? reports : events).map(({ guardName }) => guardName))
  const gaps = detectCoverageGaps(reports)
  return {
    date,
    shifts: reports.length,
    hours: roundToTenth(sumHours(reports)),
    officers: [...officers].sort((one, other) => one.localeCompare(other)),
    shiftTimeline: reports.map(describeShift).sort(compareShifts),
    hasOverlap: detectOverlappingShifts(reports).length > 0,
    hasGap: gaps.length > 0,
    gapMinutes: sumGapMinutes(gaps),
    fieldEvents,
    fieldEventsByType: groupFieldEventsByType(fieldEvents),
  }
}

function describeShift(report: ShiftReport): SiteShiftTimelineEntry {
  return {
    reportId: report.id,
    guardId: report.guardId,
    guardName: report.guardName,
    startTime: report.shiftStartTime ?? null,
    endTime: report.shiftEndTime ?? null,
    durationHours: roundToTenth(reportDurationHours(report)),
    complianceScore: report.complianceScore ?? 0,
    hasHandoff: Boolean(report.handoffNotes || report.handoffToGuardId),
    handoffTo: report.handoffToGuardName,
    isCorrected: report.isCorrected ?? false,
  }
}

function compareShifts(one: SiteShiftTimelineEntry, other: SiteShiftTimelineEntry): number {
  const [start, otherStart] = [one.startTime ?? Infinity, other.startTime ?? Infinity]
  return start === otherStart ? one.guardName.localeCompare(other.guardName) : start - otherStart
}

function sumHours(reports: ShiftReport[]): number {
  return reports.reduce((sum, report) => sum + reportDurationHours(report), 0)
}

function averageCompliance(reports: ShiftReport[]): number {
  return Math.round(reports.reduce((sum, { complianceScore }) => sum + (complianceScore ?? 0), 0) / reports.length)
}

function sumGapMinutes(gaps: { gapMinutes: number }[]): number {
  return gaps.reduce((sum, { gapMinutes }) => sum + gapMinutes, 0)
}
