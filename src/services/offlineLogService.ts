import { createLogger } from '../config/logger'
import { type LogEntry, LogEntryType } from '../types/log'
import type { EntryMetadata } from '../types/offline'
import type { GeoPoint } from '../types/site'
import { offlineService } from './offlineService'

const logger = createLogger('OfflineStorage')

const OFFLINE_LOGS_KEY = 'tq_offline_logs'
const MAX_STORED_PATH_POINTS = 500

/** Entries of this page whose first write is under way. */
const heldIds = new Set<string>()

/** Keeps a timeline entry on the device while it is being written, for the page may end in the middle. Never throws. */
export function holdLog(entry: LogEntry): void {
  heldIds.add(entry.id)
  writeOfflineLogs([...getOfflineLogs(), entry])
}

/** The write has ended, either way. */
export function releaseLog(entryId: string): void {
  heldIds.delete(entryId)
  removeOfflineLog(entryId)
}

/** Keeps a timeline entry on the device whose write failed. Never throws. */
export function queueLogOffline(entry: LogEntry): void {
  const entries = getOfflineLogs()
  if (entries.some(({ id }) => id === entry.id)) return
  writeOfflineLogs([...entries, entry])
  void forwardLog(entry)
}

/** Gives a waiting entry another text, or deletes it (null); false when it does not wait on this device. */
export function correctQueuedLog(entryId: string, content: string | null): boolean {
  if (!offlineService.correctEntry(entryId, content)) return false
  removeOfflineLog(entryId)
  return true
}

/** The entries that the queue does not have on disk yet. */
export function getOfflineLogs(): LogEntry[] {
  try {
    const entries = JSON.parse(localStorage.getItem(OFFLINE_LOGS_KEY) ?? '[]')
    return Array.isArray(entries) ? entries : []
  } catch {
    return []
  }
}

/** Hands the queue what an older release, or a page that ended too early, left in the list. */
export async function forwardOfflineLogs(): Promise<void> {
  for (const entry of getOfflineLogs()) if (!heldIds.has(entry.id)) await forwardLog(entry)
}

/** Keeps walked path points on the device that were not uploaded. Never throws. */
export function savePathPointsOffline(userId: string, points: GeoPoint[]): void {
  const key = `tq_offline_path_${userId}`
  try {
    const stored: GeoPoint[] = JSON.parse(localStorage.getItem(key) ?? '[]')
    localStorage.setItem(key, JSON.stringify([...stored, ...points].slice(-MAX_STORED_PATH_POINTS)))
  } catch {
    // This is the device's own record; the queue is what gets sent.
  }
  try {
    offlineService.enqueuePathPoints(userId, points)
  } catch (error) {
    logger.warn('Failed to queue path points in OfflineService', error)
  }
}

async function forwardLog(entry: LogEntry): Promise<void> {
  try {
    if (!offlineService.holdsEntry(entry.id)) enqueueLog(entry)
    if (!(await offlineService.whenSaved())) return
    removeOfflineLog(entry.id)
  } catch (error) {
    logger.warn('Failed to queue log in OfflineService', error)
  }
}

/** The queue knows no kind of its own for most entries: they travel as chat lines that say what they are. */
function enqueueLog({ id, timestamp, type, content, audience, ...entry }: LogEntry): void {
  const { userId = 'unknown', siteId = null } = (entry.metadata ?? {}) as { userId?: string; siteId?: string | null }
  const location = entry.location ?? null
  const metadata: EntryMetadata = {
    ...entry.metadata,
    originalLogId: id,
    originalTimestamp: timestamp,
    originalAudience: audience,
  }
  if (type === LogEntryType.SCAN) {
    const { checkpointId = 'unknown', checkpointName = 'Unknown Checkpoint' } = metadata as Record<string, string>
    const scan = { ...metadata, originalContent: content }
    offlineService.enqueueScan(userId, checkpointId, siteId, checkpointName, location, scan)
  } else if (type === LogEntryType.INCIDENT) {
    offlineService.enqueueIncident(userId, siteId, content, location, metadata)
  } else if (type === LogEntryType.CHAT) {
    offlineService.enqueueChat(userId, siteId, content, location, metadata)
  } else {
    offlineService.enqueueChat(userId, siteId, content, location, { ...metadata, originalType: type })
  }
}

function removeOfflineLog(entryId: string): void {
  writeOfflineLogs(getOfflineLogs().filter(({ id }) => id !== entryId))
}

function writeOfflineLogs(entries: LogEntry[]): void {
  try {
    localStorage.setItem(OFFLINE_LOGS_KEY, JSON.stringify(entries))
  } catch (error) {
    logger.warn('Failed to keep a timeline entry on the device', error)
  }
}
