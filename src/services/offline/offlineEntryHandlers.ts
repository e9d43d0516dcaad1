/** Replays of timeline entries: each is written under its own id, type, audience, text and time. */
import { AdminAlertType } from '../../types/alert'
import { IncidentCategory, IncidentSeverity, LogAudience, LogEntryType } from '../../types/log'
import type { EntryMetadata, QueuedAction, QueuedActionOf } from '../../types/offline'
import { CHECKPOINT_GONE, readOriginalEntry } from '../../utils/offlineQueue'
import { describePhonePlace } from '../../utils/phonePlace'
import { raiseAlert } from '../adminAlertService'
import { readAnswer } from '../backend/backendAnswers'
import { backendClient } from '../backendClient'
import { updateCheckpointLastScanned } from '../checkpointService'
import { getDefaultLogAudience, pastTime, writeLogEntry } from '../timeline/logEntryWriter'

/** The checkpoints that a sync has met, with their last scan (ms). */
export type KnownCheckpoints = Map<string, { lastScanned: number }>

type EntryAction = QueuedActionOf<'CHAT' | 'INCIDENT' | 'OBSERVATION'>

export async function sendEntry(action: EntryAction, defaultType: LogEntryType): Promise<void> {
  if (!backendClient) return
  const { userId, siteId, content, location, metadata } = action.payload
  const { type = defaultType, ...original } = readOriginal(action, action.timestamp, metadata)
  if (metadata?.correction === 'deleted') {
    await readAnswer(backendClient.from('log_entries').delete().eq('id', original.id))
    return
  }
  await writeLogEntry({ audience: getDefaultLogAudience(type), content, ...original, userId, siteId, type, location })
  // An entry that had arrived before it was edited still has its older text.
  if (metadata?.correction === 'edited')
    await readAnswer(backendClient.from('log_entries').update({ content }).eq('id', original.id))
}

/** A severe incident alerts the administrators, whatever becomes of its entry: that one may be refused for good. */
export async function sendIncident(action: QueuedActionOf<'INCIDENT'>): Promise<void> {
  const entry = sendEntry(action, LogEntryType.INCIDENT)
  const { userId: officerId, siteId, content, location, metadata = {} } = action.payload
  const { severity, actionTaken, photos, videos } = metadata
  const isCritical = severity === IncidentSeverity.CRITICAL
  if (!backendClient || !(isCritical || severity === IncidentSeverity.HIGH)) return entry
  const { id, timestamp, shiftId } = readOriginal(action, action.timestamp, metadata)
  const category = toText(metadata.category) ?? IncidentCategory.OTHER
  const siteName = toText(metadata.siteName)
  // Whoever sends help goes by these words.
  const phonePlace = describePhonePlace(metadata, location)
  const place = `${toText(metadata.guardName) ?? 'Officer'} at ${siteName ?? 'site'}${phonePlace ? ` (${phonePlace})` : ''}`
  const alert = raiseAlert({
    id,
    type: isCritical ? AdminAlertType.EMERGENCY : (category as AdminAlertType),
    details: `${place}: ${toText(metadata.description) ?? content}`,
    officerId,
    occurredAt: timestamp,
    metadata: { incidentId: id, shiftId, category, severity, siteId, siteName, actionTaken, photos, videos },
  })
  await Promise.all([entry, alert])
}

export async function sendScan(action: QueuedActionOf<'SCAN'>, checkpoints: KnownCheckpoints): Promise<void> {
  if (!backendClient) return
  const { userId, checkpointId, siteId, checkpointName, location, metadata } = action.payload
  const scannedAt = typeof metadata?.scannedAt === 'number' ? metadata.scannedAt : action.timestamp
  const original = readOriginal(action, scannedAt, metadata)
  const { timestamp } = original
  // First, for the officer was there, whatever has become of the checkpoint since.
  await writeLogEntry({
    content: `Verified Checkpoint: ${checkpointName}`,
    audience: LogAudience.ADMIN,
    metadata: { checkpointId, checkpointName, scannedAt: timestamp },
    ...original,
    type: LogEntryType.SCAN,
    userId,
    siteId,
    location,
  })
  const checkpoint = checkpointId ? await findCheckpoint(checkpointId, original.id, checkpoints) : null
  if (!checkpoint || timestamp <= checkpoint.lastScanned) return
  await updateCheckpointLastScanned(checkpointId, timestamp)
  checkpoint.lastScanned = timestamp
}

function readOriginal({ id }: QueuedAction, actionTime: number, metadata: EntryMetadata | undefined) {
  const original = readOriginalEntry(id, actionTime, metadata)
  return { ...original, timestamp: pastTime(original.timestamp) }
}

async function findCheckpoint(id: string, scanId: string, checkpoints: KnownCheckpoints) {
  const known = checkpoints.get(id)
  if (known || !backendClient) return known
  const row = await readAnswer<{ last_scanned: string | null } | null>(
    backendClient.from('checkpoints').select('last_scanned').eq('id', id).maybeSingle().retry(false),
  )
  if (!row) {
    // An agency shows neither to officers who have left it.
    const scan = backendClient.from('log_entries').select('id').eq('id', scanId).maybeSingle().retry(false)
    if (!(await readAnswer(scan))) return null
    throw Object.assign(new Error(`${CHECKPOINT_GONE} ${id} no longer exists`), { status: 404 })
  }
  const checkpoint = { lastScanned: row.last_scanned ? Date.parse(row.last_scanned) : 0 }
  checkpoints.set(id, checkpoint)
  return checkpoint
}

function toText(value: unknown): string | undefined {
  return typeof value === 'string' && value ? value : undefined
}
