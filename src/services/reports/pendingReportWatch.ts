import { createLogger } from '../../config/logger'
import { keepSending } from '../offline/keepSending'
import { REPORT_WAITING_EVENT, readPendingShiftReports } from './pendingShiftReports'

const logger = createLogger('ReportService')

/** Sends waiting shift reports, for as long as the page lives. */
export function watchPendingShiftReports(signal = new AbortController().signal): void {
  keepSending(sendPendingShiftReports, REPORT_WAITING_EVENT, signal)
}

/** True when none waits any more. */
export async function sendPendingShiftReports(): Promise<boolean> {
  try {
    if ((await readPendingShiftReports()).length === 0) return true
    if (!navigator.onLine) return false
    const { flushPendingShiftReports } = await import('./shiftReportSaving')
    await flushPendingShiftReports()
    return (await readPendingShiftReports()).length === 0
  } catch (error) {
    logger.warn('Pending shift reports could not be sent', error)
    return false
  }
}
