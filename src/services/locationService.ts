/** Turns the positions of a patrol into arrivals and departures. */

import { DEFAULT_GEOFENCE_RADIUS_M, GEOFENCE_TOLERANCE_M, GPS_POOR_ACCURACY_FLAG_M } from '../config/constants'
import { createLogger } from '../config/logger'
import type { GeofenceEventType } from '../types/offline'
import type { ScanVerification } from '../types/patrolEntry'
import type { GeoPoint } from '../types/site'
import { readTime } from '../utils/clock'
import { calculateDistance } from '../utils/distance'
import { getDriftBuffer } from '../utils/siteVerification'
import { readAnswer } from './backend/backendAnswers'
import { backendClient } from './backendClient'
import { offlineService } from './offlineService'
import { type GeofenceState, readGeofenceState, removeGeofenceState, writeGeofenceState } from './sites/geofenceStates'

const logger = createLogger('LocationService')

const WARM_UP_MS = 90_000
const EVENT_SPACING_MS = 60_000
const CONFIRMATIONS = 3
export const MAX_SCAN_DISTANCE_M = 50

export interface GeofenceEvent {
  organizationId: string
  userId: string
  siteId: string
  eventType: GeofenceEventType
  location: GeoPoint
  /** Metres to the site's centre. */
  distanceFromSite: number
  timestamp: number
  metadata: { siteName: string; geofenceRadius: number; alertLevel?: 'WARNING' }
}

const evaluations = new Map<string, Promise<unknown>>()

/** Begins the watch over an officer at a site, or goes on with that from before a reload. */
export function initGeofenceState(userId: string, siteId: string, isWithinGeofence: boolean): void {
  const pair = `${userId}:${siteId}`
  const fresh = { isWithinGeofence, lastEventType: null, lastEventTime: 0, consecutiveOutsideCount: 0 }
  writeGeofenceState(pair, readGeofenceState(pair) ?? fresh)
}

export function clearGeofenceState(userId: string, siteId: string): void {
  removeGeofenceState(`${userId}:${siteId}`)
}

/** Judges one position; positions of the same officer and site take turns. */
export function updateGeofenceState(
  userId: string,
  organizationId: string,
  siteId: string,
  siteName: string,
  position: GeoPoint,
  center: Pick<GeoPoint, 'lat' | 'lng'>,
  radiusM = DEFAULT_GEOFENCE_RADIUS_M,
): Promise<{ isWithinGeofence: boolean; event: GeofenceEvent | null }> {
  const pair = `${userId}:${siteId}`
  async function evaluate() {
    const now = readTime()
    const distanceFromSite = calculateDistance(position.lat, position.lng, center.lat, center.lng)
    const known = readGeofenceState(pair) ?? {
      isWithinGeofence: true,
      lastEventType: 'ARRIVAL',
      lastEventTime: now,
      consecutiveOutsideCount: 0,
    }
    const { eventType, ...state } = judgePosition(known, distanceFromSite, position.accuracy, radiusM, now)
    const event = eventType && {
      organizationId,
      userId,
      siteId,
      eventType,
      location: position,
      distanceFromSite,
      timestamp: now,
      metadata: {
        siteName,
        geofenceRadius: radiusM,
        ...(eventType === 'OFF_SITE_ALERT' && { alertLevel: 'WARNING' as const }),
      },
    }
    writeGeofenceState(pair, state)
    if (event) await recordGeofenceEvent(event)
    return { isWithinGeofence: state.isWithinGeofence, event }
  }
  const evaluation = (evaluations.get(pair) ?? Promise.resolve()).then(evaluate, evaluate)
  evaluations.set(pair, evaluation)
  return evaluation
}

