import { useEffect, useMemo, useState } from 'react'
import { createLogger } from '../../../config/logger'
import type { PatrolLocationCheck } from '../../../types/gps'
import type { Site } from '../../../types/site'
import { validateCoordinatesForAddress } from '../../../utils/usAddress'

const logger = createLogger('usePatrolGPS')

export type PatrolGpsState = ReturnType<typeof usePatrolGPS>

/** The officer's position as the set-up sees it: the map's latest verdict, and the officer's own word for it. */
export function usePatrolGPS(
  selectedSite: Site | null,
  mapboxGPSState: PatrolLocationCheck | null,
  mapboxRetryGPS: (() => void) | null,
) {
  const [forceAccepted, setForceAccepted] = useState(false)
  const [acceptedSiteId, setAcceptedSiteId] = useState(selectedSite?.id)
  // Being at one site says nothing about being at another.
  if (selectedSite?.id !== acceptedSiteId) {
    setAcceptedSiteId(selectedSite?.id)
    setForceAccepted(false)
  }

  const siteLocation = useMemo(() => judgeSiteLocation(selectedSite), [selectedSite])
  useEffect(() => {
    if (!selectedSite || !siteLocation.reason) return
    const { name, address, location } = selectedSite
    logger.info('Site coordinates may not match address', { name, address, location, reason: siteLocation.reason })
  }, [selectedSite, siteLocation])

  const location = mapboxGPSState?.location ?? null
  const accuracy = mapboxGPSState?.accuracy ?? null
  const status = mapboxGPSState?.status ?? 'initializing'
  const isUsable = status === 'locked' || status === 'weak_signal'
  const canForceAccept = mapboxGPSState?.needsIndoorOverride ?? false
  const isOnSite = mapboxGPSState?.isOnSite ?? true
  const forceAcceptLocation = () => setForceAccepted(true)

  return {
    gps: { status, accuracy, location, isUsable, forceAccepted, canForceAccept, forceAcceptLocation },
    handleRetryGPS() {
      if (!mapboxRetryGPS) return
      logger.info('Retrying GPS via Mapbox')
      mapboxRetryGPS()
    },
    siteLocationValid: siteLocation.isValid,
    isOffSite: !isOnSite,
    canStartPatrol: (forceAccepted && location !== null) || (mapboxGPSState?.canStartPatrol ?? false),
    showIndoorOverride: !forceAccepted && location !== null && canForceAccept && !isUsable,
    userLocation: location,
    locationAccuracy: accuracy,
    currentGPSStatus: status,
    isGPSUsable: isUsable && location !== null,
    isOnSiteUnified: isOnSite,
    distanceToSiteUnified: mapboxGPSState?.distanceToSite ?? null,
    forceAcceptLocation,
  }
}

function judgeSiteLocation(site: Site | null): { isValid: boolean; reason?: string } {
  const { lat, lng } = site?.location ?? {}
  if (!site || !Number.isFinite(lat) || !Number.isFinite(lng)) return { isValid: false }
  const [latitude, longitude] = [Number(lat), Number(lng)]
  if ((latitude === 0 && longitude === 0) || Math.abs(latitude) > 90 || Math.abs(longitude) > 180) {
    return { isValid: false }
  }
  if (!site.address) return { isValid: true }
  const { valid, reason } = validateCoordinatesForAddress(latitude, longitude, site.address)
  return { isValid: valid, reason }
}
