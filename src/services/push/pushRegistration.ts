import type { PluginListenerHandle } from '@capacitor/core'
import { createLogger } from '../../config/logger'
import { PUSH_LEAVING_KEY } from '../../config/storageKeys'
import type { ServiceResult } from '../../types/result'
import { isNativeApp } from '../../utils/deviceDetection'
import { getErrorMessage } from '../../utils/errors'
import { deactivateDeviceToken, saveDeviceToken } from '../deviceTokenService'
import { sendLocalNotification } from '../localNotificationService'
import { noteTappedPush } from './tappedPush'

const logger = createLogger('PushNotification')

export const PUSH_STORAGE_KEYS = {
  DEVICE_TOKEN: 'tq_push_device_token',
  ENABLED: 'tq_push_enabled',
  PERMISSION_STATUS: 'tq_push_permission_status',
} as const

const REGISTRATION_TIMEOUT_MS = 15_000
const FOLLOWED_TAPS_KEY = 'tq_push_followed_taps'
const KEPT_TAPS = 20

export interface PushRegistration extends ServiceResult {
  token?: string
}

let pendingPushRegistration: { userId: string | null; result: Promise<PushRegistration> } | null = null
/** A promise, so that listeners still being attached can be replaced or removed as well. */
let pushListenerHandles = Promise.resolve<PluginListenerHandle[]>([])

/** The module, not the plugin: a promise would take the plugin for another promise and never settle. */
const loadPlugin = () => import('@capacitor/push-notifications')

export async function getPushPermissionStatus(): Promise<string> {
  if (!isNativeApp()) return 'unknown'
  try {
    const { PushNotifications } = await loadPlugin()
    return (await PushNotifications.checkPermissions()).receive
  } catch (error) {
    logger.warn('Unable to read push permission status:', error)
    return 'unknown'
  }
}

export async function requestPushPermission(): Promise<boolean> {
  if (!isNativeApp()) {
    logger.info('Push notifications not supported on this platform')
    return false
  }
  try {
    const { PushNotifications } = await loadPlugin()
    let { receive } = await PushNotifications.checkPermissions()
    if (receive === 'denied') logger.warn('Push notification permission previously denied')
    else if (receive !== 'granted') receive = (await PushNotifications.requestPermissions()).receive
    const isGranted = receive === 'granted'
    localStorage.setItem(PUSH_STORAGE_KEYS.PERMISSION_STATUS, isGranted ? 'granted' : 'denied')
    logger.info('Push permission:', receive)
    return isGranted
  } catch (error) {
    logger.error('Error requesting push permission:', error)
    return false
  }
}

/** Gets this device a push token and stores it for the user; callers at the same time share one registration. */
export async function registerPushNotifications(userId: string, organizationId: string): Promise<PushRegistration> {
  if (!isNativeApp()) return { success: false, error: 'Push not supported on this platform' }
  if (pendingPushRegistration?.userId === userId) {
    logger.info('Push registration already in progress, reusing pending request')
    return pendingPushRegistration.result
  }
  // One at a time, but the last person's registration is of no use to the next one on the phone.
  const result = Promise.resolve(pendingPushRegistration?.result)
    .then(() => register(userId, organizationId))
    .catch((error) => ({ success: false, error: getErrorMessage(error, 'Unknown error') }))
  const registration = { userId, result }
  pendingPushRegistration = registration
  try {
    return await result
  } finally {
    if (pendingPushRegistration === registration) pendingPushRegistration = null
  }
}

async function register(userId: string, organizationId: string): Promise<PushRegistration> {
  if (!(await requestPushPermission())) {
    const status = await getPushPermissionStatus()
    // The push service goes on taking messages for a phone that shows none, and nobody would be mailed instead. Without a
    // network, the next start tells the backend.
    const token = localStorage.getItem(PUSH_STORAGE_KEYS.DEVICE_TOKEN)
    if (status !== 'unknown' && token && (await deactivateDeviceToken(userId, token))) clearStoredPushToken()
    return {
      success: false,
      error:
        status === 'denied'
          ? 'Push permission is blocked in Android settings. Enable notifications for Tarvoxen Quarn and try again.'
          : 'Push permission not granted',
    }
  }
  const answer = await requestToken()
  if (answer === 'timeout') {
    // A token that the push service no longer confirms must not be used again.
    if (localStorage.getItem(PUSH_STORAGE_KEYS.DEVICE_TOKEN))
      logger.warn('Push registration timed out, clearing cached token')
    await retireStoredToken(userId)
    return {
      success: false,
      error:
        'Push registration timed out before Firebase returned a fresh device token. Disable and re-enable push notifications, then try again.',
    }
  }
  if ('error' in answer) return { success: false, error: answer.error }

  const { token } = answer
  localStorage.setItem(PUSH_STORAGE_KEYS.DEVICE_TOKEN, token)
  localStorage.setItem(PUSH_STORAGE_KEYS.ENABLED, 'true')
  localStorage.removeItem(PUSH_LEAVING_KEY)
  const saved = await saveDeviceToken(userId, token, organizationId)
  return saved.success
    ? { success: true, token }
    : { success: false, error: saved.error || 'Failed to save device token' }
}

