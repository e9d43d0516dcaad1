import { useMemo } from 'react'
import { createLogger } from '../../../config/logger'
import { useLiveList } from '../../../controllers/useLiveList'
import { useLoad } from '../../../controllers/useLoad'
import { countShiftPath } from '../../../services/guardPathService'
import { resolveMediaFromLogs } from '../../../services/media/mediaResolver'
import { fetchShiftRecord, findConversationId, NO_RECORD } from '../../../services/shiftRecordService'
import type { ReportMediaItem } from '../../../types/reportMedia'
import type { ShiftReport } from '../../../types/shiftReport'
import { UNFINISHED } from '../../../utils/reports/reportState'
import { gatherShiftFacts } from '../../../utils/reports/shiftFacts'

const logger = createLogger('ReportsView')
const NO_MEDIA: ReportMediaItem[] = []
const NOTHING = { ...NO_RECORD, pingCount: 0, media: NO_MEDIA }

/**
 * What the officer recorded during the shift; without it the report is its text alone. Follows what a phone brings later: a
 * report that says "no incidents" beside a late one would go to the client.
 */
export function useReportDetails(report: ShiftReport) {
  const { shiftId, shiftStartTime, shiftEndTime, createdAt: reportedAt } = report
  const isUnfinished = report.summary.includes(UNFINISHED)
  const conversationId = findConversationId(report)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a correction of the times moves begin and end.
  const shift = useLoad(async () => {
    try {
      const [record, pingCount] = await Promise.all([
        fetchShiftRecord(shiftId, conversationId),
        countShiftPath(shiftId).catch(() => 0),
      ])
      const media = await resolveMediaFromLogs(record.logs).catch((error) => {
        logger.error('Failed to resolve report media:', error)
        return NO_MEDIA
      })
      return { ...record, pingCount, media }
    } catch (error) {
      logger.error('Failed to fetch report logs for structured data:', error)
      throw error
    }
  }, [shiftId, conversationId, shiftStartTime, shiftEndTime])
  const entries = { channelName: `report_entries:${shiftId}`, table: 'log_entries', filter: `shift_id=eq.${shiftId}` }
  useLiveList(shiftId ? entries : null, { list: shift, receive: () => void shift.reload() })
  const { logs, checkpoints, colleagueIncidentCount, pingCount: locationPingCount, media } = shift.data ?? NOTHING

  const structuredData = useMemo(() => {
    if (logs.length === 0 || !shiftStartTime || !shiftEndTime) return undefined
    const known = { shiftStartTime, shiftEndTime, reportedAt, isUnfinished, colleagueIncidentCount }
    return gatherShiftFacts({ ...known, entries: logs, checkpoints, locationPingCount, media })
  }, [
    logs,
    media,
    shiftStartTime,
    shiftEndTime,
    reportedAt,
    isUnfinished,
    locationPingCount,
    checkpoints,
    colleagueIncidentCount,
  ])

  return { media, structuredData, isLoading: shift.status === 'loading' }
}

export type ReportDetails = ReturnType<typeof useReportDetails>
