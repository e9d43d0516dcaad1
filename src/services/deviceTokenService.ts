import { Capacitor } from '@capacitor/core'
import { createLogger } from '../config/logger'
import type { ServiceResult } from '../types/result'
import { backendClient } from './backendClient'

const logger = createLogger('PushNotification')

export function getPushPlatform(): 'android' | 'ios' | 'web' {
  return Capacitor.getPlatform() as 'android' | 'ios' | 'web'
}

/** Makes this device the one of its platform on which the user gets pushes. */
export async function saveDeviceToken(userId: string, token: string, organizationId: string): Promise<ServiceResult> {
  if (!backendClient) return { success: false, error: 'Database not configured' }
  const platform = getPushPlatform()
  const updated_at = new Date().toISOString()
  const row = { user_id: userId, token, platform, organization_id: organizationId, active: true, updated_at }
  const { error } = await backendClient.from('device_tokens').upsert(row, { onConflict: 'user_id,token' })
  // The last device stays until this one is known: on a bad connection the user would be left without any.
  if (error) return { success: false, error: error.message }

  const previous = await backendClient
    .from('device_tokens')
    .update({ active: false, updated_at })
    .eq('user_id', userId)
    .eq('platform', platform)
    .neq('token', token)
  if (previous.error) logger.warn('Failed to deactivate previous device tokens:', previous.error)
  return { success: true }
}

/** Resolves to whether the backend knows that this device is the user's no more. */
export async function deactivateDeviceToken(userId: string, token: string): Promise<boolean> {
  if (!backendClient) return false
  const { error, count } = await backendClient
    .from('device_tokens')
    .update({ active: false, updated_at: new Date().toISOString() }, { count: 'exact' })
    .eq('user_id', userId)
    .eq('token', token)
  if (error) logger.warn('Failed to deactivate device token:', error)
  return Boolean(count)
}
