import { readTime } from '../../utils/clock'
import { cancelLocalNotification, PUSH_CHANNELS, sendLocalNotification } from '../localNotificationService'

/** Other notices have the time for an id. */
const REMINDER_ID = 2

/** Not known at first: an earlier run of the app may have left one. */
let planned: string | undefined
/** One after another: taken back before the phone has it, a reminder would ring after the watch. */
let settling = Promise.resolve()

/** Timers stand still while a phone sleeps in a pocket: its system keeps the next reminder, in place of the last. */
export function planCheckpointReminder(next?: { title: string; text: string; time: number }): void {
  const plan = next ? `${next.time} ${next.text}` : ''
  if (plan === planned) return
  planned = plan
  settling = settling.then(() => {
    if (!next) return cancelLocalNotification(REMINDER_ID)
    const at = new Date(Date.now() + next.time - readTime())
    return sendLocalNotification(next.title, next.text, PUSH_CHANNELS.PATROL, { type: 'missed_scan' }, REMINDER_ID, at)
  })
}
