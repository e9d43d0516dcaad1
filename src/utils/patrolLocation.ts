import { DEFAULT_GEOFENCE_RADIUS_M, GEOFENCE_TOLERANCE_M, GPS_ACCURACY_MODERATE_M } from '../config/constants'
import type { GpsFix, GpsSignalState, PatrolLocationCheck } from '../types/gps'
import type { Site } from '../types/site'
import { calculateDistance } from './distance'
import { validateCoordinatesForAddress } from './usAddress'

/** A fix this coarse comes from a network address, not from GPS. */
const IP_ONLY_ACCURACY_M = 1000

export interface PatrolPosition {
  status: GpsSignalState
  location: GpsFix | null
  accuracy: number | null
}

/** How the officer confirmed being on site: indoors, where GPS is weak, or on a computer, which has none. */
export type OnSiteConfirmation = 'indoor' | 'computer'

export function checkPatrolLocation(
  site: Site | null,
  { status, location, accuracy }: PatrolPosition,
  confirmation: OnSiteConfirmation | null = null,
): PatrolLocationCheck {
  const siteLocationValid = isSiteLocationValid(site)
  const distanceToSite =
    site && location && siteLocationValid
      ? calculateDistance(location.lat, location.lng, site.location.lat, site.location.lng)
      : null
  const reachM = (site?.geofenceRadius || DEFAULT_GEOFENCE_RADIUS_M) + GEOFENCE_TOLERANCE_M + (accuracy ?? 0)
  const isOnSite = distanceToSite === null || distanceToSite <= reachM
  const hasFix = hasPosition(status)
  const isPrecise = accuracy !== null && accuracy > 0 && accuracy <= GPS_ACCURACY_MODERATE_M
  const isIndoors = site?.isIndoorSite ?? false
  const isConfirmedByHand = confirmation !== null

  const canStartPatrol = (() => {
    if (isConfirmedByHand) return true
    if (!siteLocationValid) return hasFix
    if (!hasFix || !isOnSite || isIpOnly(accuracy)) return false
    return isIndoors || isPrecise
  })()
  return {
    status,
    location,
    accuracy,
    distanceToSite,
    isOnSite,
    canStartPatrol,
    needsIndoorOverride:
      isIndoors &&
      confirmation !== 'indoor' &&
      !(status === 'locked' && isPrecise) &&
      (status === 'weak_signal' || (accuracy ?? 0) > GPS_ACCURACY_MODERATE_M),
    siteLocationValid,
    isConfirmedByHand,
  }
}

/** Whether to ask an officer at a computer, whose place is known by its network address at best. */
export function needsComputerConfirmation({ status, location, accuracy, isConfirmedByHand }: PatrolLocationCheck) {
  return isIpOnly(accuracy) && !isConfirmedByHand && location !== null && hasPosition(status)
}

function hasPosition(status: GpsSignalState): boolean {
  return status === 'locked' || status === 'weak_signal'
}

function isIpOnly(accuracy: number | null): boolean {
  return accuracy !== null && accuracy >= IP_ONLY_ACCURACY_M
}

/** A site whose coordinates nobody can trust keeps no officer from work. */
function isSiteLocationValid(site: Site | null): boolean {
  if (!site?.location) return false
  const { lat, lng } = site.location
  if (!Number.isFinite(lat) || !Number.isFinite(lng) || (lat === 0 && lng === 0)) return false
  return !site.address || validateCoordinatesForAddress(lat, lng, site.address).valid
}
