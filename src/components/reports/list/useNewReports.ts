import { createLogger } from '../../../config/logger'
import { useBriefState } from '../../../controllers/useBriefState'
import { useLiveList } from '../../../controllers/useLiveList'
import type { Load } from '../../../controllers/useLoad'
import { useToast } from '../../../providers/ToastProvider'
import { fetchShiftReportById } from '../../../services/reportService'
import type { ShiftReport } from '../../../types/shiftReport'

const logger = createLogger('ReportsView')
const SHOWN_MS = 15_000

/** Keeps the list of reports as it is in the backend, and announces those that are filed. */
export function useNewReports(organizationId: string | undefined, list: Load<ShiftReport[]>) {
  const [newest, setNewest] = useBriefState<ShiftReport>(SHOWN_MS)
  const toast = useToast()

  async function announce(reportId: string) {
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
  }

  useLiveList<{ id: string }>(
    {
      channelName: 'shift_reports_realtime',
      table: 'shift_reports',
      filter: organizationId && `organization_id=eq.${organizationId}`,
    },
    {
      list,
      receive(changes) {
        const isListed = (id: string | undefined) => list.data?.some((report) => report.id === id)
        if (changes.some((change) => change.eventType !== 'DELETE' || isListed(change.old.id))) void list.reload()
        for (const change of changes) if (change.eventType === 'INSERT') void announce(change.new.id)
      },
    },
  )

  return { newest, dismiss: () => setNewest(null) }
}
