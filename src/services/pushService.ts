import { createLogger } from '../config/logger'
import type { ServiceResult } from '../types/result'
import { isNativeApp } from '../utils/deviceDetection'
import { getErrorMessage } from '../utils/errors'
import { backendClient } from './backendClient'

export { getPushPlatform, saveDeviceToken } from './deviceTokenService'
export {
  sendEmergencyLocalNotification,
  sendIncidentLocalNotification,
  sendLocalNotification,
  sendPatrolLocalNotification,
} from './localNotificationService'
export { createNotificationChannels } from './push/pushChannels'
export {
  attachPushListeners,
  detachPushListeners,
  getPushPermissionStatus,
  registerPushNotifications,
  requestPushPermission,
  unregisterPushNotifications,
} from './push/pushRegistration'
export { getPushNotificationSettings, updatePushNotificationSettings } from './pushSettingsService'

const logger = createLogger('PushNotification')

export interface PushPayload {
  userIds: string[]
  title: string
  body: string
  /** `channelId` chooses the notification channel on Android. */
  data: Record<string, string>
  /** The kind of notification, such as "admin_alert_emergency". */
  type: string
  organizationId: string
  /** What several devices or tries send under the same key rings once. */
  key?: string
}

/** Push and local notifications exist inside the phone shell alone. */
export function isPushSupported(): boolean {
  return isNativeApp()
}

/** Asks the backend to notify people on their phones. Never throws. */
export async function sendPushNotification(payload: PushPayload): Promise<ServiceResult> {
  if (!backendClient) return { success: false, error: 'Database not configured' }
  try {
    const { data, error } = await backendClient.functions.invoke('send-push-notification', { body: payload })
    if (error) {
      logger.error('Failed to send push notification:', error)
      return { success: false, error: error.message || 'Failed to send push notification' }
    }
    return data?.error ? { success: false, error: String(data.error) } : { success: true }
  } catch (error) {
    logger.error('Failed to send push notification:', error)
    return { success: false, error: getErrorMessage(error, 'Network error') }
  }
}
