import { createLogger } from '../config/logger'
import type { Checkpoint } from '../types/site'
import { splitIntoBatches } from '../utils/batches'
import { readTime } from '../utils/clock'
import { getErrorMessage } from '../utils/errors'
import { pickChanges } from '../utils/pickChanges'
import { isUuid } from '../utils/uuid'
import {
  answerSoon,
  isMissingTable,
  logFailure,
  MAX_IDS_PER_REQUEST,
  readAnswer,
  retryChange,
} from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'
import { cacheService } from './cacheService'
import { type CheckpointRow, mapCheckpointRow, type SiteRow, toCheckpointRow } from './siteRows'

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

/** By name. */
export async function readCheckpoints(siteId: string): Promise<Checkpoint[]> {
  const checkpoints = requireBackendClient().from('checkpoints')
  const rows = await readAnswer<CheckpointRow[]>(checkpoints.select('*').eq('site_id', siteId).order('name'))
  return rows.map(mapCheckpointRow)
}

/** `scannedAt` in milliseconds, for scans that are reported late; the backend keeps the latest. */
export async function updateCheckpointLastScanned(checkpointId: string, scannedAt = readTime()): Promise<void> {
  const times = { last_scanned: new Date(scannedAt).toISOString(), updated_at: new Date().toISOString() }
  const update = readAnswer(requireBackendClient().from('checkpoints').update(times).eq('id', checkpointId))
  await logFailure(logger, 'Error updating checkpoint scan timestamp:', answerSoon(update))
  cacheService.invalidatePrefix('sites:')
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
