import { createLogger } from '../../../config/logger'
import { useToast } from '../../../providers/ToastProvider'
import { correctShiftReportTimes, regenerateShiftReportSummary } from '../../../services/reports/shiftReportCorrection'
import type { ShiftReport } from '../../../types/shiftReport'
import type { User } from '../../../types/user'
import { readFailureMessage } from '../../../utils/describeFailure'

const logger = createLogger('ReportsView')

/** Stores corrected times, then has the report's text written anew. Fails only when the times were not stored. */
export function useTimeCorrection(report: ShiftReport, user: User, onReplace: (report: ShiftReport) => void) {
  const toast = useToast()

  return async function saveShiftTimeCorrection(start: number, end: number, reason: string): Promise<void> {
    let corrected: ShiftReport
    try {
      corrected = await correctShiftReportTimes({
        reportId: report.id,
        newShiftStartTime: start === report.shiftStartTime ? undefined : start,
        newShiftEndTime: end === report.shiftEndTime ? undefined : end,
        correctedBy: user.id,
        correctionReason: reason || undefined,
        organizationId: user.organizationId ?? '',
      })
    } catch (error) {
      logger.error('Failed to correct shift times', error)
      toast.error('Correction Failed', readFailureMessage(error, 'Failed to update shift times. Please try again.'))
      throw error
    }
    try {
      onReplace(await regenerateShiftReportSummary(report.id))
      toast.success('Times Corrected', 'Shift times, events, and report updated.')
    } catch (error) {
      logger.error('Failed to write the summary of a corrected report', error)
      onReplace(corrected)
      toast.warning('Times Corrected', 'The summary could not be updated.')
    }
  }
}
