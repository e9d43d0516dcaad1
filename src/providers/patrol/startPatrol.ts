import { createLogger } from '../../config/logger'
import { SESSION_ID_KEY } from '../../config/storageKeys'
import { syncBackgroundActiveShift } from '../../services/device/backgroundRunner'
import { startPatrol as startBackendPatrol } from '../../services/guardService'
import { createLogEntry } from '../../services/logService'
import { keepStartPosition } from '../../services/offlineLogService'
import { sendPendingShiftReports } from '../../services/reports/pendingReportWatch'
import { updateSessionActivity } from '../../services/sessionService'
import { createShiftEvent, takeBackShift } from '../../services/shiftService'
import { writeTimelineCache } from '../../services/timeline/timelineCache'
import { type LogEntry, LogEntryType, PatrolLogAction } from '../../types/log'
import type { PatrolStartOptions } from '../../types/patrol'
import { ShiftEventType } from '../../types/shift'
import type { GeoPoint, Site } from '../../types/site'
import type { User } from '../../types/user'
import { readTime } from '../../utils/clock'
import { checkGuardCardEligibility } from '../../utils/guardCard'
import { hasPosition, verifyOnSite } from '../../utils/siteVerification'
import { clearShiftTraces } from './clearPatrol'
import type { PatrolStore } from './patrolStore'
import { restoreSession } from './restoreSession'
import { reportOffSiteStart, reportOverride } from './startAlerts'

const logger = createLogger('PatrolContext')

/** False when the start was refused, after the officer has read why. Nothing is left of one that fails. */
export async function startPatrol(store: PatrolStore, site: Site, options?: PatrolStartOptions): Promise<boolean> {
  const { user, dbConnected, toast, setGuardViewMode } = store.surroundings
  if (!user || !mayStart(store, user)) return false

  // Everything that is recorded from now on names it, without a network too.
  const shiftId = crypto.randomUUID()
  let isClaimed = false
  try {
    let startTime = readTime()
    if (dbConnected) {
      const start = () => startBackendPatrol(user.id, site.id, site.name, user.role, user.organizationId, shiftId)
      // The last patrol may still wait to be ended by its report, which a line that has just come back lets through.
      await sendPendingShiftReports()
      let result = await start()
      const isLastEnded = !result.isOnPatrol || (await sendPendingShiftReports())
      if (result.isOnPatrol && isLastEnded) result = await start()
      if (!isLastEnded) {
        toast.error('Cannot Start Patrol', 'The end of your last patrol is still being sent. Try again in a moment.')
      } else if (result.authError) toast.error('Session Expired', 'Please sign in again to start patrol.')
      else if (result.isOnPatrol) {
        const onResume = () => void restoreSession(store)
        toast.error('Cannot Start Patrol', result.error, { onResume })
      } else if (!result.success) toast.error('Cannot Start Patrol', result.error)
      if (!result.success) return false
      isClaimed = true
      startTime = result.startTime ?? startTime
    }
    clearShiftTraces(user.id)
    if (options?.guardLocation) {
      // The position that has passed the test on site. The next one may be older than the tap, or take its time.
      const { guardLocation, accuracy } = options
      keepStartPosition(user.id, { ...guardLocation, accuracy, timestamp: startTime, shiftId })
    }
    const place = findStartPlace(site, options)
    const start = describeStart(site, startTime, place, options)
    writeTimelineCache(user.id, shiftId, [start])
    store.turns++
    store.set({ activeSite: site, shiftStartTime: startTime, shiftId, isHere: true })
    setGuardViewMode('ACTIVE_PATROL')

    // Or the next device of the officer signs this one out as idle.
    const sessionId = localStorage.getItem(SESSION_ID_KEY)
    if (sessionId) updateSessionActivity(sessionId).catch((error) => logger.warn('Not marked as on patrol:', error))

    if (dbConnected && user.organizationId) {
      const content = `Patrol started at ${site.name}`
      const metadata = { siteName: site.name }
      createShiftEvent(shiftId, user.organizationId, ShiftEventType.SHIFT_START, content, place, metadata).catch(
        (error) => logger.error('Failed to create SHIFT_START event:', error),
      )
    }
    if (options?.overrideUsed) {
      void reportOverride(user, site, shiftId, options, place)
      toast.info('Location Confirmed', 'Your manual location confirmation has been logged.')
    }
    await recordStart(user, site, shiftId, start)
    if (options) void reportOffSiteStart(user, site, shiftId, options)
    void syncBackgroundActiveShift(shiftId, site, startTime)
    toast.success('Patrol Started', `Now patrolling ${site.name}`)
    return true
  } catch (error) {
    if (store.getState().activeSite) {
      store.forget()
      setGuardViewMode('DASHBOARD')
    }
    if (isClaimed) void takeBackShift(shiftId)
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

function describeStart(
  site: Site,
  timestamp: number,
  place: Pick<GeoPoint, 'lat' | 'lng'> | null,
  options?: PatrolStartOptions,
): LogEntry {
  const { overrideUsed, reason, accuracy, distanceToSite, guardLocation } = options ?? {}
  const override = overrideUsed ? ` (GPS Override${reason ? `: ${reason}` : ''})` : ''
  const isOnSite = guardLocation && !overrideUsed && verifyOnSite({ ...guardLocation, accuracy }, site)?.isOnSite
  return {
    id: crypto.randomUUID(),
    timestamp,
    type: LogEntryType.SYSTEM,
    content: `Patrol Started at ${site.name}${override}`,
    location: place ? { lat: place.lat, lng: place.lng, timestamp } : undefined,
    metadata: {
      category: 'SECURITY',
      action: PatrolLogAction.PATROL_START,
      siteName: site.name,
      ...(isOnSite && { isOnSite }),
      ...(overrideUsed && { gpsOverride: true, gpsOverrideReason: reason, gpsAccuracy: accuracy, distanceToSite }),
    },
  }
}

async function recordStart(user: User, site: Site, shiftId: string, start: LogEntry): Promise<void> {
  const { id, type, content, location, metadata, timestamp: occurredAt } = start
  const options = { organizationId: user.organizationId, shiftId, occurredAt }
  await createLogEntry(user.id, site.id, type, content, location, metadata, id, undefined, options).catch((error) =>
    logger.error('Failed to create patrol start log:', error),
  )
}
