import { DEFAULT_GEOFENCE_RADIUS_M } from '../config/constants'
import type { SiteVerification } from '../types/patrol'
import type { GeoPoint, Site } from '../types/site'
import { calculateDistance, formatDistance } from './distance'

const MAX_ALERT_ACCURACY_M = 50

type Position = Pick<GeoPoint, 'lat' | 'lng' | 'accuracy'>

export interface OffSiteAlert {
  verification: SiteVerification
  alertDetails: string
  metadata: Record<string, unknown>
}

/** How far past its radius a site still counts as reached: positions drift. */
export function getDriftBuffer(radiusM: number): number {
  return Math.max(25, Math.min(40, 0.2 * radiusM))
}

/** A site that was never located is stored at 0, 0. */
export function hasPosition(site: { location?: Pick<GeoPoint, 'lat' | 'lng'> }): boolean {
  return site.location !== undefined && (site.location.lat !== 0 || site.location.lng !== 0)
}

/** Null without a fix or a place of the site to compare it with. */
export function verifyOnSite(
  position: Position | null | undefined,
  site: { location: Pick<GeoPoint, 'lat' | 'lng'>; geofenceRadius?: number },
): SiteVerification | null {
  if (!position || !hasPosition(site)) return null
  const distanceMeters = calculateDistance(position.lat, position.lng, site.location.lat, site.location.lng)
  const effectiveDistanceMeters = Math.max(0, distanceMeters - (position.accuracy ?? 0))
  const geofenceRadiusMeters = site.geofenceRadius || DEFAULT_GEOFENCE_RADIUS_M
  const geofenceBufferMeters = getDriftBuffer(geofenceRadiusMeters)
  const isOffSite = effectiveDistanceMeters > geofenceRadiusMeters + geofenceBufferMeters
  return {
    distanceMeters,
    effectiveDistanceMeters,
    geofenceRadiusMeters,
    geofenceBufferMeters,
    isOffSite,
    isOnSite: !isOffSite,
    alertEligible: isOffSite && position.accuracy !== undefined && position.accuracy <= MAX_ALERT_ACCURACY_M,
  }
}

/** How an entry's metadata tells where it was recorded. */
export function describeVerification(verification: SiteVerification) {
  return {
    siteRadiusMeters: verification.geofenceRadiusMeters,
    siteDistanceMeters: verification.distanceMeters,
    siteEffectiveDistanceMeters: verification.effectiveDistanceMeters,
    locationVerification: verification.isOffSite ? 'OFF_SITE' : 'ON_SITE',
  }
}

/** What administrators are told of an action away from the site; null when there is nothing to tell. */
export function buildOffSiteAlert(
  actionType: 'CHECK_IN' | 'INCIDENT',
  officerName: string,
  position: Position | null | undefined,
  site: Site,
): OffSiteAlert | null {
  const verification = verifyOnSite(position, site)
  if (!position || !verification?.alertEligible) return null
  const action = actionType === 'CHECK_IN' ? 'checked in at' : 'reported an incident at'
  const distance = formatDistance(verification.distanceMeters)
  return {
    verification,
    alertDetails: `${officerName} ${action} "${site.name}" but GPS shows they were ${distance} away from the site.`,
    metadata: {
      siteId: site.id,
      siteName: site.name,
      siteBufferMeters: verification.geofenceBufferMeters,
      ...describeVerification(verification),
      actionType,
      gpsAccuracy: position.accuracy ?? null,
      guardLocation: { lat: position.lat, lng: position.lng },
    },
  }
}
