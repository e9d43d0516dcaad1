import { createLogger } from '../config/logger'
import { AdminAlertType, type NewAdminAlert } from '../types/alert'
import type { ServiceResult } from '../types/result'
import { UserRole } from '../types/user'
import { formatAlertTitle } from '../utils/alertTitle'
import { readTime } from '../utils/clock'
import { cutText } from '../utils/cutText'
import { isNativeApp } from '../utils/deviceDetection'
import { formatDistance } from '../utils/distance'
import { getErrorMessage, isAuthError } from '../utils/errors'
import { readStoredAlerts, storeAlert } from './adminAlertList'
import { answerSoon, ONCE_BY_ID, readAnswer, retryChange } from './backend/backendAnswers'
import { backendClient } from './backendClient'
import {
  PUSH_CHANNELS,
  sendEmergencyLocalNotification,
  sendIncidentLocalNotification,
} from './localNotificationService'
import { sendPushNotification } from './push/sendPush'

const logger = createLogger('AlertService')

const MAX_PUSH_BODY_LENGTH = 200
const MAX_MISMATCH_ACCURACY_M = 50

const PUSHED_TYPES: string[] = [
  AdminAlertType.EMERGENCY,
  AdminAlertType.GUARD_UNRESPONSIVE,
  AdminAlertType.LOCATION_MISMATCH,
  AdminAlertType.CREDENTIAL_EXPIRING,
]
const INCIDENT_NOTICE_TYPES: string[] = [AdminAlertType.GUARD_UNRESPONSIVE, AdminAlertType.MISSED_CHECKPOINT]

export interface LocationMismatch {
  guardId: string
  guardName: string
  siteName: string
  siteId: string
  distanceMeters: number
  guardLocation: { lat: number; lng: number }
  siteLocation: { lat: number; lng: number }
  organizationId?: string
  /** Metres. */
  gpsAccuracy?: number
}

/** Raises an alert for the organisation's administrators, by push as well where it is urgent. Never throws. */
export async function createAdminAlert(alert: NewAdminAlert): Promise<ServiceResult> {
  const { id = crypto.randomUUID(), type, details, officerId, organizationId, metadata } = alert
  logger.info('Creating admin alert:', type, officerId, details)
  try {
    if (!backendClient) {
      const now = new Date()
      storeAlert({
        id: `alert-${now.getTime()}`,
        type,
        details,
        officer_id: officerId,
        organization_id: organizationId,
        metadata,
        read: false,
        timestamp: now.toISOString(),
        created_at: now.toISOString(),
      })
      return { success: true }
    }
    const row = {
      id,
      type,
      details,
      officer_id: officerId,
      organization_id: organizationId,
      metadata,
      read: false,
      timestamp: new Date(readTime()).toISOString(),
    }
    const alerts = backendClient.from('admin_alerts')
    try {
      await retryChange(() => answerSoon(readAnswer(alerts.upsert(row, ONCE_BY_ID))))
    } catch (error) {
      logger.error('Failed to create admin alert:', error)
      return toFailure(error)
    }
    if (readStoredAlerts().some((stored) => stored.id === id)) return { success: true }
    storeAlert({
      id,
      type,
      details,
      officer_id: officerId,
      organization_id: organizationId,
      read: false,
      timestamp: readTime(),
    })
    notifyAtOnce({ ...alert, id })
    return { success: true }
  } catch (error) {
    logger.error('Error creating admin alert:', error)
    return toFailure(error)
  }
}

/** Tells the administrators that a patrol began away from its site, unless the position itself is doubtful. */
export async function createLocationMismatchAlert(mismatch: LocationMismatch): Promise<ServiceResult> {
  const { guardId, guardName, organizationId, ...place } = mismatch
  if (place.gpsAccuracy && place.gpsAccuracy > MAX_MISMATCH_ACCURACY_M) {
    logger.warn('Skipping location mismatch alert due to poor GPS accuracy:', place.gpsAccuracy)
    return { success: false, error: 'Low GPS accuracy' }
  }
  return createAdminAlert({
    type: AdminAlertType.LOCATION_MISMATCH,
    details: `${guardName} started patrol at "${place.siteName}" but GPS shows they are ${formatDistance(place.distanceMeters)} away. Site location may need to be updated, or guard may not be at the correct location.`,
    officerId: guardId,
    organizationId,
    metadata: { ...place, timestamp: readTime() },
  })
}

/** Hands a push to all administrators of the organisation over to the backend. Never throws. */
export async function sendAdminAlertPush(
  organizationId: string,
  type: string,
  details: string,
  key?: string,
): Promise<void> {
  if (!backendClient) return
  try {
    const admins = await readAnswer<{ id: string }[]>(
      backendClient
        .from('profiles')
        .select('id')
        .eq('organization_id', organizationId)
        .in('role', [UserRole.ADMIN, UserRole.SUPER_ADMIN]),
    )
    if (admins.length === 0) return
    const isEmergency = type === AdminAlertType.EMERGENCY
    await sendPushNotification({
      userIds: admins.map(({ id }) => id),
      title: formatAlertTitle(type),
      body: cutText(details, MAX_PUSH_BODY_LENGTH),
      data: { alertType: type, channelId: isEmergency ? PUSH_CHANNELS.EMERGENCY : PUSH_CHANNELS.INCIDENTS },
      type: `admin_alert_${type.toLowerCase()}`,
      organizationId,
      key,
    })
  } catch (error) {
    logger.error('Error sending admin push alert:', error)
  }
}

/** Nobody waits for these messages. */
function notifyAtOnce({ id, type, details, officerId, organizationId }: NewAdminAlert): void {
  if (organizationId && PUSHED_TYPES.includes(type)) {
    // Every administrator's device finds the same licence.
    const isLicence = type === AdminAlertType.CREDENTIAL_EXPIRING
    const key = isLicence ? `licence:${officerId}:${new Date().toISOString().slice(0, 10)}` : id
    sendAdminAlertPush(organizationId, type, details, key).catch((error) =>
      logger.warn('Failed to send push for admin alert:', error),
    )
  }
  if (!isNativeApp()) return
  if (type === AdminAlertType.EMERGENCY) {
    sendEmergencyLocalNotification('EMERGENCY ALERT', details).catch((error) =>
      logger.error('CRITICAL: Failed to send emergency notification — guard panic alert not delivered', error),
    )
  } else if (INCIDENT_NOTICE_TYPES.includes(type)) {
    sendIncidentLocalNotification(formatAlertTitle(type), details).catch((error) =>
      logger.error('Failed to send incident notification:', error),
    )
  }
}

function toFailure(error: unknown): ServiceResult {
  return { success: false, error: getErrorMessage(error, 'Unknown error'), authError: isAuthError(error), cause: error }
}
