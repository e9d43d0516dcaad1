/** Which overdue checkpoints of a shift have been reported how urgently: kept on the device, so that a reload repeats none. */
import { createLogger } from '../../config/logger'
import { readStoredJson } from '../../utils/readStoredJson'

const logger = createLogger('CheckpointMonitor')

/** Stored start times are rounded here and there. */
const START_TOLERANCE_MS = 1000

/** From 1 to 3, by checkpoint id. */
export type AlertLevels = Map<string, number>

interface StoredLevels {
  shiftStartTime: number
  alerts: Record<string, number>
  updatedAt: number
}

const storageKey = (userId: string) => `tq_checkpoint_alerts:${userId}`

export function readAlertLevels(userId: string, shiftStartTime: number): AlertLevels {
  const stored = readStoredJson<Partial<StoredLevels>>(storageKey(userId), {})
  if (stored.shiftStartTime === undefined) return new Map()
  if (Math.abs(stored.shiftStartTime - shiftStartTime) <= START_TOLERANCE_MS) {
    return new Map(Object.entries(stored.alerts ?? {}))
  }
  logger.info('Ignoring stale checkpoint alert state from different shift')
  localStorage.removeItem(storageKey(userId))
  return new Map()
}

export function saveAlertLevels(userId: string, shiftStartTime: number, levels: AlertLevels): void {
  const state: StoredLevels = { shiftStartTime, alerts: Object.fromEntries(levels), updatedAt: Date.now() }
  try {
    localStorage.setItem(storageKey(userId), JSON.stringify(state))
  } catch (error) {
    logger.error('Failed to save checkpoint alert state:', error)
  }
}

export function clearCheckpointAlertState(userId: string): void {
  localStorage.removeItem(storageKey(userId))
}
