import { useEffect, useState } from 'react'
import { MINUTE_MS } from '../../config/constants'
import { DESERTED_SINCE_KEY } from '../../config/storageKeys'
import { useEmergencyAudio } from '../../controllers/useEmergencyAudio'
import { useNow } from '../../controllers/useNow'
import { formatMoment } from '../../utils/timeOfDay'
import { Notice } from '../ui/Notice'

/** An administrator's screen was signed out by itself: whoever relies on it has to see and hear that from across the room. */
export function DesertedNotice() {
  const [since] = useState(() => Number(localStorage.getItem(DESERTED_SINCE_KEY)))
  const { playSiren } = useEmergencyAudio()
  // From the next day on, it tells the day as well.
  useNow(MINUTE_MS)
  useEffect(playSiren, [playSiren])
  return (
    <>
      <div aria-hidden className="pointer-events-none fixed inset-0 border-8 border-destructive-strong" />
      <Notice tone="destructive">
        <p className="text-xl leading-tight font-bold text-destructive">No calls for help arrive here</p>
        This screen was signed out at {formatMoment(since)}. Sign in again to see and hear them.
      </Notice>
    </>
  )
}
