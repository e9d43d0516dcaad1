import { useState } from 'react'
import { createLogger } from '../../config/logger'
import { useToast } from '../../providers/ToastProvider'
import {
  attachPushListeners,
  createNotificationChannels,
  getPushPermissionStatus,
  isPushSupported,
  registerPushNotifications,
  unregisterPushNotifications,
} from '../../services/pushService'
import type { UserSettings } from '../../types/user'
import { readFailureMessage } from '../../utils/describeFailure'
import type { SettingsViewProps } from './SettingsView'

const logger = createLogger('SettingsView')

type Inputs = Pick<SettingsViewProps, 'user' | 'onUpdateUser'> & { organizationId?: string }

/** One's own switches for mails and pushes. Each shows its new place at once and goes back when its save fails. */
export function useNotificationSwitches({ user, onUpdateUser, organizationId }: Inputs) {
  const toast = useToast()
  const { settings = {} } = user
  const [moving, setMoving] = useState<{ email?: boolean; push?: boolean }>({})
  const email = moving.email ?? settings.emailNotifications ?? true
  const push = moving.push ?? settings.pushNotifications ?? isPushSupported()

  /** Only the changed key is written into the stored preferences, so that no switch undoes another. */
  async function saveProfileSettings(changes: UserSettings) {
    const next = { ...settings, dataRetention: settings.dataRetention ?? false, ...changes }
    await onUpdateUser?.({ ...user, settings: next }, user).catch((error) => {
      throw new Error('Failed to save notification settings to database.', { cause: error })
    })
  }

  async function setEmailNotificationsEnabled(isOn: boolean) {
    if (moving.email !== undefined) return
    setMoving((shown) => ({ ...shown, email: isOn }))
    try {
      await saveProfileSettings({ emailNotifications: isOn })
    } catch (error) {
      logger.error('Error updating email notifications:', error)
      toast.error('Email Preference Failed', readFailureMessage(error, 'Could not update email notifications.'))
    }
    setMoving((shown) => ({ ...shown, email: undefined }))
  }

  async function setPushNotificationsEnabled(isOn: boolean) {
    if (moving.push !== undefined) return
    setMoving((shown) => ({ ...shown, push: isOn }))
    try {
      if (isOn) await registerDevice(user.id, user.organizationId ?? organizationId)
      await saveProfileSettings({ pushNotifications: isOn })
      if (!isOn) await unregisterPushNotifications(user.id)
    } catch (error) {
      logger.error('Error updating push notifications:', error)
      if (isOn) await undoRegistration(user.id)
      toast.error('Push Setup Failed', readFailureMessage(error, 'Could not update push notifications.'))
    }
    setMoving((shown) => ({ ...shown, push: undefined }))
  }

  return {
    email,
    push,
    isSavingEmail: moving.email !== undefined,
    isSavingPush: moving.push !== undefined,
    pushNotes: describePush(push),
    setEmailNotificationsEnabled: (isOn: boolean) => void setEmailNotificationsEnabled(isOn),
    setPushNotificationsEnabled: (isOn: boolean) => void setPushNotificationsEnabled(isOn),
  }
}

async function registerDevice(userId: string, organizationId = ''): Promise<void> {
  if (!isPushSupported()) throw new Error('Push notifications can only be enabled from the mobile app.')
  if ((await getPushPermissionStatus()) === 'denied') {
    throw new Error(
      'Push permission is blocked in Android settings. Enable notifications for Tarvoxen Quarn and try again.',
    )
  }
  const { success, error } = await registerPushNotifications(userId, organizationId)
  if (!success) throw new Error(error || 'Could not register this device for push notifications.')
  await createNotificationChannels()
  await attachPushListeners()
}

async function undoRegistration(userId: string): Promise<void> {
  await unregisterPushNotifications(userId).catch((error) =>
    logger.warn('Failed to clean up push registration after settings failure:', error),
  )
}

function describePush(isOn: boolean): string[] {
  if (isPushSupported()) return isOn ? ['Enabled on this device'] : []
  return [
    'Push notifications require the mobile app. Install on your device to receive alerts.',
    ...(isOn ? ['Enabled for your account. Use the mobile app to register this device.'] : []),
  ]
}
