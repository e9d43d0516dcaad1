import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import { createLogger } from '../../config/logger'
import type { GpsFix, GpsStatusUpdate, PatrolLocationCheck } from '../../types/gps'
import type { Site } from '../../types/site'
import { checkPatrolLocation, type OnSiteConfirmation, type PatrolPosition } from '../../utils/patrolLocation'
import { validateCoordinatesForAddress } from '../../utils/usAddress'

const logger = createLogger('PatrolMapbox')

const UNKNOWN_POSITION: PatrolPosition = { status: 'initializing', location: null, accuracy: null }

/** The verdict on a patrol start at the site, told to the owner at the start and at each change. */
export function usePatrolLocationCheck(site: Site | null, onChange?: (check: PatrolLocationCheck) => void) {
  const [position, setPosition] = useState(UNKNOWN_POSITION)
  const [confirmation, setConfirmation] = useState<OnSiteConfirmation | null>(null)
  const [confirmedSiteId, setConfirmedSiteId] = useState(site?.id)
  // Being at one site says nothing about being at another.
  if (site?.id !== confirmedSiteId) {
    setConfirmedSiteId(site?.id)
    setConfirmation(null)
  }

  const check = useMemo(() => checkPatrolLocation(site, position, confirmation), [site, position, confirmation])
  const tell = useEffectEvent((newest: PatrolLocationCheck) => onChange?.(newest))
  useEffect(() => tell(check), [check])
  useEffect(() => logDoubts(site), [site])
  const isUnverifiable = site !== null && !check.siteLocationValid && check.canStartPatrol && !check.isConfirmedByHand
  useEffect(() => {
    if (isUnverifiable) logger.warn('Site location invalid - allowing patrol start without location verification')
  }, [isUnverifiable])

  return {
    check,
    receiveStatus: ({ status, location, accuracy }: GpsStatusUpdate) =>
      setPosition((known) => ({ status, location: location ?? known.location, accuracy })),
    receiveLocation: (location: GpsFix) => setPosition((known) => ({ ...known, location })),
    confirm(by: OnSiteConfirmation) {
      if (by === 'indoor') logger.info('Indoor location override confirmed')
      else logger.info('Computer location override confirmed', { ...position, site: site?.name })
      setConfirmation(by)
    },
  }
}

function logDoubts(site: Site | null): void {
  if (!site?.location) return
  const { valid, reason } = validateCoordinatesForAddress(site.location.lat, site.location.lng, site.address)
  if (site.address && !valid) logger.warn('Site coordinates may not match address - please verify location', reason)
}
