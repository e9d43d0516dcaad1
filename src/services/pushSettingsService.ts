import { createLogger } from '../config/logger'
import type { ServiceResult } from '../types/result'
import { getErrorMessage } from '../utils/errors'
import { readAnswer, readCount } from './backend/backendAnswers'
import { backendClient } from './backendClient'

const logger = createLogger('PushNotification')

/** Which events an organisation's administrators are told of on their phones. */
export interface PushNotificationSettings {
  enabled: boolean
  notifyOnCriticalIncident: boolean
  notifyOnHighIncident: boolean
  notifyOnEmergency: boolean
  notifyOnGuardUnresponsive: boolean
  notifyOnMissedCadence: boolean
  notifyOnCredentialExpiry: boolean
}

export const DEFAULT_PUSH_NOTIFICATION_SETTINGS: PushNotificationSettings = {
  enabled: false,
  notifyOnCriticalIncident: true,
  notifyOnHighIncident: true,
  notifyOnEmergency: true,
  notifyOnGuardUnresponsive: true,
  notifyOnMissedCadence: false,
  notifyOnCredentialExpiry: true,
}

export async function getPushNotificationSettings(organizationId: string): Promise<PushNotificationSettings> {
  const stored = await readSettings(organizationId).catch((error) => {
    logger.error('Failed to read push notification settings:', error)
    return null
  })
  return { ...DEFAULT_PUSH_NOTIFICATION_SETTINGS, ...stored }
}

export async function updatePushNotificationSettings(
  organizationId: string,
  changes: Partial<PushNotificationSettings>,
): Promise<ServiceResult> {
  if (!backendClient) return { success: false, error: 'Database not configured' }
  try {
    // A failed read must not turn the stored settings into the defaults. These are not stored: nobody has chosen them.
    const settings = { ...(await readSettings(organizationId)), ...changes }
    const update = backendClient
      .from('organizations')
      .update({ push_notification_settings: settings }, { count: 'exact' })
      .eq('id', organizationId)
    return (await readCount(update)) === 0
      ? { success: false, error: 'You may not change these settings.' }
      : { success: true }
  } catch (error) {
    return { success: false, error: getErrorMessage(error, 'Unknown error') }
  }
}

async function readSettings(organizationId: string): Promise<Partial<PushNotificationSettings> | null> {
  if (!backendClient) return null
  const query = backendClient
    .from('organizations')
    .select('push_notification_settings')
    .eq('id', organizationId)
    .single()
  const stored = await readAnswer<{ push_notification_settings: Partial<PushNotificationSettings> | null }>(query)
  return stored.push_notification_settings
}
