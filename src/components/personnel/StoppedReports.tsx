import { useLoad } from '../../controllers/useLoad'
import { fetchReportsOfLeaver } from '../../services/scheduledReportService'
import type { User } from '../../types/user'
import { Notice } from '../ui/Notice'

const quote = (names: string[]) => names.map((name) => `“${name}”`).join(', ')

/** Names the e-mail reports that the removal of a person stops, and those that go on without them. */
export function StoppedReports({ user: { id, name } }: { user: User }) {
  const { data } = useLoad(() => fetchReportsOfLeaver(id), [id])
  const { stopped = [], left = [] } = data ?? {}
  return (
    <>
      {stopped.length > 0 && (
        <Notice tone="warning" title="This stops payroll emails" className="mt-4">
          {quote(stopped)}. To start them again, choose who gets them and save them, under Settings, Email Reports.
        </Notice>
      )}
      {left.length > 0 && (
        <Notice title={`${name} gets no more email reports`} className="mt-4">
          {quote(left)}. If they come back, add them again under Settings, Email Reports.
        </Notice>
      )}
    </>
  )
}
