import { createLogger } from '../../config/logger'
import { watchPage } from '../offline/offlineEvents'
import { readPendingShiftReports } from './pendingShiftReports'

const logger = createLogger('ReportService')

/** Sends waiting shift reports at start-up, on reconnection and after a sign-in, for as long as the page lives. */
export function watchPendingShiftReports(signal = new AbortController().signal): void {
  const send = () => void sendPendingShiftReports()
  watchPage(signal, { onLeave: () => {}, onConnection: send, onSignIn: send })
  send()
}

async function sendPendingShiftReports(): Promise<void> {
  try {
    if ((await readPendingShiftReports()).length === 0) return
    const { flushPendingShiftReports } = await import('./shiftReportSaving')
    await flushPendingShiftReports()
  } catch (error) {
    logger.warn('Pending shift reports could not be sent', error)
  }
}
