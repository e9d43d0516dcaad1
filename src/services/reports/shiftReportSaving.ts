import { HOUR_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import type { SaveShiftReportParams, ShiftReport, VcBreakdown } from '../../types/shiftReport'
import { readTime } from '../../utils/clock'
import { NetworkError, toErrorObject } from '../../utils/errors'
import { isNetworkError, isPassingFailure } from '../../utils/networkErrors'
import { gatherShiftFacts } from '../../utils/reports/shiftFacts'
import {
  buildPayloadLadder,
  type ShiftReportFigures,
  type ShiftReportPayload,
} from '../../utils/reports/shiftReportPayloads'
import { buildVerificationInput, computeVerificationConfidence } from '../../utils/reports/verificationConfidence'
import { withTimeout } from '../../utils/withTimeout'
import {
  answerSoon,
  type BackendError,
  isDuplicate,
  isMissingColumn,
  isMissingTable,
  readAnswer,
  toBackendError,
} from '../backend/backendAnswers'
import { requireBackendClient } from '../backendClient'
import { confirmSender } from '../offline/offlineSender'
import { offlineService } from '../offlineService'
import {
  enqueuePendingShiftReport,
  isSameShift,
  REPORTS_SENT_EVENT,
  readPendingShiftReports,
  removePendingShiftReports,
} from './pendingShiftReports'
import { mapShiftReportRow, type ShiftReportRow } from './shiftReportRows'

const logger = createLogger('ReportService')

/** Nobody waits for these, and on a slow line the few requests of a report that was stored before need their time. */
const QUEUE_TIMEOUT_MS = 60_000
const NOT_ALLOWED = '42501'
const SCHEMA_OR_PERMISSION_TEXTS = [
  'relation "profiles" does not exist',
  'schema cache',
  'does not exist',
  'permission denied',
]

/** The report is on the device and is sent later; the shift may be closed. */
export class ShiftReportSavedLocallyError extends Error {
  override name = 'ShiftReportSavedLocallyError'
  readonly savedLocally = true

  constructor(
    message: string,
    readonly backupReason: 'network' | 'schema',
  ) {
    super(message)
  }
}

/** Writes the report that closes a shift: once for each officer and shift start, however often it is tried. */
export async function saveShiftReport(params: SaveShiftReportParams, isFromQueue = false): Promise<ShiftReport> {
  requireBackendClient()
  const figures = computeFigures(params)
  // A later try must not take its own moment for the end of the shift.
  const waiting = { ...params, shiftStartTime: figures.startTime, shiftEndTime: figures.endTime }
  const earlierReports = isFromQueue ? [] : readPendingShiftReports()
  try {
    // An officer who goes home does not wait for the renewal of a sign-in that has no network.
    if (!navigator.onLine) throw new NetworkError()
    const write = writeReport(params, figures)
    const row = await (isFromQueue ? withTimeout(write, QUEUE_TIMEOUT_MS) : answerSoon(write))
    if (!isFromQueue) {
      // An earlier try of this shift that still waits must not overwrite what was saved now.
      removePendingShiftReports((await earlierReports).filter((report) => isSameShift(report.params, waiting)))
      void flushPendingShiftReports()
    }
    return mapShiftReportRow(row)
  } catch (error) {
    logger.error('Unexpected error in saveShiftReport:', error)
    if (isFromQueue) throw error
    if (isNetworkError(error) || isPassingFailure(error)) {
      if (!(await enqueuePendingShiftReport(waiting))) throw error
      throw new ShiftReportSavedLocallyError(
        'Report saved locally and queued to retry when your connection is back.',
        'network',
      )
    }
    if (isSchemaOrPermissionError(error) && (await enqueuePendingShiftReport(waiting))) {
      throw new ShiftReportSavedLocallyError(
        'Report saved locally because the server profile/schema checks are misconfigured.',
        'schema',
      )
    }
    throw error
  }
}

let flushing: Promise<number> | null = null

/**
 * Sends the waiting reports; each leaves the list only once it is saved. Whose reports the signed-in person may file is
 * for the backend to say: an officer their own, an administrator also those of the agency's officers. Whoever comes while
 * they are on their way waits for them: the next patrol begins only once the last one has ended.
 */
export function flushPendingShiftReports(): Promise<number> {
  flushing ??= sendWaitingReports().finally(() => {
    flushing = null
  })
  return flushing
}

async function sendWaitingReports(): Promise<number> {
  const reports = await readPendingShiftReports()
  const senderId = reports.length > 0 && (await confirmSender())
  if (!senderId) return 0
  let savedCount = 0
  for (const report of reports) {
    // Meanwhile a later try of the same shift may have been saved.
    const isWaiting = (await readPendingShiftReports()).some(({ id }) => id === report.id)
    if (!isWaiting || lacksEntries(report.params, senderId)) continue
    try {
      await saveShiftReport(report.params, true).catch((error) => {
        // It is there, and closed to an officer who has left the agency.
        if (!isDuplicate(error)) throw error
      })
      removePendingShiftReports([report])
      savedCount++
      logger.info('Pending shift report saved successfully')
    } catch (error) {
      logger.warn('A pending shift report still waits', error)
    }
  }
  if (savedCount > 0) window.dispatchEvent(new Event(REPORTS_SENT_EVENT))
  return savedCount
}

/** What a colleague recorded waits for their own sign-in: without it, the report would tell of a quiet night. */
function lacksEntries({ guardId, shiftId }: SaveShiftReportParams, senderId: string): boolean {
  return guardId !== senderId && shiftId !== undefined && offlineService.listQueuedEntries(shiftId).length > 0
}

export function isSchemaOrPermissionError(error: unknown): boolean {
  const { code, message } = toErrorObject(error)
  const text = String(message ?? '').toLowerCase()
  return (
    isMissingTable(error) ||
    isMissingColumn(error) ||
    code === NOT_ALLOWED ||
    SCHEMA_OR_PERMISSION_TEXTS.some((phrase) => text.includes(phrase))
  )
}

async function writeReport(params: SaveShiftReportParams, figures: ShiftReportFigures): Promise<ShiftReportRow> {
  let lastError: BackendError | null = null
  for (const { label, payload } of buildPayloadLadder(crypto.randomUUID(), params, figures)) {
    const { data, error, status } = await requireBackendClient()
      .from('shift_reports')
      .insert(payload)
      .select('*')
      .single()
    if (!error) {
      if (label !== 'full') {
        logger.warn(`Shift report saved with degraded payload (${label}). Apply pending migrations for full data.`)
      }
      return data
    }
    lastError = toBackendError(error, status)
    if (isMissingColumn(error)) {
      logger.warn(`Shift report insert (${label}) hit missing column. Retrying with fewer fields.`)
      continue
    }
    if (isDuplicate(error)) {
      logger.warn('Duplicate shift report detected (unique constraint). Updating existing report instead.')
      const row = await updateExistingReport(payload)
      if (row) return row
    } else {
      logger.error(`Shift report insert (${label}) failed with code ${error.code}. Not retrying.`)
    }
    break
  }
  const reason = lastError?.message || 'database schema is outdated. Please apply pending migrations.'
  // The code stays with the error: a refusal for missing rights tells itself by nothing else.
  throw Object.assign(new Error(`Failed to save shift report: ${reason}`), {
    code: lastError?.code,
    status: lastError?.status,
  })
}

async function updateExistingReport(payload: ShiftReportPayload): Promise<ShiftReportRow | null> {
  const { id: _newId, guard_id: _officer, shift_start_time: _start, ...changes } = payload
  try {
    const stored = await findExistingReport(payload)
    if (!stored) return null
    // The officer may have ended the shift on two phones, and an administrator corrected it: what of this one still counts is
    // for the backend to say. It adds the note for the next officer; where there is none, what belongs to the first stays.
    const news = Object.entries(changes).filter(([column, value]) => value !== null || !column.startsWith('handoff_'))
    const reports = requireBackendClient().from('shift_reports')
    const update = reports.update(Object.fromEntries(news)).eq('id', stored.id).select('*').maybeSingle()
    return await readAnswer<ShiftReportRow | null>(update)
  } catch (error) {
    logger.error('Failed to update existing completed report:', error)
    if (isPassingFailure(error)) throw error
    return null
  }
}

/** The stored report of the same officer and shift; older backends know it by site and day. */
function findExistingReport(payload: ShiftReportPayload): Promise<ShiftReportRow | null> {
  const { guard_id, shift_start_time: start, site_id, date } = payload
  const reports = requireBackendClient().from('shift_reports').select('*').match({ guard_id })
  // A correction may have moved the start.
  const own = start
    ? reports.or(
        `original_shift_start_time.eq."${start}",and(original_shift_start_time.is.null,shift_start_time.eq."${start}")`,
      )
    : reports.match({ site_id, date })
  return readAnswer(own.maybeSingle())
}

function computeFigures(params: SaveShiftReportParams): ShiftReportFigures {
  const { logs = [], locationPings = [], durationHours } = params
  const startTime = params.shiftStartTime ?? findEarliestSign(params) ?? readTime() - durationHours * HOUR_MS
  const endTime = params.shiftEndTime ?? readTime()
  const hours = endTime > startTime ? (endTime - startTime) / HOUR_MS : durationHours
  return {
    status: logs.some(({ type }) => type === 'INCIDENT') ? 'INCIDENT_REVIEW' : params.status,
    startTime,
    endTime,
    durationHours: Math.round(hours * 100) / 100,
    verification: params.logs && params.checkpoints ? scoreShift(params, locationPings, startTime, endTime) : null,
  }
}

function findEarliestSign({ logs = [], locationPings = [] }: SaveShiftReportParams): number | undefined {
  if (logs.length === 0) return undefined
  return [...logs, ...locationPings].reduce((earliest, { timestamp }) => Math.min(earliest, timestamp), Infinity)
}

function scoreShift(
  {
    logs = [],
    checkpoints = [],
    startVerificationPassed = false,
    startFallbackEvidence = false,
  }: SaveShiftReportParams,
  gpsSamples: NonNullable<SaveShiftReportParams['locationPings']>,
  shiftStartTime: number,
  shiftEndTime: number,
): VcBreakdown | null {
  try {
    const facts = gatherShiftFacts({
      shiftStartTime,
      shiftEndTime,
      entries: logs,
      checkpoints,
      locationPingCount: gpsSamples.length,
    })
    return computeVerificationConfidence(
      buildVerificationInput({ logs, gpsSamples, startVerificationPassed, startFallbackEvidence }, facts),
    )
  } catch (error) {
    logger.error('Failed to compute VC:', error)
    return null
  }
}
