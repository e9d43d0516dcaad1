import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import { GPS_ACCURACY_POOR_M, MINUTE_MS } from '../../../config/constants'
import { createLogger } from '../../../config/logger'
import { useAction } from '../../../controllers/useAction'
import { useIsOnline } from '../../../controllers/useIsOnline'
import { useLoad } from '../../../controllers/useLoad'
import { useAuth } from '../../../providers/AuthProvider'
import { useData } from '../../../providers/DataProvider'
import { keepPatrolSite, readPatrolSite } from '../../../services/patrolSiteService'
import { updateSiteLocation } from '../../../services/sites/siteEditing'
import type { PatrolLocationCheck } from '../../../types/gps'
import type { PatrolStartOptions } from '../../../types/patrol'
import type { ListedSite, Site } from '../../../types/site'
import type { User } from '../../../types/user'
import { findChangedOrders } from '../../../utils/changedOrders'
import { readTime } from '../../../utils/clock'
import { readFailureMessage } from '../../../utils/describeFailure'
import { checkGuardCardEligibility } from '../../../utils/guardCard'
import { isAdministrator } from '../../../utils/roles'
import { type PatrolGpsState, usePatrolGPS } from './usePatrolGPS'

const logger = createLogger('PatrolSetup')

/** A fix this coarse comes from a network address. */
const COARSE_ACCURACY_M = 1000
/** Maps put large sites at the wrong entrance: with a fix this good, an administrator at the gate may move them there. */
const MOVING_ACCURACY_M = 50
/** A phone that was put away with the briefing open may be elsewhere when it is taken out again. */
const MAX_FIX_AGE_MS = 2 * MINUTE_MS

export interface PatrolSetupProps {
  sites: ListedSite[]
  /** Resolves true when the patrol started. */
  onConfirm: (site: Site, options?: PatrolStartOptions) => Promise<boolean>
  onCancel: () => void
  isStartingPatrol?: boolean
}

/** What keeps the patrol from starting. */
export interface Obstacle {
  title: string
  text: string
  retry?: () => Promise<void>
}

export type PatrolSetupState = ReturnType<typeof usePatrolSetup>

export function usePatrolSetup({ sites, onConfirm, isStartingPatrol = false }: PatrolSetupProps) {
  const { currentUser, dbConnected } = useAuth()
  const { refreshData, loadingState } = useData()
  const [step, setStep] = useState<1 | 2>(1)
  const [siteId, setSiteId] = useState('')
  /** The site as the officer began to read of it. */
  const [opened, setOpened] = useState<Site | null>(null)
  /** As the officer has confirmed to have read it: another one, or changed orders, have to be read anew. */
  const [confirmed, setConfirmed] = useState<Site | null>(null)
  const [check, setCheck] = useState<PatrolLocationCheck | null>(null)
  const [retryMap, setRetryMap] = useState<(() => void) | null>(null)
  const [movedSiteId, setMovedSiteId] = useState<string | null>(null)

  const userId = currentUser?.id
  const listed = sites.find(({ id }) => id === siteId) ?? null
  const whole = useLoad(
    async () => (userId && siteId && dbConnected ? readPatrolSite(userId, siteId) : null),
    [userId, siteId, dbConnected],
  )
  const { data: read, reload } = whole
  const changedAt = listed?.updatedAt && read?.updatedAt && listed.updatedAt > read.updatedAt && listed.updatedAt
  useEffect(() => {
    if (changedAt) void reload()
  }, [changedAt, reload])
  const isOnline = useIsOnline()
  const retryFailed = useEffectEvent(() => {
    if (whole.status === 'failed') void reload()
  })
  useEffect(() => {
    if (isOnline) retryFailed()
  }, [isOnline])
  // Without a backend, the list has everything.
  const placed = useMemo(
    () => (dbConnected ? listed && placeOnly(listed) : (listed as Site | null)),
    [listed, dbConnected],
  )
  const site = read ?? placed
  const location = usePatrolGPS(site, check, retryMap)
  const { gps, userLocation, locationAccuracy, distanceToSiteUnified: distanceM } = location
  const isLoadingSites = sites.length === 0 && loadingState === 'loading'
  const isAdmin = currentUser !== null && (isAdministrator(currentUser) || currentUser.isSuperAdmin === true)
  const isCoarse = (locationAccuracy ?? 0) >= COARSE_ACCURACY_M
  const isFarOff = !location.isOnSiteUnified && location.isGPSUsable && !gps.forceAccepted && distanceM !== null

  const fixSiteLocation = useAction(
    async () => {
      if (!site || !userLocation || !currentUser?.id) {
        logger.warn('Cannot update site location: missing data')
        return
      }
      const { lat, lng } = userLocation
      await updateSiteLocation(site.id, { lat, lng, timestamp: readTime() }, currentUser.id)
      logger.info('Site location updated successfully')
      setMovedSiteId(site.id)
      await refreshData()
    },
    { title: 'Location Update Failed' },
  )

  function handleAuthorizeDeployment() {
    if (!site || whole.status !== 'loaded' || isStartingPatrol) return
    navigator.vibrate?.(15)
    logger.info('Starting patrol for site:', site.name)
    // Whoever has read it to the end did not see what changed above.
    const news = opened ? findChangedOrders(site, opened) : []
    // The provider tells the officer how the start went.
    void onConfirm(news.length > 0 ? { ...site, news } : site, describeStart(location, check)).then((isStarted) => {
      if (isStarted && userId) keepPatrolSite(userId, site)
    })
  }

  function findObstacle(): Obstacle | null {
    if (whole.status === 'failed') {
      const text = readFailureMessage(whole.error, 'The site and its checkpoints could not be loaded.')
      return { title: 'Site Not Loaded', text, retry: whole.reload }
    }
    if (sites.length === 0 && loadingState === 'error' && dbConnected) {
      return { title: 'Sites Not Loaded', text: 'The list of sites could not be loaded.', retry: refreshData }
    }
    return isLoadingSites ? null : findRefusal(sites, currentUser, isAdmin)
  }

  return {
    obstacle: findObstacle(),
    isLoadingSites,
    isLoadingCheckpoints: whole.status === 'loading',
    ...{ step, site, chooseSite: setSiteId, isStartingPatrol, isAdmin },
    setStep(next: 1 | 2) {
      setStep(next)
      setOpened(site)
    },
    officer: currentUser?.name,
    isBriefingRead: site !== null && site.id === confirmed?.id && findChangedOrders(site, confirmed).length === 0,
    setIsBriefingRead: (isRead: boolean) => setConfirmed(isRead ? site : null),
    location,
    isCoarse,
    /** Metres; null unless the officer is known to be elsewhere. */
    offSiteDistanceM: isFarOff ? distanceM : null,
    canContinue: site !== null && whole.status === 'loaded' && location.canStartPatrol,
    canOverride:
      site !== null &&
      !gps.forceAccepted &&
      gps.canForceAccept &&
      (isCoarse || (userLocation !== null && !gps.isUsable)),
    canFixSite:
      isAdmin &&
      isFarOff &&
      locationAccuracy !== null &&
      locationAccuracy > 0 &&
      locationAccuracy <= MOVING_ACCURACY_M &&
      movedSiteId !== siteId,
    isSiteMoved: site !== null && movedSiteId === site.id,
    fixSiteLocation,
    handleAuthorizeDeployment,
    receiveCheck(newest: PatrolLocationCheck) {
      const { status, accuracy, isOnSite, canStartPatrol } = newest
      logger.info('Mapbox GPS state:', { status, accuracy, isOnSite, canStartPatrol })
      setCheck(newest)
    },
    receiveRetry: (retry: (() => void) | null) => setRetryMap(() => retry),
  }
}

