import { createLogger } from '../config/logger'
import { isNativeApp } from '../utils/deviceDetection'

const logger = createLogger('PushNotification')

/** Notification channels of Android; people set their sounds there. */
export const PUSH_CHANNELS = {
  EMERGENCY: 'emergency_alerts',
  INCIDENTS: 'incident_alerts',
  PATROL: 'patrol_reminders',
  GENERAL: 'general_notifications',
} as const

export const NOTICE_SOUND = 'beep.wav'

const MAX_ID = 2 ** 31 - 1

let lastTime = 0

export type NotificationData = Record<string, string>

/**
 * Shows a notification on this device at once, or at that time, also while it sleeps. Never throws; outside the phone shell it
 * does nothing.
 */
export async function sendLocalNotification(
  title: string,
  body: string,
  channelId: string = PUSH_CHANNELS.GENERAL,
  data: NotificationData = {},
  id = createId(),
  at?: Date,
): Promise<void> {
  if (!isNativeApp()) return
  try {
    if (!(await ensureLocalNotificationPermission())) {
      logger.warn('Local notification permission not granted')
      return
    }
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    const schedule = at && { schedule: { at, allowWhileIdle: true } }
    // Android leaves the app for its settings at each notice that wants the exact second and has no permission for it.
    const isExactNotification = at !== undefined && (await mayBeExact())
    // An iPhone knows no channels, and is silent unless a sound is named here.
    const sound = channelId !== PUSH_CHANNELS.GENERAL && { sound: NOTICE_SOUND }
    await LocalNotifications.schedule({
      notifications: [{ id, title, body, channelId, extra: data, isExactNotification, ...sound, ...schedule }],
    })
  } catch (error) {
    logger.error('Error sending local notification:', error)
  }
}

async function mayBeExact(): Promise<boolean> {
  const { LocalNotifications } = await import('@capacitor/local-notifications')
  const setting = await LocalNotifications.checkExactNotificationSetting().catch(() => null)
  return setting?.exact_alarm === 'granted'
}

/** Takes back one that has not been shown yet. Never throws. */
export async function cancelLocalNotification(id: number): Promise<void> {
  if (!isNativeApp()) return
  try {
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    await LocalNotifications.cancel({ notifications: [{ id }] })
  } catch (error) {
    logger.error('Error cancelling local notification:', error)
  }
}

/** The time, cut to the 32 bits that phones take. A second notice with the same id would replace the first. */
function createId(): number {
  lastTime = Math.max(Date.now(), lastTime + 1)
  return lastTime % MAX_ID
}

export function sendEmergencyLocalNotification(title: string, body: string, data?: NotificationData): Promise<void> {
  return sendLocalNotification(title, body, PUSH_CHANNELS.EMERGENCY, data)
}

export function sendIncidentLocalNotification(title: string, body: string, data?: NotificationData): Promise<void> {
  return sendLocalNotification(title, body, PUSH_CHANNELS.INCIDENTS, data)
}

export function sendPatrolLocalNotification(title: string, body: string, data?: NotificationData): Promise<void> {
  return sendLocalNotification(title, body, PUSH_CHANNELS.PATROL, data)
}

/** True when notifications may be shown; asks the person once. */
export async function ensureLocalNotificationPermission(): Promise<boolean> {
  if (!isNativeApp()) return false
  try {
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    const { display } = await LocalNotifications.checkPermissions()
    // Android would take the screen from the app for a moment, only to refuse by itself.
    if (display === 'denied') return false
    return display === 'granted' || (await LocalNotifications.requestPermissions()).display === 'granted'
  } catch (error) {
    logger.error('Error checking local notification permission:', error)
    return false
  }
}
