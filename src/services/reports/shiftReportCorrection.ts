/*
 * Corrects the start and end times of a stored shift report, and rewrites its summary from the
 * entries that can still be fetched. Both exported functions load the report first, refuse what
 * they cannot work with, and then write through updateReport, which maps the changed row back to a
 * ShiftReport. After a correction, the report from before the write and the one that came back are
 * compared for the audit event. A regeneration loads the report a second time just before it
 * writes, so that a text made for outdated times is dropped.
 */
import { HOUR_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { PatrolLogAction } from '../../types/log'
import type { ShiftReport } from '../../types/shiftReport'
import { readTime } from '../../utils/clock'
import { toLocalDateKey } from '../../utils/reports/reportDateTime'
import { markUnfinished, UNFINISHED } from '../../utils/reports/reportState'
import { countToldEntries, gatherShiftFacts } from '../../utils/reports/shiftFacts'
import { logAuditEvent } from '../auditService'
import { logFailure, readChangedRow, retryChange } from '../backend/backendAnswers'
import { requireBackendClient } from '../backendClient'
import { fetchShiftPath } from '../guardPathService'
import { fetchShiftReportById } from '../reportService'
import { fetchShiftRecord, findConversationId } from '../shiftRecordService'
import { mapShiftReportRow, type ShiftReportRow } from './shiftReportRows'
import { generateShiftReport } from './shiftReportWriter'

const logger = createLogger('ReportService')

export interface ShiftReportCorrection {
  reportId: string
  /** Absent: the stored time stays, as somebody else may have corrected it meanwhile. */
  newShiftStartTime?: number
  /**
   * Absent, the stored end stays; if the report has none either, the correction is refused.
   */
  newShiftEndTime?: number
  correctedBy: string
  correctionReason?: string
  organizationId: string
}

/**
 * A correction whose end is settled. The start may still be absent here, which is why it travels
 * as a separate argument.
 */
type ResolvedCorrection = ShiftReportCorrection & { newShiftEndTime: number }

/** Corrects the times of a stored report. The backend moves the paid hours, and what else tells them, in the same step. */
export async function correctShiftReportTimes(given: ShiftReportCorrection): Promise<ShiftReport> {
  requireBackendClient()
  const report = await fetchShiftReportById(given.reportId)
  if (!report) throw new Error('Shift report not found')
  const startTime = given.newShiftStartTime ?? report.shiftStartTime
  // The 0 stands for a missing end: it can never lie after a start, so the check below refuses it.
  const endTime = given.newShiftEndTime ?? report.shiftEndTime ?? 0
  const correction = { ...given, newShiftEndTime: endTime }
  // This has to come before the comparison, which would let a missing start through: a number is
  // never <= undefined.
  if (!startTime) throw new Error('Shift start time is required')
  if (endTime <= startTime) throw new Error('End time must be after start time')
  // An end at this very moment still passes.
  if (endTime > readTime()) throw new Error('End time cannot be in the future')

  const corrected = await writeCorrection(report, correction, startTime)
  // Not awaited: the caller gets the corrected report without waiting for the audit entry.
  void auditCorrection(report, corrected, correction)
  logger.info('Shift report times corrected', report.id)
  return corrected
}

function writeCorrection(report: ShiftReport, correction: ResolvedCorrection, startTime: number) {
  const { newShiftEndTime, correctedBy, correctionReason } = correction
  // Taken once, so that corrected_at and updated_at are equal.
  const now = new Date().toISOString()
  // Hours are rounded to two decimals: 08:00 to 16:20 is 8.333 hours and is stored as 8.33. The
  // day follows the start, so moving a start across midnight moves the report to another date. On
  // a later correction the original_ keys are left out altogether, and the update does not touch
  // those columns.
  const changes = {
    shift_start_time: toIso(startTime),
    shift_end_time: toIso(newShiftEndTime),
    duration_hours: Math.round(((newShiftEndTime - startTime) / HOUR_MS) * 100) / 100,
    is_corrected: true,
    corrected_at: now,
    updated_at: now,
    corrected_by: correctedBy,
    correction_reason: correctionReason || null,
    date: toLocalDateKey(startTime),
    // The times from before the first correction outlive all later ones.
    ...(!report.isCorrected && {
      ...(report.shiftStartTime && { original_shift_start_time: toIso(report.shiftStartTime) }),
      ...(report.shiftEndTime && { original_shift_end_time: toIso(report.shiftEndTime) }),
    }),
  }
  return logFailure(logger, 'Failed to correct shift report times', updateReport(report.id, changes))
}

/** Tried again at once: after a lost answer, a correction repeated by hand would find no old times to move. */
async function updateReport(id: string, changes: object): Promise<ShiftReport> {
  const reports = requireBackendClient().from('shift_reports')
  // Each try builds its request anew from the same changes, timestamps included, so a repeated one
  // sends the same values.
  const row = await retryChange(() =>
    readChangedRow<ShiftReportRow>(reports.update(changes).eq('id', id).select('*').maybeSingle()),
  )
  return mapShiftReportRow(row)
}

function auditCorrection(
  report: ShiftReport,
  corrected: ShiftReport,
  { correctedBy, correctionReason, organizationId }: ShiftReportCorrection,
): Promise<void> {
  // Equal times give undefined and are dropped below; a missing time stays undefined instead of
  // reaching toIso.
  const describe = (old: number | undefined, next: number | undefined) =>
    old === next ? undefined : { old: old && toIso(old), new: next && toIso(next) }
  // The new values are those of the stored row, not those asked for. An end that the report did
  // not have before is not listed here.
  const times = {
    shift_start_time: describe(report.shiftStartTime, corrected.shiftStartTime),
    shift_end_time: report.shiftEndTime && describe(report.shiftEndTime, corrected.shiftEndTime),
  }
  // The hours are listed even when they did not change; the times appear only if they did.
  return logAuditEvent({
    organizationId,
    actorId: correctedBy,
    action: 'shift_report_corrected',
    resourceType: 'shift_report',
    resourceId: report.id,
    resourceName: `${report.guardName} - ${report.siteName ?? 'Report'}`,
    changes: {
      ...Object.fromEntries(Object.entries(times).flatMap(([key, change]) => (change ? [[key, change]] : []))),
      duration_hours: { old: report.durationHours, new: corrected.durationHours },
    },
    metadata: { correctionReason, guardName: report.guardName, guardId: report.guardId },
  })
}

/** Writes the report's text again, and counts again what it tells. */
export async function regenerateShiftReportSummary(reportId: string, _organizationId?: string): Promise<ShiftReport> {
  requireBackendClient()
  const report = await fetchShiftReportById(reportId)
  if (!report) throw new Error('Shift report not found')
  const { guardId, guardName, siteId = '', shiftId, shiftStartTime, shiftEndTime } = report
  if (!shiftStartTime || !shiftEndTime) {
    throw new Error('Report must have shift start and end times to regenerate')
  }
  const [{ logs, checkpoints }, path] = await Promise.all([
    fetchShiftRecord(shiftId, findConversationId(report)),
    fetchShiftPath(shiftId),
  ])
  // The agency deletes old entries, the oldest first; others may still wait on the officer's phone.
  const hasStart = logs.some(({ metadata }) => metadata?.action === PatrolLogAction.PATROL_START)
  // If the report told 40 entries and 38 are left, its text stays. Without a stored count the
  // limit is 0, and the start of the patrol alone decides.
  if (!hasStart || countToldEntries(logs) < (report.toldEntries ?? 0)) {
    throw new Error('The entries that are here do not tell the whole shift: its text stays')
  }

  // The tuple type lets the two times be spread into separate parameters.
  const times = [shiftStartTime, shiftEndTime] as const
  const text = await generateShiftReport(logs, guardName, guardId, shiftId, siteId, checkpoints, path, ...times)
  // The mark of an unfinished report is not part of the newly generated text, so it is carried
  // over from the old summary.
  const summary = report.summary.includes(UNFINISHED) ? markUnfinished(text) : text
  // The AI takes its time: whoever corrected the report meanwhile has its text written for the new times.
  const current = await fetchShiftReportById(reportId)
  // Nothing is written in this case; the caller gets the report as it now stands.
  if (current && (current.shiftStartTime !== shiftStartTime || current.shiftEndTime !== shiftEndTime)) return current

  const { complianceScore, incidents } = gatherShiftFacts({
    ...{ shiftStartTime, shiftEndTime, entries: logs, checkpoints },
    locationPingCount: path.length,
  })
  // The count stored here is the least that the next regeneration must find. Status and score are
  // derived again too: a single incident makes it INCIDENT_REVIEW, and a missing score replaces
  // the old one with null.
  const changes = {
    summary,
    compliance_score: complianceScore ?? null,
    told_entries: countToldEntries(logs),
    status: incidents.length > 0 ? 'INCIDENT_REVIEW' : 'COMPLETED',
    updated_at: new Date().toISOString(),
  }
  const writing = updateReport(report.id, changes)
  const regenerated = await logFailure(logger, 'Failed to update regenerated report summary', writing)
  logger.info('Shift report summary regenerated', report.id)
  return regenerated
}

/**
 * Throws a RangeError for a time that is not a valid date, such as NaN.
 */
function toIso(time: number): string {
  return new Date(time).toISOString()
}
