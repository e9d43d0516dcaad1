import { HOUR_MS } from '../../../../src/config/constants.ts'
import { findEntryMedia } from '../../../../src/utils/entryMedia.ts'
import { describeCorrection, UNFINISHED } from '../../../../src/utils/reports/reportState.ts'
import { describeUnrecordedEnd } from '../../../../src/utils/reports/unrecordedEnd.ts'
import { chooseTimeZone } from '../reportClock.ts'
import { readTimes } from '../shiftRecord.ts'
import type { IncidentRow, ReportRow, ShiftRow, WorkedRow } from './rows.ts'
import { round } from './words.ts'

export interface Shift {
  officerId: string
  officer: string
  siteKey: string
  site: string
  /** As "2026-03-02". */
  day: string
  start: number | null
  end: number | null
  /** The site's, or the schedule's for a site without one. */
  timeZone: string
  /** Which rounds were missed or late. */
  rounds: string | null
  /** That, and what is said of times that another report may tell otherwise. */
  remark: string | null
  /** Its phone may bring more. */
  isUnfinished: boolean
  /** Its client was put right twice. */
  wasMoved: boolean
  hours: number
  compliance: number | null
  trust: number | null
  incidents: Incident[]
}

export interface Incident {
  officerId: string
  officer: string
  site: string
  time: number
  timeZone: string
  severity: string
  category: string
  description: string
  actionTaken: string
  /** What the officer wrote soon after it. */
  laterNotes: string | null
  mediaCount: number
  isUploadPending: boolean
  isReviewed: boolean
  /** An earlier mail has told its shift without it. */
  isLate?: boolean
}

export interface WorkedTime {
  id: string
  officerId: string
  officer: string
  /** As "2026-03-02". */
  day: string
  start: number
  end: number
  timeZone: string
  /** Of times that an earlier report has told otherwise, what it lacked; less than nothing where it told too many. */
  hours: number
  /** What that one has told. */
  toldHours: number | null
  /** Of `hours`, those that wait for approval. */
  pendingHours: number
  /** Of hours that still waited for approval in an earlier report. */
  approvedHours: number
  status: string
  /** Of an end that nobody recorded, where it comes from. */
  unrecordedEnd: string | null
}

export function toShift(row: ShiftRow, usualZone: string): Shift {
  const timeZone = chooseTimeZone(row.timezone, usualZone)
  const times = readTimes(row)
  const { shiftStartTime: start = null, shiftEndTime: end = null } = times
  const hasTimes = start !== null && end !== null && end > start
  const isUnfinished = row.shifts?.is_unheard === true
  const remarks = [describeCorrection(times, timeZone), row.rounds_remark, isUnfinished && UNFINISHED]
  return {
    officerId: row.guard_id,
    officer: row.guard_name || 'Unknown Officer',
    siteKey: row.site_id ?? row.site_name ?? '',
    site: row.site_name || 'Unknown Site',
    day: row.date,
    start,
    end,
    timeZone,
    isUnfinished,
    wasMoved: row.is_given_again === true,
    rounds: row.rounds_remark,
    remark: remarks.filter(Boolean).join('\n') || null,
    hours: hasTimes ? (end - start) / HOUR_MS : (row.duration_hours ?? 0),
    compliance: row.compliance_score,
    trust: row.verification_confidence,
    incidents: row.shifts?.log_entries?.map((incident) => toIncident(incident, row.guard_id, row, timeZone)) ?? [],
  }
}

export function toIncident(
  row: IncidentRow,
  officerId: string,
  place: Pick<ReportRow, 'guard_name' | 'site_name' | 'timezone'>,
  usualZone: string,
): Incident {
  const { metadata } = row
  const read = (key: string) => (typeof metadata?.[key] === 'string' ? metadata[key] : '')
  return {
    officerId,
    officer: place.guard_name || read('guardName') || 'Unknown Officer',
    site: place.site_name || read('siteName') || 'Unknown Site',
    time: Date.parse(row.timestamp),
    timeZone: chooseTimeZone(place.timezone, usualZone),
    severity: (row.severity || read('severity') || 'LOW').toUpperCase(),
    category: read('category') || 'OTHER',
    description: read('description') || row.content,
    actionTaken: read('actionTaken'),
    laterNotes: row.later_notes,
    mediaCount: findEntryMedia({ ...row, type: 'INCIDENT' }).length,
    isUploadPending: metadata?.isUploadPending === true,
    isReviewed: metadata?.reviewed === true,
  }
}

/** As for whoever hears of it for the first time. */
export function toWorkedTime(row: WorkedRow, name: string | null | undefined, usualZone: string): WorkedTime {
  return {
    id: row.id,
    officerId: row.user_id,
    officer: name || 'Former Officer',
    day: row.date,
    start: Date.parse(row.start_time),
    end: Date.parse(row.end_time ?? row.start_time),
    timeZone: chooseTimeZone(row.shifts?.timezone, usualZone),
    hours: countHours(row),
    toldHours: null,
    pendingHours: countWaitingHours(row),
    approvedHours: 0,
    status: row.status,
    unrecordedEnd: describeUnrecordedEnd(row),
  }
}

export function countHours({ start_time: start, end_time: end }: WorkedRow): number {
  return Math.max(0, Date.parse(end ?? start) - Date.parse(start)) / HOUR_MS
}

export function countWaitingHours(row: WorkedRow): number {
  return row.status === 'PENDING' ? round(round(countHours(row)) - round(row.approved_hours)) : 0
}