/** Enough for the map and the distance, until the whole site is here for the briefing. */
function placeOnly(listed: ListedSite): Site {
  const location = { ...listed.location, timestamp: 0 }
  return { ...listed, location, checkpoints: [], contactName: '', contactPhone: '', instructions: '' }
}

/** What will refuse the start whatever is chosen here. An officer's home leads here only with a valid card. */
function findRefusal(sites: ListedSite[], user: User | null, isAdmin: boolean): Obstacle | null {
  if (sites.length === 0) {
    const text = isAdmin
      ? 'Add your first one under "Deployments" in the menu.'
      : 'Ask your administrator to add the first one.'
    return { title: 'No sites yet', text }
  }
  if (!isAdmin || !user || user.is_demo) return null
  const { canStartPatrol, message } = checkGuardCardEligibility(user.guardCard)
  if (canStartPatrol) return null
  return { title: 'Cannot Start Patrol', text: `${message} You find it under "Global Logic", "My Profile".` }
}

/** What the patrol's record says about the officer's position, as it is at the very start. */
function describeStart(location: PatrolGpsState, check: PatrolLocationCheck | null): PatrolStartOptions {
  const { userLocation, locationAccuracy, distanceToSiteUnified, isOffSite, gps } = location
  const isAcceptedByMap = check?.isConfirmedByHand || (check?.needsIndoorOverride && check.canStartPatrol)
  const reason = (() => {
    if (!gps.forceAccepted) return null
    if (isOffSite) return 'OFF_SITE'
    return (locationAccuracy ?? 0) >= GPS_ACCURACY_POOR_M ? 'WEAK_GPS' : 'INDOOR'
  })()
  const overrideUsed = gps.forceAccepted || isAcceptedByMap === true
  const isOld = userLocation !== null && Date.now() - userLocation.timestamp > MAX_FIX_AGE_MS
  if (isOld && !overrideUsed) return { guardLocation: null, overrideUsed, reason }
  return {
    guardLocation: userLocation && { lat: userLocation.lat, lng: userLocation.lng },
    overrideUsed,
    reason,
    distanceToSite: distanceToSiteUnified ?? undefined,
    accuracy: locationAccuracy ?? undefined,
    ...(isOld && { isPlaceOld: true }),
  }
}
