import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { createLogger } from '../../config/logger'
import { useToast } from '../../providers/ToastProvider'
import { isBackendConfigured } from '../../services/backendClient'
import { deleteLogEntry, updateLogEntryContent } from '../../services/logService'
import { buildGuardConversationId } from '../../services/shiftService'
import { clearStoredShiftLogs, readTimelineCache, writeTimelineCache } from '../../services/timeline/timelineCache'
import { fetchShiftTimeline } from '../../services/timelineService'
import type { LogEntry } from '../../types/log'
import { readFailureMessage } from '../../utils/describeFailure'
import { addUnknown, mergeTimeline } from '../../utils/timeline'
import { followDevice, followQueue, followRows } from './timelineSources'

const logger = createLogger('GuardLogs')

/** The officer's timeline of the shift, oldest entry first: what this device recorded and what the backend has. */
export function useGuardLogs(userId: string, shiftStart: number, shiftId: string) {
  const toast = useToast()
  const owner = useMemo(
    () => ({ userId, shiftId, conversationId: buildGuardConversationId(userId, shiftStart) }),
    [userId, shiftId, shiftStart],
  )
  const [logs, setLogs] = useState(() => readTimelineCache(userId, shiftId))
  const newestLogs = useRef(logs)
  const [queuedIds, setQueuedIds] = useState<string[]>([])
  /** The entries whose corrections are on their way. */
  const corrected = useRef<string[]>([])
  const readingUnderWay = useRef<Promise<void> | null>(null)
  const [hasMoreDbLogs, setHasMoreDbLogs] = useState(true)
  const [isLoadingMore, setIsLoadingMore] = useState(false)

  const change = useCallback((update: (logs: LogEntry[]) => LogEntry[]) => {
    newestLogs.current = update(newestLogs.current)
    setLogs(newestLogs.current)
  }, [])

  const fetchLogs = useCallback(() => {
    async function read() {
      try {
        if (isBackendConfigured()) {
          const before = newestLogs.current
          const unsettled = [...corrected.current]
          const stored = await fetchShiftTimeline(owner.shiftId, owner.conversationId)
          change((current) => followStored(current, before, stored, unsettled))
        }
        setHasMoreDbLogs(false)
      } catch (error) {
        logger.error('Failed to fetch logs', error)
      }
    }
    const reading = read().finally(() => {
      if (readingUnderWay.current === reading) readingUnderWay.current = null
    })
    readingUnderWay.current = reading
    return reading
  }, [owner, change])

  useEffect(() => {
    void fetchLogs()
    return followRows(owner, change, fetchLogs)
  }, [owner, change, fetchLogs])
  useEffect(() => followDevice(owner, change), [owner, change])
  useEffect(
    () => followQueue(owner, change, (ids) => setQueuedIds((known) => (known.join() === ids.join() ? known : ids))),
    [owner, change],
  )
  useEffect(() => writeTimelineCache(userId, shiftId, logs), [userId, shiftId, logs])

  const addLog = useCallback((entry: LogEntry) => change((current) => addUnknown(current, [entry])), [change])
  /** Takes the entry off this screen alone, where it was stored nowhere. */
  const removeLog = useCallback(
    (entryId: string) => change((current) => current.filter(({ id }) => id !== entryId)),
    [change],
  )

  /** The screen changes at once, and back when the change cannot be stored. */
  async function correct(id: string, show: () => void, store: () => Promise<void>, [title, message]: [string, string]) {
    const before = newestLogs.current.filter((entry) => entry.id === id)
    show()
    corrected.current.push(id)
    try {
      await store()
    } catch (error) {
      logger.error(`${title}:`, id, error)
      change((current) => mergeTimeline(current, before))
      toast.error(title, readFailureMessage(error, message))
      throw error
    } finally {
      corrected.current.splice(corrected.current.indexOf(id), 1)
    }
  }
  /** Rejects when the text could not be stored, after the officer was told. */
  function updateLog(id: string, content: string): Promise<void> {
    const show = () => change((current) => current.map((entry) => (entry.id === id ? { ...entry, content } : entry)))
    const failure: [string, string] = ['Entry Not Changed', 'Your change could not be saved. Please try again.']
    return correct(id, show, () => updateLogEntryContent(id, content), failure)
  }
  /** Rejects when the entry could not be deleted, after the officer was told. */
  function deleteLog(id: string): Promise<void> {
    const failure: [string, string] = ['Entry Not Deleted', 'The entry could not be deleted. Please try again.']
    return correct(
      id,
      () => removeLog(id),
      () => deleteLogEntry(id),
      failure,
    )
  }

  /** Resolves when the timeline is complete, or could not be read. */
  async function loadOlderLogs(): Promise<void> {
    if (!hasMoreDbLogs) return
    setIsLoadingMore(true)
    await (readingUnderWay.current ?? fetchLogs())
    setIsLoadingMore(false)
  }

  return {
    logs,
    /** The entries that only this device has so far. */
    queuedIds,
    addLog,
    removeLog,
    updateLog,
    deleteLog,
    clearLogs: () => clearStoredShiftLogs(userId),
    loadOlderLogs,
    hasMoreDbLogs,
    isLoadingMore,
  }
}

/** The list after a reading that began when it was as `before`, and corrections of the `unsettled` were on their way. */
function followStored(current: LogEntry[], before: LogEntry[], stored: LogEntry[], unsettled: string[]): LogEntry[] {
  const contents = new Map(current.map(({ id, content }) => [id, content]))
  // What was changed or deleted while the answer was on its way is in it as it was.
  const changed = new Set([
    ...unsettled,
    ...before.filter(({ id, content }) => contents.get(id) !== content).map(({ id }) => id),
  ])
  const storedIds = new Set(stored.map(({ id }) => id))
  // To a dead session the backend shows nothing.
  const deleted = new Set(
    before.filter(({ id, receivedAt }) => receivedAt && stored.length > 0 && !storedIds.has(id)).map(({ id }) => id),
  )
  return mergeTimeline(
    current.filter(({ id }) => !deleted.has(id)),
    stored.filter(({ id }) => !changed.has(id)),
  )
}
