import { ArrowLeft, Clock3, Download, Link2, Link2Off, Mail } from 'lucide-react'
import { useContext, useState } from 'react'
import { useData } from '../../../providers/DataProvider'
import type { ShiftReport } from '../../../types/shiftReport'
import type { User } from '../../../types/user'
import { formatReportDate, formatReportDateTime } from '../../../utils/reports/reportDateTime'
import { isAdministrator } from '../../../utils/roles'
import { Badge } from '../../ui/Badge'
import { IconButton } from '../../ui/Button'
import { ConfirmDialog } from '../../ui/ConfirmDialog'
import { Notice } from '../../ui/Notice'
import { ReportTimeZone } from '../../ui/reportTimeZone'
import { TabGroup } from '../../ui/TabGroup'
import { useOpenedTitle } from '../../ui/useOpenedTitle'
import { HandoffCard } from '../HandoffCard'
import { ReportEmailModal } from '../ReportEmailModal'
import { StyledReportRenderer } from '../StyledReportRenderer'
import { CorrectShiftTimesModal } from './CorrectShiftTimesModal'
import { ShareLinkDialog } from './ShareLinkDialog'
import { ShiftEventsTimeline } from './ShiftEventsTimeline'
import { useReportDelivery } from './useReportDelivery'
import { useReportDetails } from './useReportDetails'
import { useTimeCorrection } from './useTimeCorrection'

type DetailTab = 'report' | 'events'

interface ReportDetailPaneProps {
  report: ShiftReport
  user: User
  tab: DetailTab
  onChangeTab: (tab: DetailTab) => void
  onBack: () => void
  onReplace: (report: ShiftReport) => void
}

