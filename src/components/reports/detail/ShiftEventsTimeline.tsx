import { Activity } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { HOUR_MS } from '../../../config/constants'
import { createLogger } from '../../../config/logger'
import { useLoad } from '../../../controllers/useLoad'
import { logFailure } from '../../../services/backend/backendAnswers'
import { findConversationId } from '../../../services/shiftRecordService'
import { fetchShiftTimeline } from '../../../services/timelineService'
import type { ShiftReport } from '../../../types/shiftReport'
import { readTime } from '../../../utils/clock'
import { LogFeedOverlay } from '../../timeline/LogFeedOverlay'
import { EmptyState } from '../../ui/EmptyState'
import { FailedState } from '../../ui/FailedState'
import { LoadingState } from '../../ui/LoadingState'

const logger = createLogger('ShiftEventsTimeline')

interface ShiftEventsTimelineProps {
  report: ShiftReport
  onEventCount: (count: number) => void
}

/** The shift as the officer saw it. */
export function ShiftEventsTimeline({ report, onEventCount }: ShiftEventsTimelineProps) {
  const { shiftId, guardName, siteName, shiftStartTime: start, shiftEndTime: end } = report
  const conversationId = findConversationId(report)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a correction of the times moves begin and end.
  const events = useLoad(
    () => logFailure(logger, 'Failed to load shift logs:', fetchShiftTimeline(shiftId, conversationId)),
    [shiftId, conversationId, start, end],
  )

  const reportCount = useEffectEvent(onEventCount)
  const count = events.status === 'loading' ? null : (events.data?.length ?? 0)
  useEffect(() => {
    if (count !== null) reportCount(count)
  }, [count])
  const [now] = useState(readTime)

  if (events.status === 'loading') return <LoadingState label="Loading shift events..." />
  if (events.status === 'failed') {
    return <FailedState error={events.error} title="Failed to load shift events" onRetry={events.reload} />
  }
  if (events.data.length === 0) {
    return <EmptyState icon={Activity} title="No Shift Events Found" description="This shift has no recorded events." />
  }
  return (
    <LogFeedOverlay
      logs={events.data}
      user={{ name: guardName || 'Officer' }}
      shiftStartTime={start ?? (end ? end - HOUR_MS : now)}
      assignedSiteName={siteName || 'Unknown Site'}
      isOpen
      onClose={() => undefined}
      embedded
    />
  )
}
