import { useUnsentCall } from '../../controllers/useUnsentCall'
import { Notice } from '../ui/Notice'

/**
 * Stays on every screen of the officer, also when the patrol has ended, until the backend has the incident. Without a sound:
 * the officer may be hiding.
 */
export function UnsentCallNotice() {
  return (
    useUnsentCall() && (
      <Notice tone="destructive" isUrgent={false} title="Nobody knows of your incident yet" className="m-3 mb-0">
        It is sent as soon as there is a connection. Call for help by phone.
      </Notice>
    )
  )
}
