import { createLogger } from '../config/logger'
import type { Checkpoint } from '../types/site'
import { splitIntoBatches } from '../utils/batches'
import { getErrorMessage } from '../utils/errors'
import { isUuid } from '../utils/uuid'
import { answerSoon, isMissingTable, MAX_IDS_PER_REQUEST, readAnswer } from './backendAnswers'
import { requireBackendClient } from './backendClient'
import { type CheckpointRow, mapCheckpointRow, type SiteRow, toCheckpointRow } from './siteRows'

const logger = createLogger('SiteService')

/** Makes the given list the site's checkpoints, and returns them as stored. */
export async function replaceCheckpoints(site: SiteRow, given: Checkpoint[]): Promise<Checkpoint[]> {
  if (given.length === 0) {
    await removeAllCheckpoints(site.id)
    return []
  }
  const checkpoints = given.map((checkpoint) => ({ ...checkpoint, id: toStoredId(checkpoint.id) }))
  await writeCheckpoints(site, checkpoints)
  try {
    return await removeOtherCheckpoints(site.id, checkpoints)
  } catch (error) {
    logger.error('Failed to remove stale checkpoints (data is safe):', error)
    return checkpoints
  }
}

export async function readCheckpoints(siteId: string): Promise<Checkpoint[]> {
  return (await readCheckpointRows(siteId)).map(mapCheckpointRow)
}

/** `scannedAt` in milliseconds, for scans that are reported late; the backend keeps the latest. */
export async function updateCheckpointLastScanned(checkpointId: string, scannedAt = Date.now()): Promise<void> {
  const times = { last_scanned: new Date(scannedAt).toISOString(), updated_at: new Date().toISOString() }
  try {
    await answerSoon(readAnswer(requireBackendClient().from('checkpoints').update(times).eq('id', checkpointId)))
  } catch (error) {
    logger.error('Error updating checkpoint scan timestamp:', error)
    throw error
  }
}

async function writeCheckpoints(site: SiteRow, checkpoints: Checkpoint[]): Promise<void> {
  const rows = checkpoints.map((checkpoint) => toCheckpointRow(checkpoint, site))
  try {
    await readAnswer(requireBackendClient().from('checkpoints').upsert(rows))
  } catch (error) {
    if (isMissingTable(error)) throw error
    throw new Error(
      `Site was saved but checkpoints could not be updated. Please edit the site again to re-add checkpoints. (${getErrorMessage(error)})`,
    )
  }
}

async function removeAllCheckpoints(siteId: string): Promise<void> {
  try {
    await readAnswer(requireBackendClient().from('checkpoints').delete().eq('site_id', siteId))
  } catch (error) {
    logger.error('Failed to delete existing checkpoints:', error)
    throw new Error(`Failed to update site checkpoints: ${getErrorMessage(error)}`)
  }
}

async function removeOtherCheckpoints(siteId: string, checkpoints: Checkpoint[]): Promise<Checkpoint[]> {
  const rows = await readCheckpointRows(siteId)
  const keptIds = new Set(checkpoints.map(({ id }) => id))
  const staleIds = rows.map(({ id }) => id).filter((id) => !keptIds.has(id))
  for (const ids of splitIntoBatches(staleIds, MAX_IDS_PER_REQUEST)) {
    await readAnswer(requireBackendClient().from('checkpoints').delete().in('id', ids))
  }
  return rows.filter(({ id }) => keptIds.has(id)).map(mapCheckpointRow)
}

function readCheckpointRows(siteId: string): Promise<CheckpointRow[]> {
  return readAnswer(requireBackendClient().from('checkpoints').select('*').eq('site_id', siteId).order('name'))
}

/** The database writes ids in lower case; labels and tags made elsewhere may not. */
function toStoredId(id: string): string {
  return isUuid(id) ? id.toLowerCase() : crypto.randomUUID()
}
