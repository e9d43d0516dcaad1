import { type TimeLog, TimeLogStatus } from '../../types/user'
import { readAnswer, retryChange } from '../backend/backendAnswers'
import { requireBackendClient } from '../backendClient'
import { correctShiftReportTimes } from '../reports/shiftReportCorrection'
import { updateTimeLog } from '../timesheetService'

export interface TimeLogCorrection {
  startTime: number
  endTime: number
  correctedBy: string
  organizationId: string
}

/**
 * Corrects hours that an officer is paid. Where the shift has a report, the correction goes through that: the client is
 * told the same times. Resolves to the report's id.
 */
export async function correctTimeLog(timeLog: TimeLog, correction: TimeLogCorrection): Promise<string | null> {
  const { startTime, endTime, ...author } = correction
  // A time that stays is not written: somebody else may have corrected it meanwhile, and a start would take the date
  // that it has on this device.
  const newStart = startTime === timeLog.startTime ? undefined : startTime
  const newEnd = endTime === timeLog.endTime ? undefined : endTime
  const reportId = await findReportId(timeLog.id)
  if (!reportId) {
    await updateTimeLog(timeLog.id, { startTime: newStart, endTime: newEnd, status: TimeLogStatus.ADJUSTED })
    return null
  }
  await correctShiftReportTimes({
    ...author,
    reportId,
    newShiftStartTime: newStart,
    newShiftEndTime: newEnd,
    correctionReason: 'Timesheet adjusted from Guard Profile',
  })
  await retryChange(() => updateTimeLog(timeLog.id, { status: TimeLogStatus.ADJUSTED }))
  return reportId
}

async function findReportId(timeLogId: string): Promise<string | null> {
  const client = requireBackendClient()
  const hours = client.from('time_logs').select('shift_id').eq('id', timeLogId).maybeSingle()
  const shiftId = (await readAnswer<{ shift_id: string | null } | null>(hours))?.shift_id
  if (!shiftId) return null
  const reports = client.from('shift_reports').select('id').eq('shift_id', shiftId).limit(1)
  const [report] = await readAnswer<{ id: string }[]>(reports)
  return report?.id ?? null
}
