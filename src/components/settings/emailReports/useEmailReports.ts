import { useEffect, useRef, useState } from 'react'
import { MINUTE_MS } from '../../../config/constants'
import { createLogger } from '../../../config/logger'
import { useLoad } from '../../../controllers/useLoad'
import { useToast } from '../../../providers/ToastProvider'
import { fetchClients } from '../../../services/clientService'
import {
  createScheduledReport,
  deleteScheduledReport,
  fetchScheduledReports,
  saveScheduledReport,
  sendScheduledReportNow,
} from '../../../services/scheduledReportService'
import type { ScheduledReport, ScheduledReportInput } from '../../../types/scheduledReport'

const logger = createLogger('EmailReportsView')

/** So long the backend takes to work off a queued report. */
const RELOAD_DELAY_MS = 2500
const REFRESH_INTERVAL_MS = 5 * MINUTE_MS

export function useEmailReports(organizationId: string) {
  const toast = useToast()
  // By their clients the editor knows who reads a report.
  const load = useLoad(async () => {
    const [reports, clients] = await Promise.all([fetchScheduledReports(), fetchClients(organizationId)])
    return { reports, clients }
  }, [organizationId])
  const [sendingIds, setSendingIds] = useState<string[]>([])
  const reloading = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(reloading.current), [])
  const { reload: refresh } = load
  useEffect(() => {
    // On a page that stays open, the next email is soon the last one.
    const timer = setInterval(() => void refresh(), REFRESH_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [refresh])

  async function sendNow({ id }: ScheduledReport) {
    if (sendingIds.includes(id)) return
    setSendingIds((ids) => [...ids, id])
    try {
      const { success, queued, alreadyQueued, message, error } = await sendScheduledReportNow(id)
      if (!success) toast.error('Send Failed', `Failed to send report: ${error}`)
      else if (alreadyQueued) toast.info('Already Queued', message || 'Report is already queued for delivery.')
      else if (queued) toast.success('Report Queued', message || 'Report queued for delivery.')
      else toast.success('Report Sent', message || 'Report sent successfully!')

      if (success && (queued || alreadyQueued)) {
        reloading.current = setTimeout(() => void load.reload(), RELOAD_DELAY_MS)
      } else if (success) await load.reload()
    } catch (error) {
      logger.error('Error sending report:', error)
      toast.error('Send Failed', 'Failed to send report')
    }
    setSendingIds((ids) => ids.filter((other) => other !== id))
  }

  // Also after a failure: somebody else may have deleted it.
  const reload = () => void load.reload()

  return {
    load,
    sendingIds,
    sendNow: (report: ScheduledReport) => void sendNow(report),
    async save(input: ScheduledReportInput, existing?: ScheduledReport) {
      const saving = existing ? saveScheduledReport(input, existing) : createScheduledReport(organizationId, input)
      await saving.finally(reload)
    },
    remove: ({ id }: ScheduledReport) => deleteScheduledReport(id).finally(reload),
  }
}
