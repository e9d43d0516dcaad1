import { useState } from 'react'
import { createLogger } from '../../config/logger'
import { useLoad } from '../../controllers/useLoad'
import { useToast } from '../../providers/ToastProvider'
import { isBackendConfigured } from '../../services/backendClient'
import {
  DEFAULT_PUSH_NOTIFICATION_SETTINGS,
  getPushNotificationSettings,
  type PushNotificationSettings,
  updatePushNotificationSettings,
} from '../../services/pushSettingsService'
import { readFailureMessage } from '../../utils/describeFailure'

const logger = createLogger('SettingsView')

type RoutingKey = Exclude<keyof PushNotificationSettings, 'enabled'>

export const PUSH_ROUTING_CATEGORIES: { key: RoutingKey; title: string; description: string; isMuted?: boolean }[] = [
  {
    key: 'notifyOnCriticalIncident',
    title: 'Critical incidents',
    description: 'Escalated incidents that demand immediate mobile attention.',
  },
  {
    key: 'notifyOnHighIncident',
    title: 'High incidents',
    description: 'Important incident alerts that still need fast response.',
  },
  {
    key: 'notifyOnEmergency',
    title: 'Emergency alerts',
    description: 'Panic or emergency events that should break through noise.',
  },
  {
    key: 'notifyOnGuardUnresponsive',
    title: 'Guard unresponsive',
    description: 'When a guard stops responding and needs a supervisor check-in.',
  },
  {
    key: 'notifyOnMissedCadence',
    title: 'Missed cadence',
    description: 'Late or missed checkpoint reminders. These are muted by default.',
    isMuted: true,
  },
  {
    key: 'notifyOnCredentialExpiry',
    title: 'Credential expiry',
    description: 'Upcoming expiring guard cards and certifications.',
  },
]

/** Which alerts may reach the phones of the agency's administrators. */
export function usePushRouting(organizationId: string | undefined) {
  const toast = useToast()
  const canLoad = organizationId !== undefined && isBackendConfigured()
  const stored = useLoad(
    async () => (canLoad ? getPushNotificationSettings(organizationId) : DEFAULT_PUSH_NOTIFICATION_SETTINGS),
    [canLoad, organizationId],
  )
  const [moving, setMoving] = useState<Partial<PushNotificationSettings> | null>(null)

  async function setPushRoutingCategory(key: RoutingKey, isOn: boolean) {
    if (!organizationId || moving || stored.status === 'loading') return
    const change = { [key]: isOn }
    setMoving(change)
    try {
      const { success, error } = await updatePushNotificationSettings(organizationId, change)
      if (!success) throw new Error(error || 'Could not update organization push settings.')
      stored.updateData((settings) => ({ ...settings, ...change }))
      toast.success('Push Routing Updated', 'Notification routing has been saved.')
    } catch (error) {
      logger.error('Error updating organization push setting:', error)
      const text = readFailureMessage(error, 'Could not save organization push settings.')
      toast.error('Push Routing Failed', text)
    }
    setMoving(null)
  }

  return {
    settings: { ...(stored.data ?? DEFAULT_PUSH_NOTIFICATION_SETTINGS), ...moving },
    isLoading: stored.status === 'loading',
    isSaving: moving !== null,
    setPushRoutingCategory: (key: RoutingKey, isOn: boolean) => void setPushRoutingCategory(key, isOn),
  }
}
