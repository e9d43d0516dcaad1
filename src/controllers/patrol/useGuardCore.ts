import { useEffect, useState } from 'react'
import { HOUR_MS, MAX_PATH_POINTS, MINUTE_MS, SHIFT_EXTENSION_MIN } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { pathStorageKey } from '../../config/storageKeys'
import { usePatrol } from '../../providers/PatrolProvider'
import { GuardStatus } from '../../types/guard'
import { LogAudience, type LogEntry, LogEntryType } from '../../types/log'
import type { PathPoint, Site } from '../../types/site'
import type { User } from '../../types/user'
import { readTime } from '../../utils/clock'
import { findForgottenEnd } from '../../utils/forgottenWatch'
import { findLastPlace } from '../../utils/lastPlace'
import { mayHide } from '../../utils/mayHide'
import { readStoredJson } from '../../utils/readStoredJson'
import { useStableCallback } from '../useStableCallback'
import { useBatteryStatus } from './useBatteryStatus'
import { useCheckpointMonitor } from './useCheckpointMonitor'
import { useGuardLogs } from './useGuardLogs'
import { useLocationTracking } from './useLocationTracking'
import { usePatrolOfflineSync } from './usePatrolOfflineSync'
import { useShiftLimits } from './useShiftLimits'
import { useStatusHeartbeat } from './useStatusHeartbeat'
import { useVoiceSession } from './useVoiceSession'

const logger = createLogger('GuardLogic')

/** All that runs by itself while a patrol is under way. */
export function useGuardCore(user: User, site: Site, shiftStartTime: number, shiftId: string) {
  const [status, setStatus] = useState<GuardStatus>(GuardStatus.ON_PATROL)
  const [knownPath] = useState(() => readPath(user.id, shiftId))
  const { isHere, takeUpPatrol } = usePatrol()
  const battery = useBatteryStatus()
  const timeline = useGuardLogs(user.id, shiftStartTime, shiftId)
  /**
   * For what the officer does: whoever records something patrols with this device. A colleague may only look for the way to
   * sign the last officer out on a post's tablet.
   */
  const addWork = useStableCallback((entry: LogEntry) => {
    timeline.addLog(entry)
    // The app's own remarks say nothing of anybody.
    if (entry.type !== LogEntryType.SYSTEM || entry.audience !== LogAudience.OFFICER) takeUpPatrol(shiftId)
  })
  const { areLimitsKnown, ...limits } = useShiftLimits(user.id, shiftStartTime, shiftId)
  const { lockedAt, overrideUntil } = limits.shiftLimits
  // Whoever forgot to end the watch opens the app at home: that is no part of the patrol any more.
  const isPaused = !areLimitsKnown || lockedAt !== null
  const { unsavedPathPointsRef, ...tracking } = useLocationTracking({ site, shiftId, knownPath, isPaused, isHere })
  const { currentLocation, pathHistory } = tracking
  const { logs, addLog, removeLog, hasMoreDbLogs } = timeline
  const voice = useVoiceSession({ user, site, shiftId, addLog: addWork, removeLog })
  const monitor = useCheckpointMonitor({
    ...{ user, site, shiftId, shiftStartTime, logs, addLog, isHere, isPaused },
    extendedAt: overrideUntil ? overrideUntil - SHIFT_EXTENSION_MIN * MINUTE_MS : undefined,
    isTimelineComplete: !hasMoreDbLogs,
  })
  const trackingGap = usePatrolOfflineSync(user.id, unsavedPathPointsRef)
  const lastPlace = findLastPlace(logs, currentLocation)
  // A post's tablet stays awake beside a forgotten watch: some time after that was locked, its officer is missed, and it ends by
  // itself.
  const sinceWork = Math.max(lockedAt ?? 0, readTime() - 2 * HOUR_MS)
  const isAtWork =
    lockedAt === null || logs.some(({ type, timestamp }) => type !== LogEntryType.SYSTEM && timestamp > sinceWork)
  const isBeating = isHere && areLimitsKnown && isAtWork
  useStatusHeartbeat(isBeating, user, site.name, status, lastPlace, battery.level, mayHide(logs))

  useEffect(() => {
    if (pathHistory.length === 0) return
    try {
      localStorage.setItem(pathStorageKey(user.id), JSON.stringify(pathHistory.slice(-MAX_PATH_POINTS)))
    } catch (error) {
      logger.warn('Failed to keep the path on the device:', error)
    }
  }, [user.id, pathHistory])

  const forgottenSince = findForgottenEnd(
    { shiftStartTime, lockedAt, overrideUntil, logs, path: pathHistory },
    readTime(),
  )
  return {
    status,
    setStatus,
    battery,
    timeline: { ...timeline, addLog: addWork },
    ...limits,
    forgottenSince,
    ...tracking,
    voice,
    ...monitor,
    trackingGap,
  }
}

/** The path as it was before a reload, without that of an earlier shift. */
function readPath(userId: string, shiftId: string): PathPoint[] {
  const path = readStoredJson<PathPoint[]>(pathStorageKey(userId), [])
  return path.filter((point) => point.shiftId === shiftId)
}