/** The push service answers by an event; the first outcome counts. */
async function requestToken(): Promise<{ token: string } | { error: string } | 'timeout'> {
  const { PushNotifications } = await loadPlugin()
  const handles: PluginListenerHandle[] = []
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    return await new Promise((settle) => {
      timer = setTimeout(() => settle('timeout'), REGISTRATION_TIMEOUT_MS)
      Promise.all([
        PushNotifications.addListener('registration', ({ value }) => settle({ token: value })),
        PushNotifications.addListener('registrationError', ({ error }) =>
          settle({ error: error || 'Registration failed' }),
        ),
      ]).then(
        (added) => {
          handles.push(...added)
          PushNotifications.register().catch((error: unknown) => {
            logger.warn('Push registration failed (Firebase may not be configured):', error)
            settle({ error: 'Push service not configured. Firebase setup required.' })
          })
        },
        () => settle({ error: 'Could not attach push listeners' }),
      )
    })
  } finally {
    clearTimeout(timer)
    await removePushListeners(handles)
  }
}

/** Resolves to whether the backend sends the person nothing more to this phone. */
async function retireStoredToken(userId: string): Promise<boolean> {
  const token = localStorage.getItem(PUSH_STORAGE_KEYS.DEVICE_TOKEN)
  clearStoredPushToken()
  return token !== null && deactivateDeviceToken(userId, token)
}

export function clearStoredPushToken(): void {
  localStorage.removeItem(PUSH_STORAGE_KEYS.DEVICE_TOKEN)
  localStorage.removeItem(PUSH_STORAGE_KEYS.ENABLED)
}

/** Nobody gets pushes here any more, nor finds those of the person who leaves. */
export async function unregisterPushNotifications(userId: string): Promise<void> {
  if (!isNativeApp()) return
  const [isRetired, isRevoked] = await Promise.all([
    retireStoredToken(userId),
    revokePendingRegistration(userId),
    detachPushListeners(),
    loadPlugin().then(({ PushNotifications }) => PushNotifications.removeAllDeliveredNotifications()),
  ])
  if (isRetired || isRevoked || pendingPushRegistration) return
  localStorage.setItem(PUSH_LEAVING_KEY, 'true')
  await giveUpPushAddress()
}

/**
 * The backend could not be told, or did not know whose phone this is: the phone gives up its address by itself. Android needs
 * a network for that as well.
 */
export async function giveUpPushAddress(): Promise<void> {
  if (!localStorage.getItem(PUSH_LEAVING_KEY)) return
  const { PushNotifications } = await loadPlugin()
  await PushNotifications.unregister()
  if (navigator.onLine) localStorage.removeItem(PUSH_LEAVING_KEY)
  else window.addEventListener('online', () => void giveUpPushAddress(), { once: true })
}

/** Its token is still on the way, and would bring this person's pushes to whoever has the phone next. */
async function revokePendingRegistration(userId: string): Promise<boolean> {
  const registration = pendingPushRegistration
  if (registration?.userId !== userId) return false
  // Nobody may share it any more, not even the same person: the next registration gets the same token, once it is free.
  registration.userId = null
  let isRetired = false
  registration.result = registration.result.finally(async () => {
    isRetired = await retireStoredToken(userId)
  })
  await registration.result
  return isRetired
}

/** Shows pushes that arrive while the app is open, which the phone itself does not. */
export async function attachPushListeners({ showForegroundNotification = true } = {}): Promise<void> {
  if (!isNativeApp()) return
  void detachPushListeners()
  pushListenerHandles = addPushListeners(showForegroundNotification)
  await pushListenerHandles
}

async function addPushListeners(showForegroundNotification: boolean): Promise<PluginListenerHandle[]> {
  try {
    const { PushNotifications } = await loadPlugin()
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    return await Promise.all([
      PushNotifications.addListener('pushNotificationReceived', ({ title = '', body = '', data = {} }) => {
        if (showForegroundNotification && (title || body)) void showPush(title, body, data)
      }),
      PushNotifications.addListener('pushNotificationActionPerformed', ({ notification }) => {
        logger.info('Push notification tapped:', notification.title)
        followTap(notification.id, notification.data)
      }),
      // Those that came while the app was open.
      LocalNotifications.addListener('localNotificationActionPerformed', ({ notification }) =>
        followTap(String(notification.id), notification.extra),
      ),
    ])
  } catch (error) {
    logger.error('Could not attach push listeners:', error)
    return []
  }
}

/** Android begins an app that it had ended with the tap that first opened it, also days later. */
function followTap(id: string, data: Record<string, unknown> = {}): void {
  const followed = localStorage.getItem(FOLLOWED_TAPS_KEY)?.split(' ') ?? []
  if (id && followed.includes(id)) return
  noteTappedPush(data)
  localStorage.setItem(FOLLOWED_TAPS_KEY, [...followed, id].slice(-KEPT_TAPS).join(' '))
}

async function showPush(title: string, body: string, data: Record<string, unknown>): Promise<void> {
  const texts = Object.entries(data).filter((entry): entry is [string, string] => typeof entry[1] === 'string')
  const textData = Object.fromEntries(texts)
  await sendLocalNotification(title || 'Tarvoxen Quarn', body || 'New notification', textData.channelId, textData)
}

export async function removePushListeners(handles: PluginListenerHandle[]): Promise<void> {
  for (const handle of handles) {
    await handle.remove().catch((error) => logger.warn('Failed to remove push listener handle:', error))
  }
}

export async function detachPushListeners(): Promise<void> {
  const handles = pushListenerHandles
  pushListenerHandles = Promise.resolve([])
  await removePushListeners(await handles)
}
