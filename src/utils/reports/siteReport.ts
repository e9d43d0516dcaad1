import type { ShiftReport } from '../../types/shiftReport'
import type {
  CoverageGap,
  FieldEventsByType,
  OfficerFieldEventSummary,
  SiteDayBreakdown,
  SiteFieldEvent,
  SiteOfficerSummary,
  SiteReportSummary,
  SiteShiftTimelineEntry,
} from '../../types/siteReport'
import { findEntryMedia } from '../entryMedia'
import { groupBy } from '../groupBy'
import { averageCompliance } from './compliance'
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

/**
 * Puts a site report together from the range's shift reports, oldest first, and the timeline entries of their shifts and of
 * those under way. Of the shifts for other clients it tells nothing but whom they were for.
 */
export function buildSiteReport(
  { siteId, startDate, endDate }: SiteReportRange,
  storedReports: ShiftReport[],
  storedEvents: SiteFieldEvent[],
  others: ShiftReport[] = [],
): SiteReportSummary {
  // Whoever has got another name is one person all the same.
  const names = new Map([...storedEvents, ...storedReports].map(({ guardId, guardName }) => [guardId, guardName]))
  const rename = <Told extends Person>(told: Told) => ({
    ...told,
    guardName: names.get(told.guardId) ?? told.guardName,
  })
  const reports = storedReports.map(rename)
  const fieldEvents = storedEvents.map(rename)
  const newest = reports.at(-1)
  const fieldEventsByType = groupFieldEventsByType(fieldEvents)
  const overlappingShifts = detectOverlappingShifts(reports)
  const coverageGaps = findGaps(reports, others)
  const officerFieldEventSummaries = summarizeOfficerFieldEvents(
    fieldEvents,
    findForgottenIncidents(reports, fieldEvents),
  )
  return {
    siteId,
    siteName: newest?.siteName ?? 'Unknown Site',
    siteAddress: newest?.siteAddress,
    clientName: newest?.clientName,
    otherClients: [...new Set(others.flatMap(({ clientName }) => clientName ?? []))],
    startDate,
    endDate,
    totalShifts: reports.length,
    totalHours: roundToTenth(sumHours(reports)),
    averageComplianceScore: averageCompliance(reports),
    totalIncidents: officerFieldEventSummaries.reduce((sum, { incidents }) => sum + incidents, 0),
    officersWorked: summarizeOfficers(reports, fieldEvents),
    dailyBreakdown: buildDays(reports, fieldEvents, others),
    reports,
    fieldEvents,
    fieldEventsByType,
    officerFieldEventSummaries,
    totalScans: fieldEventsByType.scans.length,
    totalObservations: fieldEventsByType.observations.length,
    totalAlerts: fieldEventsByType.alerts.length,
    totalImages: countPhotos(fieldEvents),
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

/** Reports with an incident that is no longer in the timeline: agencies keep reports for longer than entries. */
function findForgottenIncidents(reports: ShiftReport[], events: SiteFieldEvent[]): ShiftReport[] {
  const known = new Set(events.filter(({ type }) => type === 'INCIDENT').map(({ shiftId }) => shiftId))
  return reports.filter(({ status, shiftId }) => status === 'INCIDENT_REVIEW' && !known.has(shiftId ?? ''))
}

export function summarizeOfficerFieldEvents(
  events: SiteFieldEvent[],
  forgotten: ShiftReport[] = [],
): OfficerFieldEventSummary[] {
  const forgottenByOfficer = groupBy(forgotten, ({ guardId }) => guardId)
  return [...groupBy<string, Person>([...forgotten, ...events], ({ guardId }) => guardId)]
    .map(([guardId, entries]) => {
      const own = events.filter((event) => event.guardId === guardId)
      const { scans, incidents, observations, alerts } = groupFieldEventsByType(own)
      return {
        guardId,
        guardName: entries[0]?.guardName ?? '',
        totalEvents: own.length,
        scans: scans.length,
        incidents: incidents.length + (forgottenByOfficer.get(guardId)?.length ?? 0),
        observations: observations.length,
        alerts: alerts.length,
        images: countPhotos(own),
      }
    })
    .sort((one, other) => other.totalEvents - one.totalEvents)
}

/** Those of incidents and check-ins too: readers see them all. */
function countPhotos(events: SiteFieldEvent[]): number {
  return events.flatMap(findEntryMedia).filter(({ type }) => type !== 'video').length
}

type Person = Pick<ShiftReport, 'guardId' | 'guardName'>

/** With those whose first shift here is still under way. */
function summarizeOfficers(reports: ShiftReport[], events: SiteFieldEvent[]): SiteOfficerSummary[] {
  return [...groupBy<string, Person>([...reports, ...events], ({ guardId }) => guardId)]
    .map(([id, entries]) => {
      const own = reports.filter(({ guardId }) => guardId === id)
      return {
        id,
        name: entries[0]?.guardName ?? '',
        shifts: own.length,
        hours: roundToTenth(sumHours(own)),
        avgCompliance: averageCompliance(own),
      }
    })
    .sort((one, other) => other.hours - one.hours)
}

function buildDays(reports: ShiftReport[], fieldEvents: SiteFieldEvent[], others: ShiftReport[]): SiteDayBreakdown[] {
  const reportsByDay = groupBy(reports, ({ date }) => toLocalDateKey(date))
  const eventsByDay = groupBy(fieldEvents, ({ date }) => date)
  return [...new Set([...reportsByDay.keys(), ...eventsByDay.keys()])]
    .sort()
    .map((date) => buildDay(date, reportsByDay.get(date) ?? [], eventsByDay.get(date) ?? [], others))
}

function buildDay(
  date: string,
  reports: ShiftReport[],
  events: SiteFieldEvent[],
  others: ShiftReport[],
): SiteDayBreakdown {
  const fieldEvents = events.toSorted(
    (one, other) => one.timestamp - other.timestamp || one.guardName.localeCompare(other.guardName),
  )
  const officers = new Set([...reports, ...events].map(({ guardName }) => guardName))
  const gaps = findGaps(reports, others)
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

/** The time in which the site was another client's is no gap. */
function findGaps(reports: ShiftReport[], others: ShiftReport[]): CoverageGap[] {
  const own = new Set(reports.map(({ id }) => id))
  return detectCoverageGaps([...reports, ...others]).filter(
    ({ precedingReportId, followingReportId }) => own.has(precedingReportId) && own.has(followingReportId),
  )
}

function describeShift(report: ShiftReport): SiteShiftTimelineEntry {
  return {
    reportId: report.id,
    guardId: report.guardId,
    guardName: report.guardName,
    startTime: report.shiftStartTime ?? null,
    endTime: report.shiftEndTime ?? null,
    durationHours: roundToTenth(reportDurationHours(report)),
    complianceScore: report.complianceScore ?? null,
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

function sumGapMinutes(gaps: { gapMinutes: number }[]): number {
  return gaps.reduce((sum, { gapMinutes }) => sum + gapMinutes, 0)
}
