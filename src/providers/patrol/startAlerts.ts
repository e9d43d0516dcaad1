/** What administrators are told of a patrol that began elsewhere than GPS can confirm. The start waits for none of it. */

import { createLogger } from '../../config/logger'
import { createLocationMismatchAlert, describeLocationMismatch, raiseAlert } from '../../services/adminAlertService'
import { createLogEntry } from '../../services/logService'
import { recordShiftEvent } from '../../services/patrolEntryService'
import { findPlaceSoon } from '../../services/positionService'
import { AdminAlertType } from '../../types/alert'
import { LogAudience, LogEntryType } from '../../types/log'
import type { PatrolStartOptions } from '../../types/patrol'
import { ShiftEventType } from '../../types/shift'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { readTime } from '../../utils/clock'
import { calculateDistance, formatDistance } from '../../utils/distance'
import { hasPosition } from '../../utils/siteVerification'
import { withRetry } from '../../utils/withRetry'

const logger = createLogger('PatrolContext')

const LOCATION_MISMATCH_ALERT_M = 500
const OVERRIDE_CAUSES = {
  OFF_SITE: 'off-site location',
  INDOOR: 'indoor/weak GPS signal',
  WEAK_GPS: 'weak GPS signal',
}

export async function reportOverride(
  user: User,
  site: Site,
  shiftId: string,
  options: PatrolStartOptions,
  place: { lat: number; lng: number } | null,
): Promise<void> {
  const { organizationId } = user
  const text = describeOverride(user.name, site.name, options)
  const { reason: gpsOverrideReason, distanceToSite, accuracy: gpsAccuracy } = options
  const alert = {
    id: crypto.randomUUID(),
    type: AdminAlertType.GPS_OVERRIDE,
    details: text,
    officerId: user.id,
    organizationId,
    occurredAt: readTime(),
    metadata: { siteId: site.id, siteName: site.name, gpsOverrideReason, distanceToSite, gpsAccuracy },
  }
  try {
    await withRetry(() => raiseAlert(alert))
  } catch (error) {
    logger.error('GPS override notification failed:', error)
    const content = `[ALERT FAILED] GPS Override notification failed to send: ${text}`
    const location = place && { lat: place.lat, lng: place.lng, timestamp: readTime() }
    const metadata = { alertType: AdminAlertType.GPS_OVERRIDE, notificationFailed: true, originalError: String(error) }
    const target = [user.id, site.id, LogEntryType.SYSTEM, content, location, metadata] as const
    await createLogEntry(...target, undefined, LogAudience.INTERNAL, { organizationId, shiftId }).catch((failure) =>
      logger.error('Failed to record the missing notification:', failure),
    )
  }
}

function describeOverride(officer: string, siteName: string, options: PatrolStartOptions): string {
  const { reason, distanceToSite, accuracy } = options
  const cause = reason ? OVERRIDE_CAUSES[reason] : 'manual location confirmation'
  const distance = distanceToSite ? ` (${formatDistance(distanceToSite)} from site)` : ''
  const gps = accuracy ? `, GPS accuracy: ±${Math.round(accuracy)}m` : ''
  return `Guard ${officer} started patrol at ${siteName} with GPS override due to ${cause}${distance}${gps}`
}

export async function reportOffSiteStart(
  user: User,
  site: Site,
  shiftId: string,
  options: PatrolStartOptions,
): Promise<void> {
  if (!hasPosition(site)) return
  const { distanceToSite = 0, guardLocation, accuracy } = options.guardLocation ? options : await findPlace(site)
  // A port or campus may reach further than that.
  const reachM = Math.max(LOCATION_MISMATCH_ALERT_M, site.geofenceRadius ?? 0)
  if (distanceToSite <= reachM || !guardLocation) return
  logger.warn('Patrol started away from its site:', distanceToSite)
  const mismatch = {
    guardId: user.id,
    guardName: user.name,
    siteName: site.name,
    siteId: site.id,
    distanceMeters: distanceToSite,
    guardLocation,
    siteLocation: { lat: site.location.lat, lng: site.location.lng },
    organizationId: user.organizationId,
    gpsAccuracy: accuracy,
  }
  const { success, authError, error } = await createLocationMismatchAlert(mismatch)
  if (!success) return logger.warn('Location mismatch alert was not persisted', { authError, error })
  // Its card passes: the feed tells whoever was not at the desk.
  const patrol = { userId: user.id, siteId: site.id, shiftId, organizationId: user.organizationId }
  const content = describeLocationMismatch(mismatch)
  recordShiftEvent(
    patrol,
    { ...guardLocation, timestamp: readTime() },
    { type: ShiftEventType.ALERT, content, metadata: { distanceToSite } },
  )
}

/** Where the officer was who began before the phone knew its place. */
async function findPlace({ location }: Site): Promise<Partial<PatrolStartOptions>> {
  try {
    const { lat, lng, accuracy } = await findPlaceSoon()
    const distanceToSite = calculateDistance(lat, lng, location.lat, location.lng)
    return { guardLocation: { lat, lng }, distanceToSite, accuracy }
  } catch (error) {
    logger.warn('No position for the start:', error)
    return {}
  }
}
