import { MailCheck, Plus } from 'lucide-react'
import { useState } from 'react'
import type { ScheduledReport } from '../../../types/scheduledReport'
import type { ListedSite } from '../../../types/site'
import type { User } from '../../../types/user'
import { findSitesPaidTwice, findUnpaidSites, listReportNames } from '../../../utils/reportOffers'
import { nameSitesApart } from '../../../utils/siteNames'
import { Button } from '../../ui/Button'
import { ConfirmDialog } from '../../ui/ConfirmDialog'
import { EmptyState } from '../../ui/EmptyState'
import { Notice } from '../../ui/Notice'
import { PendingState } from '../../ui/PendingState'
import { SettingsSectionHeader } from '../../ui/SettingsParts'
import { EmailReportCard } from './EmailReportCard'
import { EmailReportEditorModal } from './EmailReportEditorModal'
import { formatNextSend } from './scheduleTexts'
import { useEmailReports } from './useEmailReports'

interface EmailReportsViewProps {
  organizationId: string
  sites?: ListedSite[]
  guards?: { id: string; name: string }[]
  /** The agency's own people. */
  users: Pick<User, 'email'>[]
}

type OpenDialog = { kind: 'editor'; report?: ScheduledReport } | { kind: 'delete'; report: ScheduledReport }

const listPayrolls = (found: { payrolls: ScheduledReport[] }[]) =>
  listReportNames([...new Set(found.flatMap(({ payrolls }) => payrolls))])

/** What whoever deletes it has to know. */
function describeLoss({ reportType, isActive, nextScheduledAt, timezone }: ScheduledReport): string {
  if (reportType === 'payroll_report') {
    return ' A new payroll tells no hours from before. To change when this one is sent or who gets it, edit it instead.'
  }
  if (!isActive) return ''
  const nextSend = formatNextSend(nextScheduledAt, timezone)
  return ` Shifts that it has not told yet will be in no email. If there are any, delete it after the next one (${nextSend}).`
}

/** The reports that the agency mails on its own. */
export function EmailReportsView({ organizationId, sites = [], guards = [], users }: EmailReportsViewProps) {
  const { load, sendingIds, sendNow, save, remove } = useEmailReports(organizationId)
  const [dialog, setDialog] = useState<OpenDialog | null>(null)
  const close = () => setDialog(null)
  const named = nameSitesApart(sites)
  const unpaid = findUnpaidSites(load.data?.reports ?? [], named)
  const paidTwice = findSitesPaidTwice(load.data?.reports ?? [], named)
  const openNew = () => setDialog({ kind: 'editor' })

  return (
    <>
      <SettingsSectionHeader
        title="Email Reports"
        description="Schedule recurring summaries for stakeholders and clients"
        actions={
          <Button variant="primary" icon={Plus} disabled={!load.data} onClick={openNew}>
            New Report
          </Button>
        }
      />
      <PendingState load={load} />
      {unpaid.length > 0 && (
        <Notice tone="warning" title="Not in the Payroll Reports">
          The hours at {unpaid.map(({ site }) => site.name).join(', ')} are missing in {listPayrolls(unpaid)}. Add each
          site where it is paid.
        </Notice>
      )}
      {paidTwice.length > 0 && (
        <Notice tone="warning" title="In Several Payroll Reports">
          The hours at {paidTwice.map(({ site }) => site.name).join(', ')} are in {listPayrolls(paidTwice)}. If each of
          these is paid by, take the sites out of all but one.
        </Notice>
      )}
      {load.data?.reports.length === 0 && (
        <EmptyState
          icon={MailCheck}
          title="No email reports"
          description="Create your first email report to send to admins and clients."
          actionLabel="Create Report"
          onAction={openNew}
        />
      )}
      <ul className="grid items-start gap-4 xl:grid-cols-2">
        {load.data?.reports.map((report) => (
          <EmailReportCard
            key={report.id}
            report={report}
            isSending={sendingIds.includes(report.id)}
            onSendNow={() => sendNow(report)}
            onEdit={() => setDialog({ kind: 'editor', report })}
            onDelete={() => setDialog({ kind: 'delete', report })}
          />
        ))}
      </ul>
      {dialog?.kind === 'editor' && load.data && (
        <EmailReportEditorModal
          existingReport={dialog.report}
          sites={sites}
          clients={load.data.clients}
          members={users.map(({ email }) => email?.toLowerCase() ?? '')}
          guards={guards}
          onSave={(input) => save(input, dialog.report)}
          onClose={close}
        />
      )}
      {dialog?.kind === 'delete' && (
        <ConfirmDialog
          title="Delete email report?"
          confirmLabel="Delete"
          isDestructive
          onConfirm={() => remove(dialog.report)}
          onClose={close}
        >
          Are you sure you want to delete this email report?
          {describeLoss(dialog.report)}
        </ConfirmDialog>
      )}
    </>
  )
}
