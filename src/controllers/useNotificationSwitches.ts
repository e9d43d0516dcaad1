import { useState } from 'react'
import { createLogger } from '../config/logger'
import { useToast } from '../providers/ToastProvider'
import {
  attachPushListeners,
  createNotificationChannels,
  getPushPermissionStatus,
  isPushSupported,
  registerPushNotifications,
  unregisterPushNotifications,
} from '../services/pushService'
import type { User, UserSettings } from '../types/user'
import { readFailureMessage } from '../utils/describeFailure'
import { useLoad } from './useLoad'

const logger = createLogger('SettingsView')

type Preference = 'emailNotifications' | 'pushNotifications'
type Words = [title: string, message: string]

/** What the toast says when a switch goes back; the sentence of the last three only where the failure has none. */
export interface SwitchWords {
  unsupported: Words
  blocked: Words
  unregistered: Words
  emailNotifications: Words
  pushNotifications: Words
}

/** A click at the desk would silence the phone for good. */
const NOT_FROM_HERE: Words = [
  'Still On',
  'Switch them off on the phone that gets them. They could not be switched on again from here.',
]

class PushRefusal extends Error {
  constructor(readonly words: Words) {
    super(words[1])
  }
}

/** One's own switches for mails and pushes. Each shows its new place at once and goes back when its change fails. */
export function useNotificationSwitches(
  { id, organizationId = '', settings }: User,
  save: (changes: UserSettings) => Promise<unknown>,
  words: SwitchWords,
) {
  const toast = useToast()
  const [moving, setMoving] = useState<Partial<Record<Preference, boolean>>>({})
  const permission = useLoad(getPushPermissionStatus, [])
  const isBlocked = permission.data === 'denied'

  async function registerDevice(): Promise<void> {
    if ((await getPushPermissionStatus()) === 'denied') throw new PushRefusal(words.blocked)
    const { success, error } = await registerPushNotifications(id, organizationId)
    if (!success) throw new PushRefusal([words.unregistered[0], error || words.unregistered[1]])
    await createNotificationChannels()
    await attachPushListeners()
  }

  async function change(preference: Preference, isOn: boolean) {
    const isPush = preference === 'pushNotifications'
    // The phone registers for up to a quarter of a minute.
    if (isPush && moving.pushNotifications !== undefined) return
    setMoving((shown) => ({ ...shown, [preference]: isOn }))
    try {
      if (isPush && !isPushSupported()) {
        throw new PushRefusal(isOn ? words.unsupported : NOT_FROM_HERE)
      }
      if (isPush && isOn) {
        await registerDevice()
        // It may have been given in the phone's settings meanwhile.
        await permission.reload()
      }
      await save({ [preference]: isOn })
      if (isPush && !isOn) await unregisterPushNotifications(id)
    } catch (error) {
      logger.error('Failed to save notification preference', error)
      const [title, message] = words[preference]
      toast.error(
        ...(error instanceof PushRefusal ? error.words : ([title, readFailureMessage(error, message)] as const)),
      )
      if (isPush && isOn) {
        await unregisterPushNotifications(id).catch((failure) =>
          logger.warn('Failed to clean up push registration after settings failure:', failure),
        )
      }
    }
    // What is stored shows again, unless the switch was moved once more meanwhile.
    setMoving((shown) => (shown[preference] === isOn ? { ...shown, [preference]: undefined } : shown))
  }

  return {
    email: moving.emailNotifications ?? settings?.emailNotifications ?? true,
    push: moving.pushNotifications ?? (!isBlocked && (settings?.pushNotifications ?? isPushSupported())),
    isSavingEmail: moving.emailNotifications !== undefined,
    isSavingPush: moving.pushNotifications !== undefined,
    changeEmail: (isOn: boolean) => void change('emailNotifications', isOn),
    changePush: (isOn: boolean) => void change('pushNotifications', isOn),
  }
}
