import { DEFAULT_GEOFENCE_RADIUS_M, HOUR_MS } from '../../../config/constants'
import { createLogger } from '../../../config/logger'
import { raiseAlertSurely } from '../../../services/adminAlertService'
import { logAuditEvent } from '../../../services/auditService'
import { findPlaceSoon } from '../../../services/positionService'
import { AdminAlertType } from '../../../types/alert'
import { readTime } from '../../../utils/clock'
import { formatDistance } from '../../../utils/distance'
import { checkEndLocation, type ShiftFigures } from '../../../utils/reports/endOfShift'
import { formatReportDateTime } from '../../../utils/reports/reportDateTime'
import { createStableId } from '../../../utils/stableId'
import type { OpenEndShiftSheetProps } from './useEndShift'

const logger = createLogger('EndShiftSheet')

/** An end that did not complete is confirmed again. */
const reportedShiftIds = new Set<string>()

/**
 * Whoever takes the phone out at home, sees the forgotten sheet and confirms it at once is faster than its position. Nobody
 * waits for it, but the administrators hear of it.
 */
export async function findLateEnd(shift: OpenEndShiftSheetProps, figures: ShiftFigures) {
  const currentLocation = await findPlaceSoon()
  const endLocation = checkEndLocation({ ...shift, pings: [], currentLocation })
  return [
    { ...shift, guard: { ...shift.guard, currentLocation } },
    { ...figures, endLocation },
  ] as const
}

/** Tells the administrators of a shift that ends away from its site. */
export async function reportOffSiteEnd(
  shift: OpenEndShiftSheetProps,
  { endLocation, hours }: ShiftFigures,
  organizationId: string | undefined,
  statedEnd: number | null,
): Promise<void> {
  const { guard, shiftId, siteId, siteName, siteLocation, geofenceRadius, timezone } = shift
  if (endLocation.status !== 'off_site' || reportedShiftIds.has(shiftId)) return
  reportedShiftIds.add(shiftId)
  const { distance: distanceMeters } = endLocation
  const distance = formatDistance(distanceMeters)
  logger.warn(`Guard ending shift ${distance} from site`, { guardId: guard.id, siteId, distanceMeters })
  const guardLocation = guard.currentLocation && { lat: guard.currentLocation.lat, lng: guard.currentLocation.lng }
  // Most of them have forgotten to end it, and are at home.
  const said = statedEnd !== null && formatReportDateTime(statedEnd, undefined, timezone)
  const stated = said ? ` They say that the watch ended ${said}.` : ''
  // No post is empty for it now: nobody's phone has to ring.
  const isLongOver = statedEnd !== null && readTime() - statedEnd >= HOUR_MS
  const type = AdminAlertType.SHIFT_ENDED_OFF_SITE
  void raiseAlertSurely({
    id: await createStableId(type, shiftId),
    type,
    details: `${guard.name} ended shift at "${siteName}" but GPS shows they are ${distance} away from the site.${stated}`,
    officerId: guard.id,
    organizationId: guard.organizationId ?? organizationId,
    metadata: {
      siteId,
      siteName,
      distanceMeters,
      guardLocation,
      siteLocation,
      geofenceRadius: geofenceRadius || DEFAULT_GEOFENCE_RADIUS_M,
      shiftDurationHrs: Number(hours),
      timestamp: readTime(),
      ...(isLongOver && { isLongOver }),
    },
  })
  if (organizationId) {
    void logAuditEvent({
      organizationId,
      actorId: guard.id,
      action: 'shift_ended_off_site',
      resourceType: 'shift',
      resourceId: shiftId,
      resourceName: siteName,
      metadata: { distanceMeters, distanceFormatted: distance, guardLocation, siteLocation },
    })
  }
}
