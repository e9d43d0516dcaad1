import { useEffect, useRef, useState } from 'react'
import { DEFAULT_GEOFENCE_RADIUS_M, GEOFENCE_MAX_ACCURACY_M } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { lastGeofenceAlertKey } from '../../config/storageKeys'
import {
  clearGeofenceState,
  type GeofenceEvent,
  initGeofenceState,
  updateGeofenceState,
} from '../../services/locationService'
import type { GeoPoint, Site } from '../../types/site'
import type { User } from '../../types/user'

const logger = createLogger('GuardView')

const GEOFENCE_CHECK_INTERVAL_MS = 30_000
const GEOFENCE_ALERT_SUPPRESS_MS = 300_000

/** Watches whether the officer is on the site, as new positions come in. */
export function useGeofenceNotice(user: User, site: Site, position: GeoPoint | null) {
  const [notice, setNotice] = useState<GeofenceEvent | null>(null)
  const lastCheck = useRef(0)
  const { id: userId, organizationId } = user
  const { id: siteId, name: siteName, location, geofenceRadius } = site
  const lat = location?.lat
  const lng = location?.lng

  useEffect(() => {
    initGeofenceState(userId, siteId, true)
    return () => clearGeofenceState(userId, siteId)
  }, [userId, siteId])

  useEffect(() => {
    if (!position || lat === undefined || lng === undefined || (lat === 0 && lng === 0)) return
    if (!organizationId) {
      logger.error('User organizationId is missing - cannot perform geofence check')
      return
    }
    // Not the time of day: a clock that is set back would end the checks for as long.
    const now = performance.now()
    if (lastCheck.current && now - lastCheck.current <= GEOFENCE_CHECK_INTERVAL_MS) return
    if (position.accuracy && position.accuracy > GEOFENCE_MAX_ACCURACY_M) {
      logger.warn('Skipping geofence check due to poor GPS accuracy:', position.accuracy)
      return
    }
    lastCheck.current = now
    let isCurrent = true
    const radius = geofenceRadius || DEFAULT_GEOFENCE_RADIUS_M
    updateGeofenceState(userId, organizationId, siteId, siteName, position, { lat, lng }, radius).then(
      ({ event }) => {
        if (isCurrent && event && mayTell(event)) setNotice(event)
      },
      (error) => logger.error('Geofence check failed:', error),
    )
    return () => {
      isCurrent = false
    }
  }, [position, userId, organizationId, siteId, siteName, lat, lng, geofenceRadius])

  return { notice, dismissNotice: () => setNotice(null) }
}

/** A reload must not tell the same departure again. */
function mayTell({ userId, siteId }: GeofenceEvent): boolean {
  const key = lastGeofenceAlertKey(userId, siteId)
  const now = Date.now()
  if (now - Number(sessionStorage.getItem(key) ?? 0) < GEOFENCE_ALERT_SUPPRESS_MS) {
    logger.info('Suppressing repeated geofence alert on refresh')
    return false
  }
  sessionStorage.setItem(key, String(now))
  return true
}
