import { Capacitor } from '@capacitor/core'
import type { Channel } from '@capacitor/push-notifications'
import { createLogger } from '../../config/logger'
import { NOTICE_SOUND, PUSH_CHANNELS } from '../localNotificationService'

const logger = createLogger('PushNotification')

interface ChannelPlan extends Channel {
  /** Importance of the channel for notifications that the app raises itself. */
  localImportance: Channel['importance']
}

const CHANNELS: ChannelPlan[] = [
  {
    id: PUSH_CHANNELS.EMERGENCY,
    name: 'Emergency Alerts',
    description: 'Critical emergency and panic button alerts',
    importance: 5,
    localImportance: 5,
    sound: NOTICE_SOUND,
    lightColor: '#dc2626',
  },
  {
    id: PUSH_CHANNELS.INCIDENTS,
    name: 'Incident Alerts',
    description: 'Critical and high severity incident notifications',
    importance: 4,
    localImportance: 4,
    sound: NOTICE_SOUND,
    lightColor: '#f59e0b',
  },
  {
    id: PUSH_CHANNELS.PATROL,
    name: 'Patrol Reminders',
    description: 'Checkpoint cadence and shift reminders',
    importance: 3,
    localImportance: 3,
    lightColor: '#0891b2',
  },
  {
    id: PUSH_CHANNELS.GENERAL,
    name: 'General',
    description: 'General notifications',
    importance: 3,
    localImportance: 2,
    lightColor: '#0891b2',
  },
]

/** Android sorts notifications by channels, which must exist before the first one arrives. Never throws. */
export async function createNotificationChannels(): Promise<void> {
  if (Capacitor.getPlatform() !== 'android') return
  try {
    const { PushNotifications } = await import('@capacitor/push-notifications')
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    for (const { localImportance: _, ...channel } of CHANNELS) {
      await PushNotifications.createChannel({ ...channel, visibility: 1, vibration: true, lights: true })
    }
    for (const { id, name, description, sound, localImportance: importance } of CHANNELS) {
      const vibration = id !== PUSH_CHANNELS.GENERAL
      await LocalNotifications.createChannel({ id, name, description, importance, sound, vibration })
    }
    logger.info('Local notification channels created')
  } catch (error) {
    logger.error('Error creating notification channels:', error)
  }
}
