import { isNativeApp } from '../utils/deviceDetection'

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
export { sendPushNotification } from './push/sendPush'
export { getPushNotificationSettings, updatePushNotificationSettings } from './pushSettingsService'

/** Push and local notifications exist inside the phone shell alone. */
export function isPushSupported(): boolean {
  return isNativeApp()
}
