/*
 * Translates rows of the shift_reports table into ShiftReport objects and puts reports in order of
 * time. The mapper renames the columns, turns stored timestamps into milliseconds and most nulls
 * into undefined. Both sort functions compare by reportSortTime, then by the report's day, then by
 * the officer's name, and leave the array they are given unchanged.
 */
import type { ShiftReport, ShiftReportStatus, VcBreakdown, VcTier } from '../../types/shiftReport'
import { readTime } from '../../utils/clock'
import { parseDateKey } from '../../utils/reports/reportDateTime'
import { toMilliseconds } from '../../utils/storedTime'

/** A row of `shift_reports`. */
export interface ShiftReportRow {
  id: string
  guard_id: string
  shift_id: string
  guard_name: string
  /**
   * A calendar day rather than a moment, which is why it is read by parseReportDate and not by
   * toMilliseconds.
   */
  date: string | null
  created_at: string | null
  summary: string
  status: ShiftReportStatus
  /**
   * Null is kept as null by the mapper, as it is for the verification columns; most other empty
   * columns become undefined.
   */
  compliance_score: number | null
  rounds_remark: string | null
  duration_hours: number
  site_id: string | null
  client_name: string | null
  site_name: string | null
  site_address: string | null
  timezone: string | null
  verification_confidence: number | null
  vc_tier: VcTier | null
  vc_breakdown: VcBreakdown | null
  shift_start_time: string | null
  shift_end_time: string | null
  handoff_notes: string | null
  handoff_to_guard_id: string | null
  handoff_to_guard_name: string | null
  handoff_acknowledged_at: string | null
  handoff_acknowledged_by: Record<string, string> | null
  handoff_from_report_id: string | null
  end_location_verified: boolean | null
  distance_from_site_at_end: number | null
  /**
   * Latitude and longitude count only as a pair: if one is missing, the report has no end
   * location.
   */
  end_location_lat: number | null
  end_location_lng: number | null
  is_corrected: boolean | null
  corrected_at: string | null
  corrected_by: string | null
  /**
   * The start from before the first correction, null while there was none. Since a correction
   * moves shift_start_time, this is what still identifies the shift to a later try from the
   * officer's phone.
   */
  original_shift_start_time: string | null
  original_shift_end_time: string | null
  correction_reason: string | null
  is_plain: boolean | null
  /**
   * How many entries the summary was written from; a regeneration that finds fewer is refused.
   */
  told_entries: number | null
  renewed_at: string | null
  was_reviewed: boolean | null
  /**
   * Comes from the joined shift, so it is there only if the query asks for it. A plain select of
   * all columns does not, and the mapped report then has no clientId.
   */
  shifts?: { client_id: string | null } | null
}

/**
 * The row is taken as it is, without validation. A column that the table lacks reads as undefined
 * and goes the same way as null in the fields that use ?? or toMilliseconds.
 */
export function mapShiftReportRow(row: ShiftReportRow): ShiftReport {
  const { end_location_lat: lat, end_location_lng: lng } = row
  return {
    id: row.id,
    guardId: row.guard_id,
    shiftId: row.shift_id,
    guardName: row.guard_name,
    date: parseReportDate(row.date),
    createdAt: toMilliseconds(row.created_at),
    summary: row.summary,
    toldEntries: row.told_entries ?? undefined,
    status: row.status,
    complianceScore: row.compliance_score,
    roundsRemark: row.rounds_remark ?? undefined,
    durationHours: row.duration_hours,
    siteId: row.site_id ?? undefined,
    clientId: row.shifts?.client_id ?? undefined,
    clientName: row.client_name ?? undefined,
    siteName: row.site_name ?? undefined,
    siteAddress: row.site_address ?? undefined,
    timezone: row.timezone ?? undefined,
    verificationConfidence: row.verification_confidence,
    vcTier: row.vc_tier,
    vcBreakdown: row.vc_breakdown,
    shiftStartTime: toMilliseconds(row.shift_start_time),
    shiftEndTime: toMilliseconds(row.shift_end_time),
    handoffNotes: row.handoff_notes ?? undefined,
    handoffToGuardId: row.handoff_to_guard_id ?? undefined,
    handoffToGuardName: row.handoff_to_guard_name ?? undefined,
    handoffAcknowledgedAt: toMilliseconds(row.handoff_acknowledged_at),
    handoffAcknowledgedBy: row.handoff_acknowledged_by ?? undefined,
    handoffFromReportId: row.handoff_from_report_id ?? undefined,
    endLocationVerified: row.end_location_verified ?? undefined,
    distanceFromSiteAtEnd: row.distance_from_site_at_end ?? undefined,
    // Older tables do not have these columns at all.
    endLocation: typeof lat === 'number' && typeof lng === 'number' ? { lat, lng } : undefined,
    wasReviewed: row.was_reviewed ?? undefined,
    renewedAt: toMilliseconds(row.renewed_at),
    isCorrected: row.is_corrected ?? undefined,
    correctedAt: toMilliseconds(row.corrected_at),
    correctedBy: row.corrected_by ?? undefined,
    originalShiftStartTime: toMilliseconds(row.original_shift_start_time),
    originalShiftEndTime: toMilliseconds(row.original_shift_end_time),
    correctionReason: row.correction_reason ?? undefined,
  }
}

/** A calendar day is its noon on this device; anything unreadable is now. */
export function parseReportDate(text: string | null | undefined): number {
  // An empty or missing text becomes NaN, so that it takes the same way out as a text that cannot
  // be parsed.
  const time = text ? parseDateKey(text).getTime() : Number.NaN
  return Number.isNaN(time) ? readTime() : time
}

/**
 * The end counts first, then the start, the creation and at last the day. The day is always a
 * number after mapping, so the result is never undefined.
 */
export function reportSortTime(report: ShiftReport): number {
  return report.shiftEndTime ?? report.shiftStartTime ?? report.createdAt ?? report.date
}

export function sortReportsNewestFirst(reports: ShiftReport[]): ShiftReport[] {
  // A difference of 0 is falsy and hands over to the next criterion. Of two reports that ended at
  // 18:00 and 14:00, the one of 18:00 comes first.
  return reports.toSorted(
    (one, other) => reportSortTime(other) - reportSortTime(one) || other.date - one.date || compareOfficers(one, other),
  )
}

/**
 * Not the exact reverse of the other order: reports of the same time and day are sorted by name
 * from A to Z in both.
 */
export function sortReportsOldestFirst(reports: ShiftReport[]): ShiftReport[] {
  return reports.toSorted(
    (one, other) => reportSortTime(one) - reportSortTime(other) || one.date - other.date || compareOfficers(one, other),
  )
}

/**
 * A missing name counts as empty and sorts first. Equal names give 0, which leaves the two in the
 * order they came in.
 */
function compareOfficers(one: ShiftReport, other: ShiftReport): number {
  return (one.guardName ?? '').localeCompare(other.guardName ?? '')
}
