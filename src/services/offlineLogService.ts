import { createLogger } from '../config/logger'
import type { LogEntry } from '../types/log'

const logger = createLogger('OfflineStorage')

export const OFFLINE_LOGS_KEY = 'tq_offline_logs'

/** Keeps a timeline entry on the device whose write failed. Never throws. */
export function queueLogOffline(entry: LogEntry): void {
  const entries = getOfflineLogs()
  if (entries.some((stored) => stored.id === entry.id)) return
  try {
    localStorage.setItem(OFFLINE_LOGS_KEY, JSON.stringify([...entries, entry]))
  } catch (error) {
    logger.warn('Failed to keep a timeline entry on the device', error)
  }
}

export function getOfflineLogs(): LogEntry[] {
  try {
    const entries = JSON.parse(localStorage.getItem(OFFLINE_LOGS_KEY) ?? '[]')
    return Array.isArray(entries) ? entries : []
  } catch {
    return []
  }
}

export function clearOfflineLogs(): void {
  localStorage.removeItem(OFFLINE_LOGS_KEY)
}
