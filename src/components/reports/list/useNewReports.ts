import { useEffect, useEffectEvent } from 'react'
import { createLogger } from '../../../config/logger'
import { useBriefState } from '../../../controllers/useBriefState'
import { useToast } from '../../../providers/ToastProvider'
import { watchTable } from '../../../services/backend/tableChanges'
import { fetchShiftReportById } from '../../../services/reportService'
import type { ShiftReport } from '../../../types/shiftReport'

const logger = createLogger('ReportsView')
const SHOWN_MS = 15_000

/** Announces reports as they are filed. `onChange` also comes when one is corrected, and after a break in the connection. */
export function useNewReports(organizationId: string | undefined, onChange: () => unknown) {
  const [newest, setNewest] = useBriefState<ShiftReport>(SHOWN_MS)
  const toast = useToast()

  const announce = useEffectEvent(async (reportId: string) => {
    try {
      const report = await fetchShiftReportById(reportId)
      if (!report) return
      setNewest(report)
      const shift = `${report.guardName || 'Unknown Guard'} completed shift at ${report.siteName || 'Unknown Site'}`
      if (report.status === 'INCIDENT_REVIEW') toast.warning('New Report - Needs Review', `${shift} with incidents`)
      else toast.success('New Shift Report', shift)
    } catch (error) {
      logger.error('Failed to fetch new report details:', error)
    }
  })
  const refresh = useEffectEvent(() => void onChange())

  useEffect(() => {
    return watchTable<{ id: string }>({
      channelName: 'shift_reports_realtime',
      table: 'shift_reports',
      filter: organizationId && `organization_id=eq.${organizationId}`,
      onChange(change) {
        refresh()
        if (change?.eventType === 'INSERT') void announce(change.new.id)
      },
    })
  }, [organizationId])

  return { newest, dismiss: () => setNewest(null) }
}
