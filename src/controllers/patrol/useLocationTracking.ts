import { useCallback, useEffect, useRef, useState } from 'react'
import {
  GPS_POOR_ACCURACY_FLAG_M,
  GPS_SIGNAL_LOST_MS,
  GPS_SIGNAL_LOST_REJECTIONS,
  MAX_PATH_POINTS,
} from '../../config/constants'
import { createLogger } from '../../config/logger'
import { CoarsePositionError, getBestPosition } from '../../services/positionService'
import type { ManualCheckInResult } from '../../types/patrol'
import type { GeoPoint, PathPoint, Site } from '../../types/site'
import { verifyOnSite } from '../../utils/siteVerification'

const logger = createLogger('LocationTracking')

const NO_REJECTIONS = { count: 0, since: 0 }

interface TrackedPatrol {
  site: Site
  shiftId: string
  knownPath: PathPoint[]
  isPaused: boolean
  /** Of a device that only looks on, the place is no part of the patrol's path. */
  isHere: boolean
}

/** Where the officer is: one fix at the start, then one with each manual check-in. The phone is not followed. */
export function useLocationTracking({ site, shiftId, knownPath, isPaused, isHere }: TrackedPatrol) {
  const [currentLocation, setCurrentLocation] = useState<GeoPoint | null>(null)
  const [pathHistory, setPathHistory] = useState(knownPath)
  const [gpsSignalLost, setGpsSignalLost] = useState(false)
  const unsavedPathPointsRef = useRef<PathPoint[]>([])
  const lastPoint = useRef<GeoPoint | null>(null)
  const rejections = useRef(NO_REJECTIONS)

  const reject = useCallback(() => {
    const { count, since } = rejections.current
    const next = { count: count + 1, since: since || Date.now() }
    rejections.current = next
    const durationMs = Date.now() - next.since
    if (next.count < GPS_SIGNAL_LOST_REJECTIONS && durationMs < GPS_SIGNAL_LOST_MS) return
    logger.warn(`GPS signal lost: ${next.count} consecutive rejections over ${Math.round(durationMs / 1000)}s`)
    setGpsSignalLost(true)
  }, [])

  const takeFix = useCallback(async (): Promise<GeoPoint> => {
    try {
      const { latitude: lat, longitude: lng, accuracy, timestamp } = await getBestPosition()
      const point = { lat, lng, accuracy, timestamp, shiftId }
      rejections.current = NO_REJECTIONS
      setGpsSignalLost(false)
      setCurrentLocation(point)
      if (isHere && !isSamePoint(point, lastPoint.current)) {
        unsavedPathPointsRef.current.push(point)
        setPathHistory((path) => [...path, point].slice(-MAX_PATH_POINTS))
        lastPoint.current = point
      }
      return point
    } catch (error) {
      reject()
      throw error
    }
  }, [shiftId, isHere, reject])

  useEffect(() => {
    if (isPaused) return
    takeFix().catch((error) => logger.warn('No first position:', error))
  }, [takeFix, isPaused])

  async function performManualCheckIn(): Promise<ManualCheckInResult> {
    try {
      const location = await takeFix()
      const accuracyWarning = (location.accuracy ?? 0) > GPS_POOR_ACCURACY_FLAG_M
      if (accuracyWarning) {
        logger.warn(
          `Manual check-in flagged poor accuracy: ${location.accuracy}m (Threshold: ${GPS_POOR_ACCURACY_FLAG_M}m). Photo fallback may be required.`,
        )
      }
      const verification = verifyOnSite(location, site)
      return {
        success: true,
        location,
        accuracyWarning,
        distanceToSite: verification?.distanceMeters,
        offSiteWarning: verification?.isOffSite ?? false,
        siteRadiusMeters: verification?.geofenceRadiusMeters,
      }
    } catch (error) {
      logger.warn('No position for a check-in:', error)
      const isCoarse = error instanceof CoarsePositionError
      return {
        success: false,
        error: isCoarse
          ? 'GPS accuracy is too poor. Please move outside or to a clear area.'
          : 'Failed to acquire GPS location. Please check your device settings.',
      }
    }
  }

  return { currentLocation, pathHistory, gpsSignalLost, unsavedPathPointsRef, performManualCheckIn }
}

function isSamePoint(one: GeoPoint, other: GeoPoint | null): boolean {
  return other !== null && one.lat === other.lat && one.lng === other.lng && one.timestamp === other.timestamp
}
