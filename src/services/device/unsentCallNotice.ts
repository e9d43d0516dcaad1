import { createLogger } from '../../config/logger'
import { isNativeApp } from '../../utils/deviceDetection'
import { PUSH_CHANNELS, sendLocalNotification } from '../localNotificationService'
import { offlineService } from '../offlineService'

const logger = createLogger('PushNotification')

/** Other notices have the time for an id. */
const NOTICE_ID = 1

/** Whoever counts on help has to know, also with the phone in the pocket; this channel makes no sound. */
export async function tellUnsentCall(): Promise<void> {
  const text = 'It goes out once this app is open with a connection.'
  await sendLocalNotification('Call for Help Not Sent Yet', text, PUSH_CHANNELS.GENERAL, {}, NOTICE_ID)
  withdrawOnceSent()
}

/** Takes the notice away when no call waits any more. An earlier run of the app may have left one. */
export function withdrawOnceSent(): void {
  if (!isNativeApp()) return
  const look = () => {
    if (offlineService.getStatus().pendingCalls > 0) return
    stop()
    removeNotice().catch((error) => logger.warn('The notice of an unsent call stays:', error))
  }
  const stop = offlineService.onStatusChange(look)
  look()
}

async function removeNotice(): Promise<void> {
  const { LocalNotifications } = await import('@capacitor/local-notifications')
  await LocalNotifications.removeDeliveredNotificationsById({ ids: [NOTICE_ID] })
}
