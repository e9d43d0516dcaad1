import { raiseAlertSurely } from '../../services/adminAlertService'
import { recordShiftEvent } from '../../services/patrolEntryService'
import { AdminAlertType } from '../../types/alert'
import type { PatrolReference } from '../../types/patrolEntry'
import { ShiftEventType } from '../../types/shift'
import type { GeoPoint } from '../../types/site'
import { buildOffSiteAlert } from '../../utils/siteVerification'
import type { PatrolWork } from './patrolWork'

/** Tells the administrators when an officer has recorded something away from the site. Nobody waits for it. */
export function alertOffSite(
  action: Parameters<typeof buildOffSiteAlert>[0],
  { user, site }: Pick<PatrolWork, 'user' | 'site'>,
  patrol: PatrolReference,
  position: GeoPoint | null,
  recorded: object,
): void {
  const alert = buildOffSiteAlert(action, user.name, position, site)
  if (!alert) return
  const details = alert.alertDetails
  const metadata = { ...alert.metadata, ...recorded }
  const { id: officerId, organizationId } = user
  const type = AdminAlertType.LOCATION_MISMATCH
  void raiseAlertSurely({ type, details, officerId, organizationId, metadata })
  recordShiftEvent(patrol, position, { type: ShiftEventType.ALERT, content: details, metadata })
}
