/** Replays of timeline entries: each is written under its own id, type, audience, text and time. */
import { AdminAlertType } from '../../types/alert'
import { IncidentCategory, IncidentSeverity, LogAudience, LogEntryType } from '../../types/log'
import type { EntryMetadata, QueuedAction, QueuedActionOf } from '../../types/offline'
import { isUuid } from '../../utils/uuid'
import { alertAdministrators } from '../adminAlertMailService'
import { createAdminAlert } from '../adminAlertService'
import { readAnswer } from '../backend/backendAnswers'
import { backendClient } from '../backendClient'
import { updateCheckpointLastScanned } from '../checkpointService'
import { getDefaultLogAudience, pastTime, writeLogEntry } from '../logEntryWriter'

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
  const { userId, siteId, content, metadata = {} } = action.payload
  const { severity, actionTaken, photos, videos, emergencyAlertId } = metadata
  if (severity !== IncidentSeverity.HIGH && severity !== IncidentSeverity.CRITICAL) return entry
  const { id, timestamp } = readOriginal(action, action.timestamp, metadata)
  const type = (toText(metadata.category) ?? IncidentCategory.OTHER) as AdminAlertType
  const description = toText(metadata.description) ?? content
  const guardName = toText(metadata.guardName)
  const siteName = toText(metadata.siteName)
  const notice = alertAdministrators(type, description, userId, {
    guardName,
    siteId: siteId ?? undefined,
    siteName,
    incidentId: id,
    severity,
    occurredAt: timestamp,
    metadata: { actionTaken, photos, videos },
  })
  const emergencyId = toText(emergencyAlertId)
  const emergencyText = `${guardName ?? 'Officer'} at ${siteName ?? 'site'}: ${description}`
  await Promise.all([entry, notice, emergencyId && raiseEmergency(emergencyId, userId, emergencyText, id)])
}

async function raiseEmergency(id: string, officerId: string, details: string, incidentId: string): Promise<void> {
  const officer =
    backendClient &&
    (await readAnswer<{ organization_id: string | null; phone: string | null } | null>(
      backendClient.from('profiles').select('organization_id, phone').eq('id', officerId).maybeSingle().retry(false),
    ))
  const { success, error, cause } = await createAdminAlert({
    id,
    type: AdminAlertType.EMERGENCY,
    details,
    officerId,
    organizationId: officer?.organization_id ?? undefined,
    metadata: { phone: officer?.phone ?? undefined, incidentId },
  })
  if (!success) throw cause ?? new Error(error)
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
  const checkpoint = checkpointId ? await findCheckpoint(checkpointId, checkpoints) : null
  if (!checkpoint || timestamp <= checkpoint.lastScanned) return
  await updateCheckpointLastScanned(checkpointId, timestamp)
  checkpoint.lastScanned = timestamp
}

interface OriginalEntry {
  id: string
  timestamp: number
  content?: string
  type?: LogEntryType
  audience?: LogAudience
  shiftId?: string
  metadata?: Record<string, unknown>
}

/** What the entry was on the device, as far as the action says so. */
function readOriginal({ id }: QueuedAction, actionTime: number, given: EntryMetadata | undefined): OriginalEntry {
  const { originalType, originalAudience, originalContent, originalTimestamp, correction, ...metadata } = given ?? {}
  const type = Object.values(LogEntryType).find((known) => known === originalType)
  const audience = Object.values(LogAudience).find((known) => known === originalAudience)
  return {
    id: isUuid(metadata.originalLogId) ? metadata.originalLogId : id,
    timestamp: pastTime(originalTimestamp ?? actionTime),
    ...(originalContent && { content: originalContent }),
    ...(type && { type }),
    ...(audience && { audience }),
    ...(isUuid(metadata.shiftId) && { shiftId: metadata.shiftId }),
    ...(given && { metadata }),
  }
}

async function findCheckpoint(id: string, checkpoints: KnownCheckpoints) {
  const known = checkpoints.get(id)
  if (known || !backendClient) return known
  const row = await readAnswer<{ last_scanned: string | null } | null>(
    backendClient.from('checkpoints').select('last_scanned').eq('id', id).maybeSingle().retry(false),
  )
  if (!row) throw Object.assign(new Error(`Resource deleted: checkpoint ${id} no longer exists`), { status: 404 })
  const checkpoint = { lastScanned: row.last_scanned ? Date.parse(row.last_scanned) : 0 }
  checkpoints.set(id, checkpoint)
  return checkpoint
}

function toText(value: unknown): string | undefined {
  return typeof value === 'string' && value ? value : undefined
}
