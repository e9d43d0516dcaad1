import { useEffect, useState } from 'react'
import { HOUR_MS, MINUTE_MS } from '../../config/constants'
import { useNow } from '../../controllers/useNow'
import { isCallUnanswered } from '../../services/adminAlertService'
import { type LogEntry, LogEntryType } from '../../types/log'
import { readTime } from '../../utils/clock'
import { Notice } from '../ui/Notice'

/** Whoever has called for help must not wait for an office that sleeps. Without a sound: the officer may be hiding. */
export function UnansweredCallNotice({ userId, logs }: { userId: string; logs: LogEntry[] }) {
  const now = useNow(MINUTE_MS, readTime)
  const [isUnanswered, setIsUnanswered] = useState(false)
  const hasReported = logs.some(
    ({ type, timestamp }) => type === LogEntryType.INCIDENT && timestamp > now - 2 * HOUR_MS,
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: asks again each minute.
  useEffect(() => {
    if (hasReported) isCallUnanswered(userId).then(setIsUnanswered, () => {})
  }, [userId, hasReported, now])
  return (
    hasReported &&
    isUnanswered && (
      <Notice tone="destructive" isUrgent={false} title="Nobody has answered your call yet" className="m-3 mb-0">
        Call emergency services or your office.
      </Notice>
    )
  )
}
