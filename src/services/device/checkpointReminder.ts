import { readTime } from '../../utils/clock'
import { cancelLocalNotification, PUSH_CHANNELS, sendLocalNotification } from '../localNotificationService'

/** Other notices have the time for an id. */
const REMINDER_ID = 2

/** Not known at first: an earlier run of the app may have left one. */
let planned: string | undefined

/** Timers stand still while a phone sleeps in a pocket: its system keeps the next reminder, in place of the last. */
export function planCheckpointReminder(next?: { name: string; time: number }): void {
  const plan = next ? `${next.time} ${next.name}` : ''
  if (plan === planned) return
  planned = plan
  if (!next) return void cancelLocalNotification(REMINDER_ID)
  const at = new Date(Date.now() + next.time - readTime())
  const text = `${next.name} is due for a scan.`
  void sendLocalNotification('Checkpoint Due', text, PUSH_CHANNELS.PATROL, { type: 'missed_scan' }, REMINDER_ID, at)
}
