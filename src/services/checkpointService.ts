import { createLogger } from '../config/logger'
import type { Checkpoint } from '../types/site'
import { readTime } from '../utils/clock'
import { answerSoon, logFailure, readAnswer } from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'
import { cacheService } from './cacheService'
import { type CheckpointRow, mapCheckpointRow } from './sites/siteRows'

const logger = createLogger('SiteService')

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
