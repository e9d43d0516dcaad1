import { useMemo } from 'react'
import { createLogger } from '../../../config/logger'
import { useLoad } from '../../../controllers/useLoad'
import { countGuardPathPoints } from '../../../services/guardPathService'
import { resolveMediaFromLogs } from '../../../services/mediaResolver'
import { fetchWholeShift } from '../../../services/timelineService'
import type { LogEntry } from '../../../types/log'
import type { ReportMediaItem } from '../../../types/reportMedia'
import type { ShiftReport } from '../../../types/shiftReport'
import type { Checkpoint } from '../../../types/site'
import { gatherShiftFacts } from '../../../utils/reports/shiftFacts'

const logger = createLogger('ReportsView')
const NO_ENTRIES: LogEntry[] = []
const NO_MEDIA: ReportMediaItem[] = []

/**
 * What the officer recorded during the shift; without it the report is its text alone. Checkpoints are those of the
 * site, where it still exists.
 */
export function useReportDetails(report: ShiftReport, checkpoints: Checkpoint[] | undefined) {
  const { guardId, shiftStartTime, shiftEndTime, complianceScore } = report
  const shift = useLoad(async () => {
    if (!guardId || !shiftStartTime || !shiftEndTime) return null
    try {
      const [logs, pingCount] = await Promise.all([
        fetchWholeShift(guardId, shiftStartTime, shiftEndTime),
        countGuardPathPoints(guardId, shiftStartTime, shiftEndTime).catch(() => 0),
      ])
      return { logs, pingCount }
    } catch (error) {
      logger.error('Failed to fetch report logs for structured data:', error)
      return null
    }
  }, [guardId, shiftStartTime, shiftEndTime])
  const { logs = NO_ENTRIES, pingCount = 0 } = shift.data ?? {}

  const resolved = useLoad(async () => {
    if (logs.length === 0) return NO_MEDIA
    return resolveMediaFromLogs(logs).catch((error) => {
      logger.error('Failed to resolve report media:', error)
      return NO_MEDIA
    })
  }, [logs])
  const media = resolved.data ?? NO_MEDIA

  const structuredData = useMemo(() => {
    if (logs.length === 0 || !shiftStartTime || !shiftEndTime) return undefined
    const facts = gatherShiftFacts({
      shiftStartTime,
      shiftEndTime,
      entries: logs,
      checkpoints: checkpoints ?? [],
      locationPingCount: pingCount,
      media,
    })
    if (checkpoints) return facts
    return { ...facts, totalCheckpointsExpected: estimateExpected(facts.checkpoints.length, complianceScore) }
  }, [logs, media, shiftStartTime, shiftEndTime, complianceScore, pingCount, checkpoints])

  return { media, structuredData, isLoading: shift.status === 'loading' || resolved.status === 'loading' }
}

export type ReportDetails = ReturnType<typeof useReportDetails>

/** How many checkpoints were due, from those scanned and the compliance that was stored for them. */
function estimateExpected(scannedCount: number, complianceScore: number | null): number {
  return Math.max(scannedCount, Math.round(scannedCount / ((complianceScore || 100) / 100)))
}