/** GPS drifts: an officer has left only after three clear positions outside, and not right after the start. */
export function judgePosition(
  known: GeofenceState,
  distanceM: number,
  accuracyM: number | undefined,
  radiusM: number,
  now: number,
): GeofenceState & { eventType: GeofenceEventType | null } {
  const effectiveM = Math.max(0, distanceM - (accuracyM ?? 0))
  const isInside = effectiveM <= radiusM
  const isTooWide = (accuracyM ?? 0) > Math.max(45, Math.min(75, 0.5 * radiusM))
  const isClearlyOutside = !isInside && !isTooWide && effectiveM > radiusM + getDriftBuffer(radiusM)
  const initializedAt = known.initializedAt ?? now
  const isWarmingUp = now - initializedAt < WARM_UP_MS
  const isSpaced = now - known.lastEventTime > EVENT_SPACING_MS
  const consecutiveOutsideCount = isClearlyOutside ? known.consecutiveOutsideCount + 1 : 0

  const stay = (isWithinGeofence: boolean) => ({
    ...known,
    isWithinGeofence,
    initializedAt,
    consecutiveOutsideCount,
    eventType: null,
  })
  const raise = (isWithinGeofence: boolean, eventType: GeofenceEventType) => ({
    ...stay(isWithinGeofence),
    lastEventType: eventType,
    lastEventTime: now,
    eventType,
  })

  if (known.isWithinGeofence) {
    if (!isClearlyOutside || isWarmingUp || consecutiveOutsideCount < CONFIRMATIONS) return stay(true)
    return isSpaced ? raise(false, 'DEPARTURE') : stay(false)
  }
  const wasReported = known.lastEventType === 'OFF_SITE_ALERT'
  if (isInside) return isSpaced ? raise(true, wasReported ? 'RETURN' : 'ARRIVAL') : stay(true)
  const isFarOff = effectiveM > radiusM + GEOFENCE_TOLERANCE_M
  return isFarOff && !wasReported && !isWarmingUp && isSpaced ? raise(false, 'OFF_SITE_ALERT') : stay(false)
}

/** Goes to the backend, or to the queue when it is out of reach. */
export async function recordGeofenceEvent(event: GeofenceEvent): Promise<void> {
  const { organizationId, userId, siteId, eventType, location, distanceFromSite, timestamp } = event
  if (!backendClient) {
    logger.debug('Geofence event without a backend:', eventType)
    return
  }
  const accuracy = location.accuracy || undefined
  try {
    await readAnswer(
      backendClient.rpc('log_geofence_event', {
        p_organization_id: organizationId,
        p_user_id: userId,
        p_site_id: siteId,
        p_event_type: eventType,
        p_location_lat: location.lat,
        p_location_lng: location.lng,
        p_accuracy: accuracy ?? null,
        p_distance_from_site: distanceFromSite,
      }),
    )
  } catch (error) {
    logger.error('Error logging geofence event, queuing for offline retry:', error)
    offlineService.enqueueGeofenceEvent(userId, {
      organizationId,
      siteId,
      eventType,
      locationLat: location.lat,
      locationLng: location.lng,
      accuracy,
      distanceFromSite,
      timestamp,
    })
  }
}

/** Whether the officer stood at the checkpoint when scanning it. */
export function verifyCheckpointProximity(
  position: GeoPoint | null | undefined,
  checkpointLocation: Partial<GeoPoint> | null | undefined,
  maxDistanceM = MAX_SCAN_DISTANCE_M,
): ScanVerification {
  const unmeasured = { distanceMeters: -1, gpsAccuracy: position?.accuracy ?? null }
  if (!position) {
    return { ...unmeasured, verified: false, withinRange: false, message: 'Guard location unavailable' }
  }
  const { lat, lng } = checkpointLocation ?? {}
  if (lat === undefined || lng === undefined) {
    const message = 'Checkpoint location not configured - scan allowed'
    return { ...unmeasured, verified: true, withinRange: true, message }
  }
  const distanceMeters = calculateDistance(position.lat, position.lng, lat, lng)
  const accuracy = position.accuracy ?? 0
  const verified = distanceMeters - accuracy <= maxDistanceM
  const distance = Math.round(distanceMeters)
  const message = (() => {
    if (!verified) return `Too far from checkpoint - ${distance}m away (max ${Math.round(maxDistanceM)}m)`
    if (accuracy > GPS_POOR_ACCURACY_FLAG_M) return `Scan verified - poor GPS accuracy (+/-${Math.round(accuracy)}m)`
    return `Scan verified - ${distance}m from checkpoint`
  })()
  return { verified, withinRange: verified, distanceMeters, gpsAccuracy: position.accuracy ?? null, message }
}
