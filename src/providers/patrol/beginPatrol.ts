import { GPS_ACCURACY_POOR_M } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { SESSION_ID_KEY } from '../../config/storageKeys'
import { syncBackgroundActiveShift } from '../../services/device/backgroundRunner'
import { createLogEntry } from '../../services/logService'
import { keepStartPosition } from '../../services/offlineLogService'
import { updateSessionActivity } from '../../services/sessionService'
import { createShiftEvent } from '../../services/shiftService'
import { writeTimelineCache } from '../../services/timeline/timelineCache'
import { type LogEntry, LogEntryType, PatrolLogAction } from '../../types/log'
import type { PatrolStartOptions } from '../../types/patrol'
import { ShiftEventType } from '../../types/shift'
import type { GeoPoint, Site } from '../../types/site'
import type { User } from '../../types/user'
import { hasPosition, verifyOnSite } from '../../utils/siteVerification'
import type { BegunStart } from './begunStart'
import { clearShiftTraces } from './clearPatrol'
import type { PatrolStore } from './patrolStore'
import { reportOffSiteStart, reportOverride } from './startAlerts'

const logger = createLogger('PatrolContext')

/** All that follows on this device once the backend has taken the start. */
export async function beginPatrol(
  store: PatrolStore,
  user: User,
  site: Site,
  startTime: number,
  { shiftId, entryId, options }: BegunStart,
): Promise<void> {
  const { dbConnected, toast, setGuardViewMode } = store.surroundings
  clearShiftTraces(user.id)
  if (options?.guardLocation) {
    // The position that has passed the test on site. The next one may be older than the tap, or take its time.
    const { guardLocation, accuracy } = options
    keepStartPosition(user.id, { ...guardLocation, accuracy, timestamp: startTime, shiftId })
  }
  const place = findStartPlace(site, options)
  const start = describeStart(site, entryId, startTime, place, options)
  writeTimelineCache(user.id, shiftId, [start])
  store.turns++
  store.set({ activeSite: site, shiftStartTime: startTime, shiftId, isHere: true })
  setGuardViewMode('ACTIVE_PATROL')

  // Or the next device of the officer signs this one out as idle.
  const sessionId = localStorage.getItem(SESSION_ID_KEY)
  if (sessionId) updateSessionActivity(sessionId).catch((error) => logger.warn('Not marked as on patrol:', error))

  if (dbConnected && user.organizationId) {
    const content = `Patrol started at ${site.name}`
    const metadata = { siteName: site.name, recordedAt: startTime }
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
}

function findStartPlace(site: Site, options?: PatrolStartOptions): { lat: number; lng: number } | null {
  return options?.guardLocation ?? (hasPosition(site) ? site.location : null)
}

function describeStart(
  site: Site,
  id: string,
  timestamp: number,
  place: Pick<GeoPoint, 'lat' | 'lng'> | null,
  options?: PatrolStartOptions,
): LogEntry {
  const { overrideUsed, reason, accuracy, distanceToSite, guardLocation, isPlaceOld } = options ?? {}
  const override = overrideUsed ? ` (GPS Override${reason ? `: ${reason}` : ''})` : ''
  // Indoors the officer is asked to confirm a place that the phone knows well enough.
  const isKnown = !overrideUsed || (!isPlaceOld && accuracy !== undefined && accuracy <= GPS_ACCURACY_POOR_M)
  const isOnSite = guardLocation && isKnown && verifyOnSite({ ...guardLocation, accuracy }, site)?.isOnSite
  return {
    id,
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
