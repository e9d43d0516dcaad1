import { createLogger } from '../config/logger'
import type { Checkpoint } from '../types/site'
import { splitIntoBatches } from '../utils/batches'
import { getErrorMessage } from '../utils/errors'
import { isUuid } from '../utils/uuid'
import { answerSoon, isMissingTable, MAX_IDS_PER_REQUEST, readAnswer, retryChange } from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'
import { cacheService } from './cacheService'
import { type CheckpointRow, mapCheckpointRow, type SiteRow, toCheckpointRow } from './siteRows'

const logger = createLogger('SiteService')

/**
 * Makes the given list the site's checkpoints, and returns them as stored. Those added since the site's row was written
 * stay: they come from a later save that has overtaken this one.
 */
export async function replaceCheckpoints(site: SiteRow, given: Checkpoint[]): Promise<Checkpoint[]> {
  if (given.length === 0) {
    await removeAllCheckpoints(site)
    return []
  }
  const checkpoints = given.map((checkpoint) => ({ ...checkpoint, id: toStoredId(checkpoint.id) }))
  await writeCheckpoints(site, checkpoints)
  try {
    return await removeOtherCheckpoints(site, checkpoints)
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
  cacheService.invalidatePrefix('sites:')
}

async function writeCheckpoints(site: SiteRow, checkpoints: Checkpoint[]): Promise<void> {
  const rows = checkpoints.map((checkpoint) => toCheckpointRow(checkpoint, site))
  try {
    await retryChange(() => readAnswer(requireBackendClient().from('checkpoints').upsert(rows)))
  } catch (error) {
    if (isMissingTable(error)) throw error
    throw new Error(
      `Site was saved but checkpoints could not be updated. Please edit the site again to re-add checkpoints. (${getErrorMessage(error)})`,
    )
  }
}

async function removeAllCheckpoints({ id, updated_at }: SiteRow): Promise<void> {
  try {
    await readAnswer(
      requireBackendClient().from('checkpoints').delete().eq('site_id', id).lte('created_at', updated_at),
    )
  } catch (error) {
    logger.error('Failed to delete existing checkpoints:', error)
    throw new Error(`Failed to update site checkpoints: ${getErrorMessage(error)}`)
  }
}

async function removeOtherCheckpoints(site: SiteRow, checkpoints: Checkpoint[]): Promise<Checkpoint[]> {
  const rows = await readCheckpointRows(site.id)
  const givenIds = new Set(checkpoints.map(({ id }) => id))
  const isStale = ({ id, created_at }: CheckpointRow) =>
    !givenIds.has(id) && Date.parse(created_at) <= Date.parse(site.updated_at)
  const staleIds = rows.filter(isStale).map(({ id }) => id)
  for (const ids of splitIntoBatches(staleIds, MAX_IDS_PER_REQUEST)) {
    await readAnswer(requireBackendClient().from('checkpoints').delete().in('id', ids))
  }
  return rows.filter((row) => !isStale(row)).map(mapCheckpointRow)
}

function readCheckpointRows(siteId: string): Promise<CheckpointRow[]> {
  return readAnswer(requireBackendClient().from('checkpoints').select('*').eq('site_id', siteId).order('name'))
}

/** The database writes ids in lower case; labels and tags made elsewhere may not. */
function toStoredId(id: string): string {
  return isUuid(id) ? id.toLowerCase() : crypto.randomUUID()
}
