import { useEffect, useState } from 'react'
import { HOUR_MS, MINUTE_MS } from '../../config/constants'
import { useNow } from '../../controllers/useNow'
import { findOpenCall } from '../../services/adminAlertService'
import { IncidentSeverity, type LogEntry, LogEntryType } from '../../types/log'
import { readTime } from '../../utils/clock'
import { Notice } from '../ui/Notice'

/** By now, the administrators are mailed of the call a second time. */
const ANSWER_TIME_MS = 10 * MINUTE_MS

/** Whoever has called for help must not wait for an office that sleeps. Without a sound: the officer may be hiding. */
export function UnansweredCallNotice({ userId, logs }: { userId: string; logs: LogEntry[] }) {
  const now = useNow(MINUTE_MS, readTime)
  const [open, setOpen] = useState<{ since: number | null; askedAt: number }>({ since: null, askedAt: 0 })
  const call = logs.findLast(
    ({ type, timestamp, metadata }) =>
      type === LogEntryType.INCIDENT &&
      metadata?.severity === IncidentSeverity.CRITICAL &&
      timestamp > now - 2 * HOUR_MS,
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: asks again each minute.
  useEffect(() => {
    // The call may have come from the last watch.
    const isAnswered = open.since === null && open.askedAt > 0
    if (!call && isAnswered) return
    findOpenCall(userId).then(
      (since) => setOpen({ since, askedAt: now }),
      // The line may go with the call: then no answer comes through either.
      () => setOpen((last) => (call && last.askedAt < call.timestamp ? { ...last, since: call.timestamp } : last)),
    )
  }, [userId, call?.id, now])
  return (
    open.since !== null &&
    now - open.since > ANSWER_TIME_MS && (
      <Notice tone="destructive" isUrgent={false} title="No answer to your call yet" className="m-3 mb-0">
        Call emergency services or your office.
      </Notice>
    )
  )
}
