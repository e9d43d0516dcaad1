import { findAlertPath } from '../../utils/adminAlerts'
import { formatAlertTitle } from '../../utils/alertTitle'

export const PUSH_TAP_EVENT = 'tq_push_tapped'

interface TappedPush {
  path: string | null
  /** Null where it is about no alert. */
  words: { title: string; message: string } | null
}

/** Kept, for a tap may start the app: what it leads to is opened once the person is in. */
let tapped: TappedPush | null = null

export function noteTappedPush({ path, alertType, text }: Record<string, unknown>): void {
  tapped = {
    // A push about nothing in particular takes nobody away from a patrol.
    path: path === '/dashboard' ? null : findAlertPath({ metadata: { actionUrl: path } }),
    words:
      typeof alertType === 'string' && typeof text === 'string'
        ? { title: formatAlertTitle(alertType), message: text }
        : null,
  }
  window.dispatchEvent(new Event(PUSH_TAP_EVENT))
}

export function takeTappedPush(): TappedPush | null {
  const push = tapped
  tapped = null
  return push
}
