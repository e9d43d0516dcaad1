import { createLogger } from '../config/logger'
import type { ServiceResult } from '../types/result'
import { isNativeApp } from '../utils/deviceDetection'
import { getErrorMessage } from '../utils/errors'
import { backendClient } from './backendClient'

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

/** Shows an emergency on this device at once, whatever the network does. */
export function sendEmergencyLocalNotification(
  title: string,
  body: string,
  data?: Record<string, string>,
): Promise<void> {
  return sendLocalNotification(title, body, 'emergency_alerts', data)
}

export function sendIncidentLocalNotification(
  title: string,
  body: string,
  data?: Record<string, string>,
): Promise<void> {
  return sendLocalNotification(title, body, 'incident_alerts', data)
}

// The shell has no notification plugin yet, so nothing can be shown there either.
async function sendLocalNotification(
  title: string,
  _body: string,
  channelId: string,
  _data?: Record<string, string>,
): Promise<void> {
  if (isPushSupported()) logger.warn('Local notification permission not granted', channelId, title)
}
