import { type RefObject, useCallback, useEffect, useRef, useState } from 'react'
import { PATH_SAVE_INTERVAL_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { lastPathSaveKey } from '../../config/storageKeys'
import { savePathPointsOffline } from '../../services/offlineLogService'
import type { PathPoint } from '../../types/site'
import { readTime } from '../../utils/clock'

const logger = createLogger('PatrolOfflineSync')

const GAP_MS = 2 * PATH_SAVE_INTERVAL_MS
const LEAVE_QUESTION = 'You have an active patrol. Are you sure you want to leave?'

/**
 * Uploads the walked path every five minutes, and leaves it with the device when the page may end. Mounted for as long as
 * the patrol runs.
 */
export function usePatrolOfflineSync(userId: string, unsavedPathPointsRef: RefObject<PathPoint[]>) {
  const [trackingGapMs, setTrackingGapMs] = useState<number | null>(null)
  const isUploading = useRef(false)

  const upload = useCallback(async () => {
    const points = [...unsavedPathPointsRef.current]
    if (points.length === 0 || isUploading.current) return
    isUploading.current = true
    try {
      const { success, failedCount, authError } = await uploadPath(points)
      if (!success) {
        logger.warn('Path point save did not complete', { failedCount, authError })
        return
      }
      // Points that came during the upload stay.
      unsavedPathPointsRef.current = unsavedPathPointsRef.current.filter((point) => !points.includes(point))
      localStorage.setItem(lastPathSaveKey(userId), String(readTime()))
    } catch (error) {
      logger.error('Error saving path points:', error)
    } finally {
      isUploading.current = false
    }
  }, [userId, unsavedPathPointsRef])

  useEffect(() => {
    const timer = setInterval(() => void upload(), PATH_SAVE_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [upload])

  useEffect(() => {
    const listeners = new AbortController()
    const { signal } = listeners

    function flush(): PathPoint[] {
      const points = unsavedPathPointsRef.current
      if (points.length === 0) return []
      unsavedPathPointsRef.current = []
      logger.info(`[OfflineSync] Saving ${points.length} points on unload/visibilitychange`)
      savePathPointsOffline(userId, points)
      return points
    }
    function findGap() {
      const savedAt = Number(localStorage.getItem(lastPathSaveKey(userId)))
      const gapMs = readTime() - savedAt
      if (!savedAt || gapMs <= GAP_MS || unsavedPathPointsRef.current.length === 0) return
      logger.warn(`Tracking gap detected: ${Math.round(gapMs / 60_000)} minutes since last path save`)
      setTrackingGapMs(gapMs)
    }
    function onVisibility() {
      if (document.visibilityState === 'visible') return findGap()
      const points = flush()
      // The queue has them, too: the backend keeps each point once.
      if (points.length === 0) return
      uploadPath(points).catch((error) => logger.warn('Could not save path points on visibility change:', error))
    }
    function onLeave(event: BeforeUnloadEvent) {
      event.preventDefault()
      // Older browsers ask only with a text, which they no longer show.
      event.returnValue = LEAVE_QUESTION
      flush()
    }

    findGap()
    document.addEventListener('visibilitychange', onVisibility, { signal })
    window.addEventListener('beforeunload', onLeave, { signal })
    return () => {
      listeners.abort()
      flush()
    }
  }, [userId, unsavedPathPointsRef])

  return {
    trackingGapDetected: trackingGapMs !== null,
    trackingGapMs,
    dismissTrackingGap: () => setTrackingGapMs(null),
  }
}

async function uploadPath(points: PathPoint[]) {
  const { saveGuardPathPoints } = await import('../../services/guardPathService')
  return saveGuardPathPoints(points)
}
