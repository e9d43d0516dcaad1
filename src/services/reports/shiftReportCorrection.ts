import { HOUR_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import type { LogEntry } from '../../types/log'
import type { ShiftReport } from '../../types/shiftReport'
import { readTime } from '../../utils/clock'
import { toLocalDateKey } from '../../utils/reports/reportDateTime'
import { logAuditEvent } from '../auditService'
import { logFailure, readAnswer, readChangedRow, retryChange } from '../backend/backendAnswers'
import { requireBackendClient } from '../backendClient'
import { readCheckpoints } from '../checkpointService'
import { fetchShiftReportById } from '../reportService'
import { mapShiftReportRow, type ShiftReportRow } from './shiftReportRows'
import { generateShiftReport } from './shiftReportWriter'

const logger = createLogger('ReportService')

/** A shift's records were written at slightly different moments. */
const TOLERANCE_MS = 60_000

export interface ShiftReportCorrection {
  reportId: string
  /** Absent: the stored time stays, as somebody else may have corrected it meanwhile. */
  newShiftStartTime?: number
  newShiftEndTime?: number
  correctedBy: string
  correctionReason?: string
  organizationId: string
}

type ResolvedCorrection = ShiftReportCorrection & { newShiftEndTime: number }

/** One moment of the shift that the correction moves. */
interface Move {
  from: number
  to: number
}

/** Corrects the times of a stored report, and then of everything else that was recorded for this shift. */
export async function correctShiftReportTimes(given: ShiftReportCorrection): Promise<ShiftReport> {
  requireBackendClient()
  const report = await fetchShiftReportById(given.reportId)
  if (!report) throw new Error('Shift report not found')
  const startTime = given.newShiftStartTime ?? report.shiftStartTime
  const endTime = given.newShiftEndTime ?? report.shiftEndTime ?? 0
  const correction = { ...given, newShiftEndTime: endTime }
  if (!startTime) throw new Error('Shift start time is required')
  if (endTime <= startTime) throw new Error('End time must be after start time')
  if (endTime > readTime()) throw new Error('End time cannot be in the future')

  const corrected = await writeCorrection(report, correction, startTime)
  await carryOver(report, correction, startTime)
  void auditCorrection(report, corrected, correction)
  logger.info('Shift report times corrected', report.id)
  return corrected
}

function writeCorrection(report: ShiftReport, correction: ResolvedCorrection, startTime: number) {
  const { newShiftEndTime, correctedBy, correctionReason } = correction
  const now = new Date().toISOString()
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
  const row = await retryChange(() =>
    readChangedRow<ShiftReportRow>(reports.update(changes).eq('id', id).select('*').maybeSingle()),
  )
  return mapShiftReportRow(row)
}

/** The backend itself moves the paid hours. What else cannot follow the report is only logged. */
async function carryOver(report: ShiftReport, correction: ResolvedCorrection, startTime: number): Promise<void> {
  const start = correction.newShiftStartTime !== undefined ? findMove(report.shiftStartTime, startTime) : null
  const end = findMove(report.shiftEndTime, correction.newShiftEndTime)
  const steps: [string, () => Promise<unknown>][] = [
    ['patrol end entry', async () => end && moveLogEntry(report.guardId, 'Patrol Ended', end)],
    ['patrol start entry', async () => start && moveLogEntry(report.guardId, 'Patrol Started', start)],
    ['shift events', () => moveShiftEvents(report, correction, !!start)],
  ]
  for (const [name, run] of steps) {
    await retryChange(run).catch((error) => logger.warn(`Failed to correct the ${name} (non-critical)`, error))
  }
}

function findMove(from: number | undefined, to: number): Move | null {
  return from !== undefined && from !== to ? { from, to } : null
}

async function moveLogEntry(guardId: string, firstWords: string, { from, to }: Move): Promise<void> {
  const entries = requireBackendClient().from('log_entries')
  await readAnswer(
    entries
      .update({ timestamp: toIso(to) })
      .eq('user_id', guardId)
      .eq('type', 'SYSTEM')
      .ilike('content', `${firstWords}%`)
      .gte('timestamp', toIso(from - TOLERANCE_MS))
      .lte('timestamp', toIso(from + TOLERANCE_MS)),
  )
}

async function moveShiftEvents(
  report: ShiftReport,
  { newShiftEndTime, newShiftStartTime }: ResolvedCorrection,
  isStartMoved: boolean,
): Promise<void> {
  const { shiftId } = report
  if (!shiftId) return
  const move = (type: string, time: number) => {
    const events = requireBackendClient().from('shift_events')
    return readAnswer(events.update({ timestamp: toIso(time) }).match({ shift_id: shiftId, event_type: type }))
  }
  if (report.shiftEndTime !== newShiftEndTime) await move('SHIFT_END', newShiftEndTime)
  if (isStartMoved && newShiftStartTime !== undefined) await move('SHIFT_START', newShiftStartTime)
}

function auditCorrection(
  report: ShiftReport,
  corrected: ShiftReport,
  { correctedBy, correctionReason, organizationId }: ShiftReportCorrection,
): Promise<void> {
  const describe = (old: number | undefined, next: number | undefined) =>
    old === next ? undefined : { old: old && toIso(old), new: next && toIso(next) }
  const times = {
    shift_start_time: describe(report.shiftStartTime, corrected.shiftStartTime),
    shift_end_time: report.shiftEndTime && describe(report.shiftEndTime, corrected.shiftEndTime),
  }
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

/** Writes the report's text again from the timeline between its times. */
export async function regenerateShiftReportSummary(reportId: string, _organizationId?: string): Promise<ShiftReport> {
  requireBackendClient()
  const report = await fetchShiftReportById(reportId)
  if (!report) throw new Error('Shift report not found')
  const { guardId, guardName, siteId = '', shiftStartTime, shiftEndTime } = report
  if (!shiftStartTime || !shiftEndTime) {
    throw new Error('Report must have shift start and end times to regenerate')
  }
  const logs = await fetchShiftLogs(guardId, shiftStartTime, shiftEndTime)
  const checkpoints = siteId ? await readCheckpoints(siteId).catch(() => []) : []
  const summary = await generateShiftReport(
    logs,
    guardName,
    guardId,
    report.id,
    siteId,
    checkpoints,
    null,
    shiftStartTime,
    shiftEndTime,
  )
  // The AI takes its time: whoever corrected the report meanwhile has its text written for the new times.
  const current = await fetchShiftReportById(reportId)
  if (current && (current.shiftStartTime !== shiftStartTime || current.shiftEndTime !== shiftEndTime)) return current

  const scanned = new Set(
    logs.filter(({ type }) => type === 'SCAN').flatMap(({ metadata }) => metadata?.checkpointId ?? []),
  )
  const compliance = Math.min(100, Math.round((scanned.size * 100) / (checkpoints.length || 1)))
  const changes = { summary, compliance_score: compliance, updated_at: new Date().toISOString() }
  const writing = updateReport(report.id, changes)
  const regenerated = await logFailure(logger, 'Failed to update regenerated report summary', writing)
  logger.info('Shift report summary regenerated', report.id)
  return regenerated
}

interface ShiftLogRow extends Omit<LogEntry, 'timestamp'> {
  timestamp: string
}

async function fetchShiftLogs(guardId: string, startTime: number, endTime: number): Promise<LogEntry[]> {
  const entries = requireBackendClient()
    .from('log_entries')
    .select('id, type, content, timestamp, audience, metadata')
    .eq('user_id', guardId)
    .gte('timestamp', toIso(startTime))
    .lte('timestamp', toIso(endTime))
    .order('timestamp', { ascending: true })
  const reading = readAnswer<ShiftLogRow[]>(entries)
  const rows = await logFailure(logger, 'Failed to fetch logs for report regeneration', reading)
  return rows.map((row) => ({
    ...row,
    timestamp: new Date(row.timestamp).getTime(),
    audience: row.audience ?? 'internal',
    metadata: row.metadata ?? {},
  }))
}

function toIso(time: number): string {
  return new Date(time).toISOString()
}
