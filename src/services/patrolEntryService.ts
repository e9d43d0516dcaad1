/** What an officer records on patrol: every entry reaches the backend or waits on the device, or its writer is told. */
import { createLogger } from '../config/logger'
import type { LogEntry } from '../types/log'
import type { EntryEvent, EntryFate, PatrolReference } from '../types/patrolEntry'
import type { Checkpoint, GeoPoint } from '../types/site'
import { ValidationError } from '../utils/errors'
import { isNetworkError, isPassingFailure } from '../utils/networkErrors'
import { wait } from '../utils/wait'
import { hasSessionEnded, readDeviceSession } from './backend/deviceSession'
import { backendClient } from './backendClient'
import { updateCheckpointLastScanned } from './checkpointService'
import { createLogEntry, ENTRY_PATIENCE_MS, logScanEvent } from './logService'
import { MEDIA_WAITING_EVENT } from './media/waitingMediaStore'
import { keepLog } from './offlineLogService'
import { offlineService } from './offlineService'
import { createShiftEvent } from './shiftService'
import { areLogWritesSuspended } from './timeline/logWriteSuspension'

const logger = createLogger('GuardView')

const NO_ROOM = 'This device has no room left to keep your work. Free some space, then try again.'

/** Writes the entry, and with it the event of the same action for the shift's record. */
export async function recordEntry(patrol: PatrolReference, entry: LogEntry, event?: EntryEvent): Promise<EntryFate> {
  const { id, type, content, location, metadata, audience, timestamp } = entry
  const { userId, siteId, organizationId, shiftId } = patrol
  try {
    const options = { throwOnFailure: true, organizationId, shiftId, occurredAt: timestamp }
    await createLogEntry(userId, siteId, type, content, location, metadata, id, audience, options)
  } catch (error) {
    if (error instanceof ValidationError) throw error
    await keepOnDevice(patrol, entry)
    return (await hasSessionEnded(error)) ? 'signedOut' : 'waiting'
  }
  if (event) completeEntry(entry, patrol, event)
  return 'stored'
}

/** Writes a scan. Throws also when the backend refuses it for good, for then the officer has to scan again. */
export async function recordScan(
  patrol: PatrolReference,
  { id: checkpointId, name }: Checkpoint,
  entry: LogEntry,
): Promise<EntryFate> {
  if (!backendClient) return 'stored'
  const { userId, siteId, organizationId, shiftId } = patrol
  const { id, content, location, timestamp } = entry
  const metadata = { ...entry.metadata, originalLogId: id }
  const options = { throwOnFailure: true, queueOnFailure: false, organizationId, occurredAt: timestamp, content }
  try {
    await logScanEvent(userId, checkpointId, siteId, name, location, metadata, shiftId, organizationId, options, id)
  } catch (error) {
    const isSignedOut = await hasSessionEnded(error)
    const isPassing = isPassingFailure(error) || isNetworkError(error) || areLogWritesSuspended()
    // A session that ran out in a dead spot may not be renewed yet: the backend has then refused a stranger.
    if (!isSignedOut && !isPassing && (await readDeviceSession())) throw error
    await keepOnDevice(patrol, entry)
    return isSignedOut ? 'signedOut' : 'waiting'
  }
  updateCheckpointLastScanned(checkpointId, timestamp).catch((error) =>
    logger.warn('Failed to update the last scan of a checkpoint:', error),
  )
  return 'stored'
}

/**
 * For an incident that somebody must hear of, and for an entry whose files still wait: it is on disk before it is sent, and
 * the queue repeats it, with the alerts of an incident, until it is through, also after the app has ended.
 */
export async function recordByQueue(
  patrol: PatrolReference,
  entry: LogEntry,
  event: EntryEvent,
  patienceMs = ENTRY_PATIENCE_MS,
): Promise<EntryFate> {
  await keepOnDevice(patrol, entry)
  const delivery = offlineService.whenSent(entry.id)
  void delivery.then(() => completeEntry(entry, patrol, event))
  void offlineService.syncAll()
  const patience = wait(navigator.onLine ? patienceMs : 0)
  return Promise.race([delivery.then(() => 'stored' as const), patience.then(() => 'waiting' as const)])
}

/** Nobody waits for these, and a failure costs the officer nothing. */
export function recordShiftEvent(
  { shiftId, organizationId }: PatrolReference,
  location: GeoPoint | null | undefined,
  { type, content, metadata }: EntryEvent,
): void {
  if (!organizationId) return
  createShiftEvent(shiftId, organizationId, type, content, location, metadata).catch((error) =>
    logger.error(`Failed to create ${type} shift event:`, error),
  )
}

/** The backend has the entry: now its event can name it, and its files can join it. */
function completeEntry(
  { id, location, metadata, timestamp }: LogEntry,
  patrol: PatrolReference,
  event: EntryEvent,
): void {
  recordShiftEvent(patrol, location, {
    ...event,
    metadata: { ...event.metadata, originalLogId: id, recordedAt: timestamp },
  })
  if (metadata?.isUploadPending) window.dispatchEvent(new Event(MEDIA_WAITING_EVENT))
}

async function keepOnDevice({ userId, siteId, shiftId }: PatrolReference, entry: LogEntry): Promise<void> {
  const isKept = await keepLog({ ...entry, metadata: { ...entry.metadata, userId, siteId, shiftId } })
  if (!isKept) throw new Error(NO_ROOM)
}
