import {
  ChevronDown,
  ChevronUp,
  ClipboardList,
  Gauge,
  Pencil,
  Send,
  ShieldCheck,
  Trash2,
  TriangleAlert,
  Wallet,
} from 'lucide-react'
import { useState } from 'react'
import { useAction } from '../../../controllers/useAction'
import { fetchScheduledReportLogs } from '../../../services/scheduledReportService'
import {
  FREQUENCY_LABELS,
  REPORT_TYPE_LABELS,
  type ScheduledReport,
  type ScheduledReportLog,
  type ScheduledReportType,
} from '../../../types/scheduledReport'
import { countOf } from '../../../utils/countOf'
import { Badge } from '../../ui/Badge'
import { Button, IconButton } from '../../ui/Button'
import { Fact } from '../../ui/Fact'
import type { Icon } from '../../ui/icon'
import { Notice } from '../../ui/Notice'
import { DeliveryHistory } from './DeliveryHistory'
import { describeSchedule, describeScope, formatNextSend } from './scheduleTexts'

const MAX_CHIPS = 3
const HISTORY_STEP = 20
const OLDER_STEP = 100
const TYPE_ICONS: Record<ScheduledReportType, Icon> = {
  shift_summary: ClipboardList,
  compliance_report: ShieldCheck,
  incident_report: TriangleAlert,
  performance_report: Gauge,
  payroll_report: Wallet,
}

interface ReadHistory {
  report: ScheduledReport
  entries: ScheduledReportLog[]
  hasMore: boolean
}

interface EmailReportCardProps {
  report: ScheduledReport
  isSending: boolean
  onEdit: () => void
  onDelete: () => void
  onSendNow: () => void
}

export function EmailReportCard({ report, isSending, onEdit, onDelete, onSendNow }: EmailReportCardProps) {
  const [read, setRead] = useState<ReadHistory | null>(null)
  const {
    name,
    reportType,
    frequency,
    recipients,
    timezone,
    isActive,
    stopReason,
    hasOnlyDeletedSites,
    failure,
    nextScheduledAt,
    sendCount,
  } = report
  const nextSend = isActive ? formatNextSend(nextScheduledAt, timezone) : 'Stopped'
  const TypeIcon = TYPE_ICONS[reportType]
  // Each reload of the list brings a new record, and may follow a delivery that is not among these entries.
  const history = read?.report === report ? read.entries : null

  const readHistory = async (limit: number) => {
    const entries = await fetchScheduledReportLogs(report.id, limit)
    setRead({ report, entries, hasMore: entries.length === limit })
  }
  const toggleHistory = useAction(async () => (history ? setRead(null) : readHistory(HISTORY_STEP)), {
    title: 'History Unavailable',
  })
  const showOlder = useAction(async () => readHistory((history?.length ?? 0) + OLDER_STEP), {
    title: 'History Unavailable',
  })

  return (
    <li className="flex min-w-0 flex-col gap-4 rounded-2xl border bg-card p-4 text-sm sm:p-5">
      <div className="flex items-start gap-3">
        <TypeIcon className="mt-0.5 size-5 shrink-0 text-primary" />
        <h3 className="min-w-0 flex-1 font-semibold wrap-anywhere">{name}</h3>
        <div className="-my-2 -mr-2 flex">
          <IconButton icon={Send} label="Send Now" subject={name} size="sm" isBusy={isSending} onClick={onSendNow} />
          <IconButton icon={Pencil} label="Edit" subject={name} size="sm" onClick={onEdit} />
          <IconButton
            icon={Trash2}
            label="Delete"
            subject={name}
            size="sm"
            onClick={onDelete}
            className="text-destructive"
          />
        </div>
      </div>
      <div className="-mt-4 pl-8 text-muted-foreground">
        <p>
          {REPORT_TYPE_LABELS[reportType]} | {FREQUENCY_LABELS[frequency]}
        </p>
        <p>{describeSchedule(report)}</p>
      </div>
      {!isActive && (
        <Notice tone="warning">
          Stopped. {stopReason} Choose {hasOnlyDeletedSites ? 'other sites' : 'who gets this report'}, and save it to
          start it again.
        </Notice>
      )}
      {isActive && failure && <Notice tone="warning">{failure}</Notice>}
      <dl className="space-y-1 rounded-xl border px-3 py-2 font-medium">
        <Fact label="Next Send">{nextSend}</Fact>
        <Fact label="Scope">{describeScope(report)}</Fact>
      </dl>
      <p className="flex flex-wrap gap-x-4 text-muted-foreground">
        <span>{countOf(recipients.length, 'recipient')}</span>
        <span>{timezone}</span>
        {sendCount > 0 && <span className="text-success">{sendCount} sent</span>}
      </p>
      <ul className="flex flex-wrap gap-2">
        {recipients.slice(0, MAX_CHIPS).map((address) => (
          <li key={address} className="max-w-full truncate rounded-full border px-3 py-1">
            {address}
          </li>
        ))}
        {recipients.length > MAX_CHIPS && (
          <li>
            <Badge variant="neutral">+{recipients.length - MAX_CHIPS} more</Badge>
          </li>
        )}
      </ul>
      <Button
        variant="ghost"
        size="sm"
        subject={name}
        icon={history ? ChevronUp : ChevronDown}
        isBusy={toggleHistory.isBusy}
        aria-expanded={history !== null}
        onClick={toggleHistory.run}
      >
        {history ? 'Hide History' : 'Show History'}
      </Button>
      {history && <DeliveryHistory entries={history} />}
      {history && read?.hasMore && (
        <Button variant="ghost" size="sm" subject={name} isBusy={showOlder.isBusy} onClick={showOlder.run}>
          Show Older
        </Button>
      )}
    </li>
  )
}
