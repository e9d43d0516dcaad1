import { useEffect, useState } from 'react'
import { MINUTE_MS } from '../../config/constants'
import { readSignOutTime } from '../../services/sessionService'
import { formatMoment } from '../../utils/timeOfDay'
import { Button } from '../ui/Button'
import { Notice } from '../ui/Notice'

const CHECK_INTERVAL_MS = 5 * MINUTE_MS

/** Says an hour before that the agency's limit will sign this screen out: from then on it is deaf to calls for help. */
export function SignOutNotice({ onSignOut }: { onSignOut: () => Promise<void> }) {
  const [time, setTime] = useState<number | null>(null)
  useEffect(() => {
    // Without an answer, what was known stays.
    const check = () => void readSignOutTime().then(setTime, () => {})
    check()
    const timer = setInterval(check, CHECK_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [])
  if (time === null) return null
  return (
    <Notice
      tone="warning"
      isUrgent
      title={`This screen will be signed out at ${formatMoment(time)}`}
      className="mx-4 mt-3 shrink-0 sm:mx-6"
    >
      {/* Beside the text: the right edge lies under the cards of open calls. */}
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
        No calls for help arrive after that.
        <Button size="sm" onClick={() => void onSignOut()}>
          Sign In Again
        </Button>
      </div>
    </Notice>
  )
}
