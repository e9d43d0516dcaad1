import { createLogger } from '../config/logger'
import { LogAudience, type LogEntry, LogEntryType } from '../types/log'
import { ShiftEventType } from '../types/shift'
import type { GeoPoint } from '../types/site'
import type { ColleagueScanRow } from '../utils/reports/shiftFacts'
import { validateRequiredText } from '../utils/validation'
import { answerSoon, expectChange, expectDeletion, readAnswer } from './backend/backendAnswers'
import { backendClient, requireBackendClient } from './backendClient'
import { correctQueuedLog, holdLog, queueLogOffline } from './offlineLogService'
import { createShiftEvent } from './shiftService'
import { getDefaultLogAudience, type NewLogEntry, pastTime, writeLogEntry } from './timeline/logEntryWriter'

export { getDefaultLogAudience }

const logger = createLogger('LogService')

const MAX_CONTENT_LENGTH = 50_000
/** Nobody stands before an open sheet for longer: the device sends the entry on behind it. */
export const ENTRY_PATIENCE_MS = 2000

/** By entry id: a correction must not overtake the entry. */
const writesUnderWay = new Map<string, Promise<void>>()

export interface LogWriteOptions {
  /** A failed write goes to the offline queue; default true. */
  queueOnFailure?: boolean
  /** The failure is raised to the caller instead; default false. */
  throwOnFailure?: boolean
  organizationId?: string
  /** Of which patrol the entry is. */
  shiftId?: string
  /** When it happened (ms), for replays; live writes omit it. */
  occurredAt?: number
}

export interface ScanWriteOptions extends LogWriteOptions {
  /** The entry's text, for a scan that must not read "Verified". */
  content?: string
}

/** Writes one timeline entry; a second write of the same entry id changes nothing. */
export async function createLogEntry(
  userId: string,
  siteId: string | null | undefined,
  type: LogEntryType,
  content: string,
  location: GeoPoint | null | undefined,
  metadata?: Record<string, unknown>,
  entryId?: string,
  audience?: LogAudience,
  options: LogWriteOptions = {},
): Promise<void> {
  if (!backendClient) return
  validateRequiredText(content, 'Log content', MAX_CONTENT_LENGTH)
  await writeEntry(
    {
      id: entryId ?? crypto.randomUUID(),
      userId,
      siteId: siteId || null,
      type,
      content,
      location: location ?? null,
      metadata,
      timestamp: pastTime(options.occurredAt),
      audience: audience ?? getDefaultLogAudience(type),
      organizationId: options.organizationId,
      shiftId: options.shiftId,
    },
    options,
  )
}

/** Writes a checkpoint scan to the timeline and, within a recorded shift, to the shift's events. */
export async function logScanEvent(
  userId: string,
  checkpointId: string,
  siteId: string | null | undefined,
  checkpointName: string,
  location: GeoPoint | null | undefined,
  metadata?: Record<string, unknown>,
  shiftId?: string | null,
  organizationId?: string,
  options: ScanWriteOptions = {},
  entryId?: string,
): Promise<void> {
  requireBackendClient()
  const timestamp = pastTime(options.occurredAt)
  const content = options.content ?? `Verified Checkpoint: ${checkpointName}`
  const checkpoint = { checkpointId, checkpointName }
  const isWritten = await writeEntry(
    {
      id: entryId ?? crypto.randomUUID(),
      userId,
      siteId: siteId || null,
      type: LogEntryType.SCAN,
      content,
      location: location ?? null,
      metadata: metadata ?? { ...checkpoint, scannedAt: timestamp },
      timestamp,
      audience: LogAudience.ADMIN,
      organizationId,
      shiftId: shiftId ?? undefined,
    },
    options,
    checkpoint,
  )
  if (!isWritten || !shiftId || !organizationId) return
  createShiftEvent(shiftId, organizationId, ShiftEventType.SCAN, content, location, {
    ...checkpoint,
    scannedAt: timestamp,
    ...metadata,
  }).catch((error) => logger.error('Failed to create SCAN shift event:', error))
}

/** Whether the shift has a scan, perhaps of one checkpoint, between two moments (ms), from whichever phone. */
export async function hasScanned(
  shiftId: string,
  since: number,
  until: number,
  checkpointId?: string,
): Promise<boolean> {
  const scans = requireBackendClient().from('log_entries').select('id').match({ shift_id: shiftId, type: 'SCAN' })
  const found = (checkpointId ? scans.eq('metadata->>checkpointId', checkpointId) : scans)
    .gt('timestamp', new Date(since).toISOString())
    .lt('timestamp', new Date(until).toISOString())
  return (await readAnswer<{ id: string }[]>(found.limit(1))).length > 0
}

/** Those of colleagues at the site of the watch, under way or over. */
export function fetchColleagueScans(shiftId: string): Promise<ColleagueScanRow[]> {
  return readAnswer(requireBackendClient().rpc('list_colleague_scans', { p_shift_id: shiftId }))
}

export async function updateLogEntryContent(entryId: string, content: string): Promise<void> {
  if (!backendClient || (await correctOnDevice(entryId, content))) return
  try {
    await expectChange(backendClient.from('log_entries').update({ content }, { count: 'exact' }).eq('id', entryId))
  } catch (error) {
    logger.error('Failed to update log entry content', entryId, error)
    throw error
  }
}

export async function deleteLogEntry(entryId: string): Promise<void> {
  if (!backendClient || (await correctOnDevice(entryId, null))) return
  try {
    await expectDeletion(backendClient.from('log_entries'), entryId)
  } catch (error) {
    logger.error('Failed to delete log entry', entryId, error)
    throw error
  }
}

/** An entry that still waits to be sent takes its correction along. */
async function correctOnDevice(entryId: string, content: string | null): Promise<boolean> {
  await writesUnderWay.get(entryId)
  return correctQueuedLog(entryId, content)
}

function writeEntry(...parameters: Parameters<typeof writeOrQueue>): Promise<boolean> {
  const [{ id }] = parameters
  const write = writeOrQueue(...parameters)
  const forget = () => void writesUnderWay.delete(id)
  writesUnderWay.set(id, write.then(forget, forget))
  return write
}

/** True when the entry reached the backend; else it was queued, raised or dropped as the options say. */
async function writeOrQueue(
  entry: NewLogEntry,
  { queueOnFailure = true, throwOnFailure = false }: LogWriteOptions,
  queuedMetadata?: Record<string, unknown>,
): Promise<boolean> {
  const { id, timestamp, type, content, audience, userId, siteId, shiftId } = entry
  const deviceEntry: LogEntry = {
    id,
    timestamp,
    type,
    content,
    audience,
    location: entry.location ?? undefined,
    metadata: { ...entry.metadata, userId, siteId, shiftId, ...queuedMetadata },
  }
  const releaseLog = holdLog(deviceEntry)
  try {
    await answerSoon(writeLogEntry(entry), ENTRY_PATIENCE_MS)
    return true
  } catch (error) {
    logger.error(`Failed to write ${type} log entry:`, error)
    if (throwOnFailure) throw error
  } finally {
    releaseLog()
  }
  if (!queueOnFailure) {
    logger.warn(`${type} log entry not queued (queueOnFailure=false)`)
    return false
  }
  logger.info(`Queuing ${type} log for offline sync`)
  queueLogOffline(deviceEntry)
  return false
}
