import { DEFAULT_CHECKPOINT_CADENCE_MIN } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { type Checkpoint, CheckpointType } from '../../types/site'
import { splitIntoBatches } from '../../utils/batches'
import { getErrorMessage } from '../../utils/errors'
import { pickChanges } from '../../utils/pickChanges'
import { toIsoTime } from '../../utils/storedTime'
import { isUuid } from '../../utils/uuid'
import { isMissingTable, MAX_IDS_PER_REQUEST, readAnswer, retryChange } from '../backend/backendAnswers'
import { requireBackendClient } from '../backendClient'
import { requiresGpsVerification, type SiteRow } from './siteRows'

const logger = createLogger('SiteService')

type CheckpointValues = ReturnType<typeof toCheckpointRow>

/**
 * Brings a site's checkpoints from `before` to `after`. It adds, changes and deletes only what differs between the two,
 * so those that others have added or changed meanwhile stay.
 */
export async function saveCheckpoints(site: SiteRow, after: Checkpoint[], before: Checkpoint[]): Promise<void> {
  const rowsBefore = new Map(before.map((checkpoint) => [checkpoint.id, toCheckpointRow(checkpoint, site)]))
  const rows = after.map((checkpoint) => toCheckpointRow(checkpoint, site))
  try {
    await addCheckpoints(rows.filter(({ id }) => !rowsBefore.has(id)))
    await Promise.all(
      rows.map(({ id, ...row }) => {
        const rowBefore = rowsBefore.get(id)
        return rowBefore && changeCheckpoint(id, pickChanges(row, [rowBefore]))
      }),
    )
  } catch (error) {
    if (isMissingTable(error)) throw error
    throw new Error(
      `Site was saved but checkpoints could not be updated. Please edit the site again to re-add checkpoints. (${getErrorMessage(error)})`,
    )
  }
  const keptIds = new Set(rows.map(({ id }) => id))
  await deleteCheckpoints([...rowsBefore.keys()].filter((id) => !keptIds.has(id)))
}

async function addCheckpoints(rows: CheckpointValues[]): Promise<void> {
  if (rows.length > 0) await retryChange(() => readAnswer(requireBackendClient().from('checkpoints').upsert(rows)))
}

async function changeCheckpoint(id: string, changes: Partial<CheckpointValues>): Promise<void> {
  if (Object.keys(changes).length === 0) return
  await retryChange(() => readAnswer(requireBackendClient().from('checkpoints').update(changes).eq('id', id)))
}

async function deleteCheckpoints(checkpointIds: string[]): Promise<void> {
  try {
    for (const ids of splitIntoBatches(checkpointIds, MAX_IDS_PER_REQUEST)) {
      await retryChange(() => readAnswer(requireBackendClient().from('checkpoints').delete().in('id', ids)))
    }
  } catch (error) {
    logger.error('Failed to delete checkpoints:', error)
    throw new Error(`Failed to update site checkpoints: ${getErrorMessage(error)}`)
  }
}

/** The database writes ids in lower case; labels and tags made elsewhere may not. */
export function withStoredId(checkpoint: Checkpoint): Checkpoint {
  return { ...checkpoint, id: isUuid(checkpoint.id) ? checkpoint.id.toLowerCase() : crypto.randomUUID() }
}

function toCheckpointRow(checkpoint: Checkpoint, site: SiteRow) {
  return {
    id: checkpoint.id,
    site_id: site.id,
    organization_id: site.organization_id,
    name: checkpoint.name,
    location_lat: checkpoint.location?.lat ?? 0,
    location_lng: checkpoint.location?.lng ?? 0,
    location_timestamp: toIsoTime(checkpoint.location?.timestamp),
    last_scanned: toIsoTime(checkpoint.lastScanned),
    gps_verification_enabled: requiresGpsVerification(checkpoint),
    required_cadence_min: checkpoint.requiredCadenceMin ?? DEFAULT_CHECKPOINT_CADENCE_MIN,
    type: checkpoint.type ?? CheckpointType.QR,
    nfc_tag_uid: checkpoint.nfcTagUid || null,
    instructions: checkpoint.instructions || null,
  }
}
