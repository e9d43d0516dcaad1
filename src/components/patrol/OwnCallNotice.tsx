import { useEffect, useState } from 'react'
import { HOUR_MS, MINUTE_MS } from '../../config/constants'
import { useNow } from '../../controllers/useNow'
import { findOwnCall, type OwnCall } from '../../services/adminAlertService'
import { IncidentSeverity, type LogEntry, LogEntryType } from '../../types/log'
import { readTime } from '../../utils/clock'
import { Notice } from '../ui/Notice'

/** By now, the administrators are mailed of the call a second time. */
const ANSWER_TIME_MS = 10 * MINUTE_MS

/**
 * Whoever has called for help must not wait for an office that sleeps, and knows who is coming. Without a sound: the officer
 * may be hiding.
 */
export function OwnCallNotice({ userId, logs }: { userId: string; logs: LogEntry[] }) {
  const now = useNow(MINUTE_MS, readTime)
  const [known, setKnown] = useState<OwnCall & { askedAt: number }>({ openSince: null, answered: null, askedAt: 0 })
  const call = logs.findLast(
    ({ type, timestamp, metadata }) =>
      type === LogEntryType.INCIDENT &&
      metadata?.severity === IncidentSeverity.CRITICAL &&
      timestamp > now - 2 * HOUR_MS,
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: asks again each minute.
  useEffect(() => {
    // The call may have come from the last watch.
    const isAnswered = known.openSince === null && known.askedAt > 0
    if (!call && isAnswered) return
    findOwnCall(userId).then(
      (found) => setKnown({ ...found, askedAt: now }),
      // The line may go with the call: then no answer comes through either.
      () => setKnown((last) => (call && last.askedAt < call.timestamp ? { ...last, openSince: call.timestamp } : last)),
    )
  }, [userId, call?.id, now])
  // The answer to an earlier call says nothing of one that may still be on its way.
  if (known.answered && known.answered.id === call?.id) {
    return (
      <Notice tone="success" isUrgent={false} title="Your call was answered" className="m-3 mb-0">
        {known.answered.by} has seen it.
      </Notice>
    )
  }
  return (
    known.openSince !== null &&
    now - known.openSince > ANSWER_TIME_MS && (
      <Notice tone="destructive" isUrgent={false} title="No answer to your call yet" className="m-3 mb-0">
        Call emergency services or your office.
      </Notice>
    )
  )
}
