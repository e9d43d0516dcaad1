import { useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useOwnSettings } from '../../../controllers/useOwnSettings'
import { useToast } from '../../../providers/ToastProvider'
import {
  attachPushListeners,
  createNotificationChannels,
  getPushPermissionStatus,
  isPushSupported,
  registerPushNotifications,
  unregisterPushNotifications,
} from '../../../services/pushService'
import type { User } from '../../../types/user'
import { readFailureMessage } from '../../../utils/describeFailure'

const logger = createLogger('GuardSettingsView')

type Preference = 'emailNotifications' | 'pushNotifications'

/** The officer's switches for mails and pushes. Each shows its new place at once and goes back when its change fails. */
export function useNotificationPreferences(user: User) {
  const { settings } = user
  const saveSettings = useOwnSettings(user)
  const toast = useToast()
  const [moving, setMoving] = useState<Partial<Record<Preference, boolean>>>({})
  const move = (preference: Preference, isOn: boolean) => setMoving((shown) => ({ ...shown, [preference]: isOn }))
  /** Shows what is stored again, unless the switch was moved once more meanwhile. */
  const settle = (preference: Preference, isOn: boolean) =>
    setMoving((shown) => (shown[preference] === isOn ? { ...shown, [preference]: undefined } : shown))

  /** Resolves to what keeps this device from receiving pushes, as a toast; null when nothing does. */
  async function registerDevice(): Promise<[title: string, message: string] | null> {
    if (!isPushSupported()) return ['Push Unavailable', 'Push notifications are not supported on this device.']
    if ((await getPushPermissionStatus()) === 'denied') {
      return [
        'Push Blocked',
        'Android notification permission is blocked. Enable notifications for Tarvoxen Quarn in system settings.',
      ]
    }
    move('pushNotifications', true)
    try {
      const { success, error } = await registerPushNotifications(user.id, user.organizationId ?? '')
      if (!success) {
        logger.warn('Push registration failed:', error)
        return ['Push Unavailable', error || 'Could not register for push notifications. Check your device settings.']
      }
      await createNotificationChannels()
      await attachPushListeners()
      return null
    } catch (error) {
      logger.error('Push registration threw:', error)
      return ['Push Unavailable', 'Failed to register for push notifications.']
    }
  }

  async function updateNotificationPreference(preference: Preference, isOn: boolean) {
    const isPush = preference === 'pushNotifications'
    // The phone registers for up to a quarter of a minute.
    if (isPush && moving.pushNotifications !== undefined) return
    const refusal = isPush && isOn ? await registerDevice() : null
    if (refusal) {
      settle(preference, isOn)
      toast.error(...refusal)
      return
    }
    move(preference, isOn)
    try {
      await saveSettings({ [preference]: isOn, dataRetention: settings?.dataRetention ?? true })
      if (isPush && !isOn) await unregisterPushNotifications(user.id)
    } catch (error) {
      logger.error('Failed to save notification preference', error)
      if (isPush && isOn) {
        unregisterPushNotifications(user.id).catch((failure) =>
          logger.warn('Failed to deregister orphaned push token:', failure),
        )
      }
      toast.error('Failed to save preference', readFailureMessage(error, 'Unknown error'))
    }
    settle(preference, isOn)
  }

  return {
    email: moving.emailNotifications ?? settings?.emailNotifications ?? true,
    push: moving.pushNotifications ?? settings?.pushNotifications ?? isPushSupported(),
    updateNotificationPreference: (preference: Preference, isOn: boolean) =>
      void updateNotificationPreference(preference, isOn),
  }
}
