import { createLogger } from '../../config/logger'
import type { ServiceResult } from '../../types/result'
import { getErrorMessage } from '../../utils/errors'
import { retryChange } from '../backend/backendAnswers'
import { invokeFunction } from '../backend/functionCalls'
import { backendClient } from '../backendClient'

const logger = createLogger('PushNotification')

interface PushPayload {
  userIds: string[]
  title: string
  body: string
  /** `channelId` chooses the notification channel on Android. */
  data: Record<string, string>
  /** The kind of notification, such as "admin_alert_emergency". */
  type: string
  organizationId: string
  /** What several devices or tries send under the same key rings once. */
  key?: string
}

/** Asks the backend to notify people on their phones. Never throws. */
export async function sendPushNotification(payload: PushPayload): Promise<ServiceResult> {
  if (!backendClient) return { success: false, error: 'Database not configured' }
  try {
    await retryChange(() => invokeFunction('send-push-notification', payload))
    return { success: true }
  } catch (error) {
    logger.error('Failed to send push notification:', error)
    return { success: false, error: getErrorMessage(error, 'Network error') }
  }
}
