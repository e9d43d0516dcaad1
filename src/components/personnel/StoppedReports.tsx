import { useLoad } from '../../controllers/useLoad'
import { fetchPayrollReportsOf } from '../../services/scheduledReportService'
import type { User } from '../../types/user'
import { Notice } from '../ui/Notice'

/** Names the payroll reports that the removal of a person stops. */
export function StoppedReports({ user: { id, email } }: { user: User }) {
  const { data: names = [] } = useLoad(() => fetchPayrollReportsOf(id, email), [id, email])
  if (names.length === 0) return null
  return (
    <Notice tone="warning" title="This stops payroll emails" className="mt-4">
      {names.map((name) => `“${name}”`).join(', ')}. To start them again, choose who gets them and save them, under
      Settings, Email Reports.
    </Notice>
  )
}