/** One report with everything that can be done with it. */
export function ReportDetailPane(props: ReportDetailPaneProps) {
  const { report, user, tab, onChangeTab, onBack, onReplace } = props
  const { guardName, siteName, shiftStartTime, shiftEndTime } = report
  const title = useOpenedTitle()
  const timeZone = useContext(ReportTimeZone)
  const [isStoppingShare, setIsStoppingShare] = useState(false)
  const [eventCount, setEventCount] = useState(0)
  const details = useReportDetails(report)
  const { download, share, email } = useReportDelivery(report, details, timeZone)
  // As it was when the dialog opened: the correction itself, or a colleague's, arrives while that is still there.
  const [openedForCorrection, setOpenedForCorrection] = useState<ShiftReport | null>(null)
  const corrected = openedForCorrection ?? report
  const saveTimes = useTimeCorrection(corrected, user, onReplace)
  const canCorrect = isAdministrator(user) && Boolean(shiftStartTime && shiftEndTime)
  const { users } = useData()
  const readers = Object.entries(report.handoffAcknowledgedBy ?? {}).map(([id, time]) => ({
    id,
    name: users.find((person) => person.id === id)?.name ?? 'an officer',
    readAt: Date.parse(time),
  }))
  const day = shiftStartTime ? formatReportDate(shiftStartTime, undefined, timeZone) : null

  return (
    <section aria-label={`Report of ${guardName}`} className="flex h-full min-h-0 flex-col">
      <header className="shrink-0 border-b px-4 pt-[calc(0.75rem+var(--spacing-safe-top))] sm:px-6">
        <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
          <IconButton icon={ArrowLeft} label="Back" onClick={onBack} className="-ml-2 lg:hidden" />
          <div className="min-w-0 flex-1 enlarged:min-w-3/4 max-sm:order-1 max-sm:basis-full">
            <h2 ref={title} tabIndex={-1} className="flex items-center gap-2 text-lg font-bold tracking-tight">
              <span className="sm:truncate wrap-anywhere">{guardName}</span>
              {report.isCorrected && (
                <Badge variant="warning" size="sm">
                  Corrected
                </Badge>
              )}
            </h2>
            <p className="text-sm wrap-anywhere text-muted-foreground sm:truncate">
              {siteName || 'Report'}
              {day && ` • ${day}`}
            </p>
          </div>
          <div className="-mr-2 ml-auto flex items-center">
            {canCorrect && (
              <IconButton icon={Clock3} label="Correct Shift Times" onClick={() => setOpenedForCorrection(report)} />
            )}
            {/* Before "Share", which so stays under the finger that has just pressed it. */}
            {share.isShared && (
              <IconButton icon={Link2Off} label="Stop Sharing" onClick={() => setIsStoppingShare(true)} />
            )}
            <IconButton icon={Link2} label="Copy Secure Share Link" isBusy={share.isBusy} onClick={share.run} />
            <IconButton
              icon={Mail}
              label="Email Report"
              aria-pressed={email.isOpen}
              onClick={email.toggle}
              className="aria-pressed:text-primary"
            />
            <IconButton icon={Download} label="Download PDF" isBusy={download.isBusy} onClick={download.run} />
          </div>
        </div>
        <TabGroup
          variant="underline"
          fullWidth={false}
          options={[
            { id: 'report', label: 'Report' },
            { id: 'events', label: 'Events', count: eventCount || undefined },
          ]}
          value={tab}
          onChange={(id) => onChangeTab(id as DetailTab)}
          className="mt-1 -mb-px border-b-0"
        />
      </header>
      {tab === 'report' ? (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a text without any control must scroll by keyboard too.
        <div tabIndex={0} className="min-h-0 flex-1 overflow-y-auto p-4 -outline-offset-2 sm:p-6">
          {report.renewedAt !== undefined && (
            <Notice className="mx-auto mb-4 max-w-4xl">
              Updated on {formatReportDateTime(report.renewedAt, undefined, timeZone)} with entries that came after the
              officer's report.
            </Notice>
          )}
          {report.handoffNotes && (
            <div className="mx-auto mb-4 max-w-4xl sm:mb-5">
              <HandoffCard
                notes={report.handoffNotes}
                recipient={report.handoffToGuardName}
                acknowledgedAt={report.handoffAcknowledgedAt}
                readers={report.handoffToGuardId ? undefined : readers}
              />
            </div>
          )}
          <StyledReportRenderer
            {...report}
            markdown={report.summary}
            media={details.media.length > 0 ? details.media : undefined}
            structuredData={details.structuredData}
            compact
            className="mx-auto max-w-4xl"
          />
        </div>
      ) : (
        <div className="flex min-h-0 flex-1 flex-col">
          <div className="shrink-0 px-4 pt-4 sm:px-6">
            <h3 className="font-semibold">Shift Events</h3>
            <p className="text-sm text-muted-foreground">
              {[guardName, siteName || 'Unknown Site', day].filter(Boolean).join(' — ')}
            </p>
          </div>
          <ShiftEventsTimeline report={report} onEventCount={setEventCount} />
        </div>
      )}
      {email.isOpen && (
        <ReportEmailModal
          subtitle={`${guardName} — ${siteName || 'Unknown'}`}
          contacts={email.contacts}
          isLoadingContacts={email.isLoadingContacts}
          recipient={email.recipient}
          onChangeRecipient={email.setRecipient}
          isSending={email.isBusy}
          onSend={email.run}
          onClose={email.close}
        />
      )}
      {share.uncopiedLink && <ShareLinkDialog link={share.uncopiedLink} onClose={share.closeLink} />}
      <ConfirmDialog
        isOpen={isStoppingShare}
        isDestructive
        title="Stop Sharing?"
        confirmLabel="Stop Sharing"
        onConfirm={share.stop}
        onClose={() => setIsStoppingShare(false)}
      >
        Whoever has a link to this report can no longer open it.
      </ConfirmDialog>
      {canCorrect && (
        <CorrectShiftTimesModal
          key={`${corrected.shiftStartTime} ${corrected.shiftEndTime}`}
          isOpen={openedForCorrection !== null}
          onClose={() => setOpenedForCorrection(null)}
          report={corrected}
          onSave={saveTimes}
        />
      )}
    </section>
  )
}
