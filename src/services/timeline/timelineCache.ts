/** The copy of the timeline in local storage: it shows the shift at once after a reload. */
import { MAX_CACHED_LOGS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { logsStorageKey } from '../../config/storageKeys'
import type { LogEntry } from '../../types/log'

const logger = createLogger('GuardLogs')

export const LOGS_CLEARED_EVENT = 'tq_logs_cleared'

const MAX_ENTRY_LENGTH = 51_200
const MAX_CACHE_LENGTH = 512_000
const COUNT_WHEN_LONG = 25
const COUNTS_WHEN_FULL = [20, 10]
const HEAVY_METADATA = ['aiImageAnalysis', 'base64', 'image', 'images']

/** Entries never change, only their list does, with every new one. */
const cachedTexts = new WeakMap<LogEntry, string>()
const reportedIds = new Set<string>()

export function readTimelineCache(userId: string, shiftId: string): LogEntry[] {
  return parseTimeline(localStorage.getItem(logsStorageKey(userId)), shiftId) ?? []
}

/** Null for a text that holds no entries of this shift. */
export function parseTimeline(json: string | null, shiftId: string): LogEntry[] | null {
  try {
    const cached = JSON.parse(json ?? 'null')
    return cached?.shiftId === shiftId && Array.isArray(cached.entries) ? cached.entries : null
  } catch (error) {
    logger.warn('The cached timeline cannot be read', error)
    return null
  }
}

export function writeTimelineCache(userId: string, shiftId: string, logs: LogEntry[]): void {
  if (logs.length === 0) return
  const texts = logs.slice(-MAX_CACHED_LOGS).map(toCachedText)
  const join = (count: number) => `{"shiftId":"${shiftId}","entries":[${texts.slice(-count).join()}]}`
  const isLong = join(MAX_CACHED_LOGS).length > MAX_CACHE_LENGTH
  const key = logsStorageKey(userId)
  for (const count of [isLong ? COUNT_WHEN_LONG : MAX_CACHED_LOGS, ...COUNTS_WHEN_FULL]) {
    if (count === COUNTS_WHEN_FULL.at(-1)) removeCachedPaths()
    try {
      localStorage.setItem(key, join(count))
      return
    } catch (error) {
      logger.warn('Failed to cache the timeline:', error)
    }
  }
  // An outdated copy is worse than none.
  localStorage.removeItem(key)
}

/** At the start and the end of a patrol; every timeline of the officer on this page empties itself. */
export function clearStoredShiftLogs(userId: string): void {
  localStorage.removeItem(logsStorageKey(userId))
  window.dispatchEvent(new CustomEvent(LOGS_CLEARED_EVENT, { detail: { userId } }))
}

function toCachedText(entry: LogEntry): string {
  const known = cachedTexts.get(entry)
  if (known !== undefined) return known
  let text = JSON.stringify(entry)
  if (text.length > MAX_ENTRY_LENGTH) {
    const size = Math.round(text.length / 1024)
    if (!reportedIds.has(entry.id)) {
      logger.warn(`Log entry ${entry.id} exceeds size limit (${size}KB), stripping large data`)
    }
    reportedIds.add(entry.id)
    const metadata = Object.entries(entry.metadata ?? {}).filter(([key]) => !HEAVY_METADATA.includes(key))
    text = JSON.stringify({ ...entry, metadata: Object.fromEntries(metadata) })
  }
  cachedTexts.set(entry, text)
  return text
}

/** The paths of any user: the backend has most of them. */
function removeCachedPaths(): void {
  for (const key of Object.keys(localStorage)) if (key.startsWith('tq_path_')) localStorage.removeItem(key)
}
