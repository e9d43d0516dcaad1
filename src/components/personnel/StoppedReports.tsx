import { useLoad } from '../../controllers/useLoad'
import { fetchReportsOfLeaver, type ReportOfLeaver } from '../../services/scheduledReportService'
import type { User } from '../../types/user'
import { Notice } from '../ui/Notice'

const quote = (reports: ReportOfLeaver[]) => reports.map(({ name }) => `“${name}”`).join(', ')

/** Names the e-mail reports that the removal of a person stops, those that go on without them, and where else they send any. */
export function StoppedReports({ user: { id, name } }: { user: User }) {
  const { data: reports = [] } = useLoad(() => fetchReportsOfLeaver(id), [id])
  const stopped = reports.filter((report) => report.is_stopped)
  const left = reports.filter((report) => !report.is_stopped && report.is_reader)
  const about = reports.filter((report) => report.is_subject)
  const elsewhere = reports.filter(({ strangers }) => strangers.length > 0)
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
      {about.length > 0 && (
        <Notice tone="warning" title="Reports tell nothing of a successor" className="mt-4">
          {quote(about)}: only chosen officers are in there, and {name} is one of them. Choose whoever takes over, under
          Settings, Email Reports.
        </Notice>
      )}
      {elsewhere.length > 0 && (
        <Notice tone="warning" title="Reports go on to unknown addresses" className="mt-4">
          {quote(elsewhere)}, to {[...new Set(elsewhere.flatMap(({ strangers }) => strangers))].join(', ')}. {name}{' '}
          chose them, and they belong to neither a colleague nor a client. To end that, take them out under Settings,
          Email Reports.
        </Notice>
      )}
    </>
  )
}
