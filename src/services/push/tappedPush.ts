import { findAlertPath } from '../../utils/adminAlerts'

export const PUSH_TAP_EVENT = 'tq_push_tapped'

/** Kept, for a tap may start the app: what it leads to is opened once the person is in. */
let tappedPath: string | null = null

export function noteTappedPush({ path }: Record<string, unknown>): void {
  // A push about nothing in particular takes nobody away from a patrol.
  tappedPath = path === '/dashboard' ? null : findAlertPath({ metadata: { actionUrl: path } })
  window.dispatchEvent(new Event(PUSH_TAP_EVENT))
}

export function takeTappedPath(): string | null {
  const path = tappedPath
  tappedPath = null
  return path
}
