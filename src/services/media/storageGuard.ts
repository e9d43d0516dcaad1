import { createLogger } from '../../config/logger'

const logger = createLogger('OfflineService')

/** What browsers usually grant to local storage, at two bytes a character. */
const STORAGE_LIMIT_BYTES = 5_242_880
const STORAGE_WARNING_RATIO = 0.75
const STORAGE_EVICTION_RATIO = 0.8
/** Caches and choices that the app can do without. */
const STALE_PREFIXES = ['tq_user_logs:', 'tq_user_path:', 'tq_view_mode:']

export interface StorageInfo {
  usedBytes: number
  estimatedLimit: number
  usagePercent: number
}

/** Watches the room in local storage, which the queue's copy shares with the rest of the app. */
export class StorageGuard {
  storageWarning: string | null = null
  private storageWarningShown = false

  /** `shrinkCopies` frees more room and returns how many copies it removed. */
  constructor(private readonly shrinkCopies: () => number) {}

  checkStorageQuota(): void {
    try {
      const usedBytes = 2 * countCharacters((key, value) => key.length + value.length)
      const ratio = usedBytes / STORAGE_LIMIT_BYTES
      // Some browsers grant more than is usual.
      const percent = Math.min(100, Math.round(ratio * 100))
      this.storageWarning =
        ratio >= STORAGE_WARNING_RATIO ? `Device storage ${percent}% full. Sync soon to avoid data loss.` : null
      if (ratio < STORAGE_EVICTION_RATIO) {
        this.storageWarningShown = false
      } else if (!this.storageWarningShown) {
        logger.warn(`Local storage is ${percent}% full (${usedBytes} of ${STORAGE_LIMIT_BYTES} bytes)`)
        this.storageWarningShown = true
        this.evictStaleEntries()
      }
    } catch (error) {
      logger.debug('Failed to check the storage quota', error)
    }
  }

  /** By the values alone. */
  getStorageInfo(): StorageInfo {
    const info = { usedBytes: 0, estimatedLimit: STORAGE_LIMIT_BYTES, usagePercent: 0 }
    try {
      const usedBytes = 2 * countCharacters((_, value) => value.length)
      return { ...info, usedBytes, usagePercent: Math.round((usedBytes / STORAGE_LIMIT_BYTES) * 100) }
    } catch {
      return info
    }
  }

  private evictStaleEntries(): void {
    const staleKeys = Object.keys(localStorage).filter((key) => STALE_PREFIXES.some((prefix) => key.startsWith(prefix)))
    let characters = 0
    for (const key of staleKeys) {
      characters += localStorage.getItem(key)?.length ?? 0
      localStorage.removeItem(key)
    }
    const evictedCount = staleKeys.length + this.shrinkCopies()
    if (evictedCount > 0) {
      logger.info(`Evicted ${evictedCount} stale cache entries, freed ~${Math.round(characters / 1024)}KB`)
    }
  }
}

function countCharacters(measure: (key: string, value: string) => number): number {
  return Object.keys(localStorage).reduce((sum, key) => sum + measure(key, localStorage.getItem(key) ?? ''), 0)
}
