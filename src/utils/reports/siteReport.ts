import type { ShiftReport } from '../../types/shiftReport'
import type {
  CoverageGap,
  FieldEventsByType,
  OfficerFieldEventSummary,
  OverlappingShift,
  SiteDayBreakdown,
  SiteFieldEvent,
  SiteOfficerSummary,
  SiteReportSummary,
  SiteShiftTimelineEntry,
} from '../../types/siteReport'
import { findEntryMedia } from '../entryMedia'
import { groupBy } from '../groupBy'
import { averageCompliance } from './compliance'
import { formatReportDate, toDateKey, toLocalDateKey } from './reportDateTime'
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

/** One without a report as yet. */
export interface OpenShift {
  id: string
  guardName: string
  shiftStartTime: number
  /** Never: it may still go on. */
  shiftEndTime: number
  /** Date key of its beginning. */
  date: string
}

/** What has no place in the report, and may have guarded the site. */
interface Surroundings {
  /** For other clients, also from before and after the range. */
  others?: ShiftReport[]
  openShifts?: OpenShift[]
  /** From before the range. */
  earlier?: (ShiftReport | OpenShift)[]
  /** From after the range. */
  later?: ShiftReport[]
}

interface Coverage {
  gaps: CoverageGap[]
  overlaps: OverlappingShift[]
}

/**
 * Puts a site report together from the range's shift reports, oldest first, and the timeline entries of their shifts and of
 * those under way. Of the shifts for other clients it tells nothing but whom they were for.
 */
export function buildSiteReport(
  { siteId, startDate, endDate }: SiteReportRange,
  storedReports: ShiftReport[],
  storedEvents: SiteFieldEvent[],
  { others = [], openShifts = [], earlier = [], later = [] }: Surroundings = {},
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
  const coverageGaps = findGaps([...reports, ...openShifts], [...earlier, ...later], others).filter(
    ({ gapStart }) => toLocalDateKey(gapStart) <= toDateKey(endDate),
  )
  const findCoverage = shareCoverage([...reports, ...openShifts], coverageGaps, overlappingShifts)
  const officerFieldEventSummaries = summarizeOfficerFieldEvents(
    fieldEvents,
    findForgottenIncidents(reports, fieldEvents),
  )
  return {
    siteId,
    siteName: newest?.siteName ?? 'Unknown Site',
    siteAddress: newest?.siteAddress,
    clientName: newest?.clientName,
    otherClients: [
      ...new Set(
        others
          .filter(
            ({ date }) => toLocalDateKey(date) >= toDateKey(startDate) && toLocalDateKey(date) <= toDateKey(endDate),
          )
          .flatMap(({ clientName }) => clientName ?? []),
      ),
    ],
    startDate,
    endDate,
    totalShifts: reports.length,
    totalHours: roundToTenth(sumHours(reports)),
    averageComplianceScore: averageCompliance(reports),
    totalIncidents: officerFieldEventSummaries.reduce((sum, { incidents }) => sum + incidents, 0),
    officersWorked: summarizeOfficers(reports, fieldEvents),
    dailyBreakdown: buildDays(reports, fieldEvents, findCoverage),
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
    incompleteShiftWarnings: [
      ...openShifts.map(
        ({ guardName, date }) =>
          `${guardName}'s shift on ${formatReportDate(date)} has not ended yet - its hours and later gaps may be missing`,
      ),
      ...buildIncompleteShiftWarnings(reports),
    ],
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
        rated: own.filter(({ complianceScore }) => complianceScore !== null).length,
        avgCompliance: averageCompliance(own),
      }
    })
    .sort((one, other) => other.hours - one.hours)
}

function buildDays(
  reports: ShiftReport[],
  fieldEvents: SiteFieldEvent[],
  findCoverage: (date: string) => Coverage,
): SiteDayBreakdown[] {
  const reportsByDay = groupBy(reports, ({ date }) => toLocalDateKey(date))
  const eventsByDay = groupBy(fieldEvents, ({ date }) => date)
  return [...new Set([...reportsByDay.keys(), ...eventsByDay.keys()])]
    .sort()
    .map((date) => buildDay(date, reportsByDay.get(date) ?? [], eventsByDay.get(date) ?? [], findCoverage(date)))
}

function buildDay(
  date: string,
  reports: ShiftReport[],
  events: SiteFieldEvent[],
  { gaps, overlaps }: Coverage,
): SiteDayBreakdown {
  const fieldEvents = events.toSorted(
    (one, other) => one.timestamp - other.timestamp || one.guardName.localeCompare(other.guardName),
  )
  const officers = new Set([...reports, ...events].map(({ guardName }) => guardName))
  return {
    date,
    shifts: reports.length,
    hours: roundToTenth(sumHours(reports)),
    officers: [...officers].sort((one, other) => one.localeCompare(other)),
    shiftTimeline: reports.map(describeShift).sort(compareShifts),
    hasOverlap: overlaps.length > 0,
    hasGap: gaps.length > 0,
    gapMinutes: sumGapMinutes(gaps),
    fieldEvents,
    fieldEventsByType: groupFieldEventsByType(fieldEvents),
  }
}

/** A day has what its own shifts ended or began: the relief in the morning ends a gap after the night of the day before. */
function shareCoverage(shifts: (ShiftReport | OpenShift)[], gaps: CoverageGap[], overlaps: OverlappingShift[]) {
  const days = new Map(shifts.map(({ id, date }) => [id, typeof date === 'string' ? date : toLocalDateKey(date)]))
  const findLater = ({ reportId1, startTime1, reportId2, startTime2 }: OverlappingShift) =>
    startTime1 > startTime2 ? reportId1 : reportId2
  return (date: string): Coverage => ({
    gaps: gaps.filter(({ followingReportId }) => days.get(followingReportId) === date),
    overlaps: overlaps.filter((overlap) => days.get(findLater(overlap)) === date),
  })
}

/** The time in which the site was another client's is no gap, and neither is a shift that may still go on. */
function findGaps(
  shifts: (ShiftReport | OpenShift)[],
  surrounding: (ShiftReport | OpenShift)[],
  others: ShiftReport[],
): CoverageGap[] {
  const told = new Set(shifts.map(({ id }) => id))
  const own = new Set([...told, ...surrounding.map(({ id }) => id)])
  return detectCoverageGaps([...surrounding, ...others, ...shifts]).filter(
    ({ precedingReportId, followingReportId }) =>
      own.has(precedingReportId) &&
      own.has(followingReportId) &&
      (told.has(precedingReportId) || told.has(followingReportId)),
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
    roundsRemark: report.roundsRemark,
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
