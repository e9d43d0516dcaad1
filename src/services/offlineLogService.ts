import { createLogger } from '../config/logger'
import { lastPathSaveKey, pathStorageKey } from '../config/storageKeys'
import { type LogEntry, LogEntryType } from '../types/log'
import type { EntryMetadata } from '../types/offline'
import type { PathPoint } from '../types/site'
import { readStoredJson } from '../utils/readStoredJson'
import { waitingMediaStore } from './media/waitingMediaStore'
import { OfflineStore } from './offline/offlineStore'
import { offlineService } from './offlineService'

const logger = createLogger('OfflineStorage')

const OFFLINE_LOGS_KEY = 'tq_offline_logs'
const MAX_STORED_PATH_POINTS = 500
const LOST_FILES = 'Photos or videos of this entry were lost: the app was closed before they were saved.'
/** Points that came while others went up are not among those. */
const PATH_UPLOAD_MS = 120_000

interface HeldEntry {
  id: string
  timestamp: number
  entry: LogEntry
}

const heldEntries = new OfflineStore<HeldEntry>(OFFLINE_LOGS_KEY)
const heldByThisPage = new Set<string>()

/**
 * Keeps a timeline entry on disk while it is being written, for the app may end in the middle. Returns the function
 * to call when the write has ended, either way. A later hold of the same entry takes the place of the first.
 */
export function holdLog(entry: LogEntry): () => void {
  heldByThisPage.add(entry.id)
  heldEntries.put('queue', { id: entry.id, timestamp: Date.now(), entry })
  return () => releaseLog(entry)
}

function releaseLog(entry: LogEntry): void {
  if (heldByThisPage.delete(entry.id)) heldEntries.put('done', { id: entry.id, timestamp: Date.now(), entry })
}

/** Keeps a timeline entry on the device whose write failed. Never throws. */
export function queueLogOffline(entry: LogEntry): void {
  const entries = getOfflineLogs()
  if (entries.some(({ id }) => id === entry.id)) return
  writeOfflineLogs([...entries, entry])
  void forwardLog(entry)
}

/** Puts the entry into the queue; resolves to false, and leaves nothing behind, when it is neither on disk nor sent. */
export async function keepLog(entry: LogEntry): Promise<boolean> {
  if (offlineService.holdsEntry(entry.id)) return true
  const actionId = enqueueLog(entry)
  if (await offlineService.whenSaved()) {
    // Its photos may have held it until now; from here on, it is for the queue.
    releaseLog(entry)
    return true
  }
  // Without any room on the device there may still be a network.
  await offlineService.syncAll()
  return !offlineService.removeAction(actionId)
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

/** Hands the queue what an older release, or a page that ended too early, left behind. */
export async function forwardOfflineLogs(): Promise<void> {
  for (const entry of getOfflineLogs()) await forwardLog(entry)
  let leftBehind: HeldEntry[] = []
  await heldEntries.read((records) => {
    leftBehind = [...records.values()].flatMap(({ action }) => action ?? [])
    void heldEntries.forgetDone(records.values())
  })
  for (const held of leftBehind) {
    if (heldByThisPage.has(held.id)) continue
    if (await forwardLog(await checkFiles(held.entry))) heldEntries.put('done', held)
  }
}

/** The app may have ended after the words were on disk, and before the photos were: nobody must wait for those. */
async function checkFiles(entry: LogEntry): Promise<LogEntry> {
  if (!entry.metadata?.isUploadPending || (await waitingMediaStore.find(entry.id).catch(() => true))) return entry
  const { isUploadPending, ...metadata } = entry.metadata
  return { ...entry, content: `${entry.content}\n${LOST_FILES}`, metadata }
}

/** Keeps walked path points on the device that were not uploaded. Never throws. */
export function savePathPointsOffline(userId: string, points: PathPoint[]): void {
  const key = pathRecordKey(userId)
  try {
    const stored: PathPoint[] = JSON.parse(localStorage.getItem(key) ?? '[]')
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

/** Begins the path of a patrol. */
export function keepStartPosition(userId: string, point: PathPoint): void {
  try {
    localStorage.setItem(pathStorageKey(userId), JSON.stringify([point]))
  } catch (error) {
    logger.warn('Failed to keep the first position on the device', error)
  }
  offlineService.enqueuePathPoints(userId, [point])
}

/** True when the queue has the entry on disk. */
async function forwardLog(entry: LogEntry): Promise<boolean> {
  try {
    if (!offlineService.holdsEntry(entry.id)) enqueueLog(entry)
    if (!(await offlineService.whenSaved())) return false
    removeOfflineLog(entry.id)
    return true
  } catch (error) {
    logger.warn('Failed to queue log in OfflineService', error)
    return false
  }
}

/** The queue knows no kind of its own for most entries: they travel as chat lines that say what they are. */
function enqueueLog({ id, timestamp, type, content, audience, ...entry }: LogEntry): string {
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
    return offlineService.enqueueScan(userId, checkpointId, siteId, checkpointName, location, scan)
  }
  if (type === LogEntryType.INCIDENT) {
    return offlineService.enqueueIncident(userId, siteId, content, location, metadata)
  }
  const typed = type === LogEntryType.CHAT ? metadata : { ...metadata, originalType: type }
  return offlineService.enqueueChat(userId, siteId, content, location, typed)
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

/** The next person at this phone must not find the officer's way. What may not be sent yet waits in the queue. */
export function stowPath(userId: string): void {
  const sentUntil = Number(localStorage.getItem(lastPathSaveKey(userId))) - PATH_UPLOAD_MS
  const path = readStoredJson<PathPoint[]>(pathStorageKey(userId), [])
  const unsent = path.filter(({ timestamp }) => timestamp > sentUntil)
  if (unsent.length > 0) offlineService.enqueuePathPoints(userId, unsent)
  for (const key of [pathStorageKey(userId), pathRecordKey(userId), lastPathSaveKey(userId)])
    localStorage.removeItem(key)
}

const pathRecordKey = (userId: string) => `tq_offline_path_${userId}`
