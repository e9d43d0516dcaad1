import { useLoad } from '../../controllers/useLoad'
import { fetchPayrollReportsOf } from '../../services/scheduledReportService'
import { Notice } from '../ui/Notice'

/** Names the payroll reports that the removal of a person stops. */
export function StoppedReports({ userId }: { userId: string }) {
  const { data: names = [] } = useLoad(() => fetchPayrollReportsOf(userId), [userId])
  if (names.length === 0) return null
  return (
    <Notice tone="warning" title="This stops payroll emails" className="mt-4">
      {names.map((name) => `“${name}”`).join(', ')}. To start them again, choose who gets them and save them, under
      Settings, Email Reports.
    </Notice>
  )
}
