import { useEffect, useEffectEvent, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { withTimeout } from '../../../utils/withTimeout'

const logger = createLogger('EndShiftSheet')

const PATIENCE_MS = 10_000

/**
 * After a restart the phone has the newest entries alone, and a report of these would leave out an incident. True while
 * the rest may still come soon: the officer wants to go home, and on a dead line it never does.
 */
export function useMissingEntries(isTimelineComplete: boolean, loadTimeline: () => Promise<void>) {
  const [isWaiting, setIsWaiting] = useState(!isTimelineComplete)

  async function waitForEntries(): Promise<void> {
    if (isTimelineComplete) return
    setIsWaiting(true)
    await withTimeout(loadTimeline(), PATIENCE_MS).catch((error) =>
      logger.warn('The report is written from the entries on this device:', error),
    )
    setIsWaiting(false)
  }

  const begin = useEffectEvent(waitForEntries)
  useEffect(() => void begin(), [])

  return { isReading: isWaiting && !isTimelineComplete, waitForEntries }
}
