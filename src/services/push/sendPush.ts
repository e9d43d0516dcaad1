import { createLogger } from '../../config/logger'
import type { ServiceResult } from '../../types/result'
import { getErrorMessage } from '../../utils/errors'
import { retryChange, toBackendError } from '../backend/backendAnswers'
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
  const client = backendClient
  if (!client) return { success: false, error: 'Database not configured' }
  try {
    const data = await retryChange(async () => {
      const answer = await client.functions.invoke('send-push-notification', { body: payload })
      if (answer.error) throw toBackendError(answer.error, answer.response?.status ?? 0)
      return answer.data
    })
    return data?.error ? { success: false, error: String(data.error) } : { success: true }
  } catch (error) {
    logger.error('Failed to send push notification:', error)
    return { success: false, error: getErrorMessage(error, 'Network error') }
  }
}
