import { createLogger } from '../../config/logger'
import { syncBackgroundActiveShift } from '../../services/backgroundRunner'
import { endPatrol, startPatrol as startBackendPatrol } from '../../services/guardService'
import { createLogEntry } from '../../services/logService'
import { createShift, createShiftEvent, takeBackShift } from '../../services/shiftService'
import { LogEntryType, PatrolLogAction } from '../../types/log'
import type { PatrolStartOptions } from '../../types/patrol'
import { ShiftEventType } from '../../types/shift'
import type { GeoPoint, Site } from '../../types/site'
import type { User } from '../../types/user'
import { readTime } from '../../utils/clock'
import { checkGuardCardEligibility } from '../../utils/guardCard'
import { hasPosition } from '../../utils/siteVerification'
import { clearShiftTraces } from './clearPatrol'
import type { PatrolStore } from './patrolStore'
import { reportOffSiteStart, reportOverride } from './startAlerts'

const logger = createLogger('PatrolContext')

/** False when the start was refused, after the officer has read why. Nothing is left of one that fails. */
export async function startPatrol(store: PatrolStore, site: Site, options?: PatrolStartOptions): Promise<boolean> {
  const { user, dbConnected, toast, setGuardViewMode } = store.surroundings
  if (!user || !mayStart(store, user)) return false

  let isClaimed = false
  let shiftId: string | null = null
  try {
    let startTime = readTime()
    if (dbConnected) {
      const result = await startBackendPatrol(user.id, site.id, site.name, user.role, user.organizationId)
      if (result.authError) toast.error('Session Expired', 'Please sign in again to start patrol.')
      else if (!result.success) toast.error('Cannot Start Patrol', result.error)
      if (!result.success) return false
      isClaimed = true
      startTime = result.startTime ?? startTime
    }
    clearShiftTraces(user.id)
    store.turns++
    store.set({ activeSite: site, shiftStartTime: startTime, shiftId: null })
    setGuardViewMode('ACTIVE_PATROL')

    const place = findStartPlace(site, options)
    if (dbConnected && user.organizationId) {
      shiftId = await createShift(user.id, site.id, user.organizationId, startTime)
      if (shiftId) {
        store.set({ shiftId })
        const content = `Patrol started at ${site.name}`
        const metadata = { siteName: site.name }
        createShiftEvent(shiftId, user.organizationId, ShiftEventType.SHIFT_START, content, place, metadata).catch(
          (error) => logger.error('Failed to create SHIFT_START event:', error),
        )
      }
    }
    if (options?.overrideUsed) {
      void reportOverride(user, site, options, place)
      toast.info('Location Confirmed', 'Your manual location confirmation has been logged.')
    }
    await recordStart(user, site, startTime, place, options)
    if (options) void reportOffSiteStart(user, site, options)
    void syncBackgroundActiveShift(user.id, site, startTime)
    toast.success('Patrol Started', `Now patrolling ${site.name}`)
    return true
  } catch (error) {
    if (store.getState().activeSite) {
      store.forget()
      setGuardViewMode('DASHBOARD')
    }
    if (isClaimed) {
      endPatrol(user.id, user.organizationId).catch((failure) =>
        logger.error('Failed to rollback guards table after patrol start failure:', failure),
      )
    }
    if (shiftId) void takeBackShift(shiftId)
    throw error
  }
}

function mayStart(store: PatrolStore, user: User): boolean {
  const { toast } = store.surroundings
  const { activeSite } = store.getState()
  if (activeSite) {
    toast.warning('Already on Patrol', `You are currently patrolling ${activeSite.name}`)
    return false
  }
  if (user.is_demo) return true
  const { status, canStartPatrol, message = 'Invalid Guard Card' } = checkGuardCardEligibility(user.guardCard)
  if (!canStartPatrol) {
    toast.error('Cannot Start Patrol', message)
    logger.warn('Patrol start blocked by guard card:', user.id, status, message)
  } else if (status === 'EXPIRING') toast.warning('Guard Card Expiring', message)
  return canStartPatrol
}

function findStartPlace(site: Site, options?: PatrolStartOptions): { lat: number; lng: number } | null {
  return options?.guardLocation ?? (hasPosition(site) ? site.location : null)
}

async function recordStart(
  user: User,
  site: Site,
  startTime: number,
  place: Pick<GeoPoint, 'lat' | 'lng'> | null,
  options?: PatrolStartOptions,
): Promise<void> {
  const { overrideUsed, reason, accuracy, distanceToSite } = options ?? {}
  const override = overrideUsed ? ` (GPS Override${reason ? `: ${reason}` : ''})` : ''
  const metadata = {
    category: 'SECURITY',
    action: PatrolLogAction.PATROL_START,
    siteName: site.name,
    ...(overrideUsed && { gpsOverride: true, gpsOverrideReason: reason, gpsAccuracy: accuracy, distanceToSite }),
  }
  const location = place && { lat: place.lat, lng: place.lng, timestamp: startTime }
  const content = `Patrol Started at ${site.name}${override}`
  const { organizationId } = user
  await createLogEntry(user.id, site.id, LogEntryType.SYSTEM, content, location, metadata, undefined, undefined, {
    organizationId,
    occurredAt: startTime,
  }).catch((error) => logger.error('Failed to create patrol start log:', error))
}
