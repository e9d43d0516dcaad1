import { ChevronRight, Download, MapPinCheck, ShieldCheck } from 'lucide-react'
import { useAction } from '../../../controllers/useAction'
import type { ShiftReport, ShiftReportStatus, VcTier } from '../../../types/shiftReport'
import { classNames } from '../../../utils/classNames'
import { formatScore } from '../../../utils/reports/compliance'
import { formatReportDate } from '../../../utils/reports/reportDateTime'
import { Badge, type BadgeVariant } from '../../ui/Badge'
import { IconButton } from '../../ui/Button'

const STATUSES: Partial<Record<ShiftReportStatus, { text: string; variant: BadgeVariant; edge: string }>> = {
  INCIDENT_REVIEW: { text: 'Incident', variant: 'danger', edge: 'border-t-destructive' },
  PENDING: { text: 'Pending', variant: 'warning', edge: 'border-t-warning' },
}
const CLEAR = { text: 'Clear', variant: 'success', edge: 'border-t-success' } as const

const VC_TIERS: Record<VcTier, { label: string; variant: BadgeVariant }> = {
  EXCELLENT: { label: 'Excellent', variant: 'success' },
  GOOD: { label: 'Good', variant: 'info' },
  WEAK: { label: 'Weak', variant: 'warning' },
  UNVERIFIED: { label: 'Unverified', variant: 'danger' },
}

interface MyReportCardProps {
  report: ShiftReport
  onOpen: () => void
  onDownload: () => Promise<unknown>
}

/** One of the officer's shifts; a press anywhere but on the download opens it. */
export function MyReportCard({ report, onOpen, onDownload }: MyReportCardProps) {
  const download = useAction(onDownload, { title: 'Download Failed' })
  const status = STATUSES[report.status] ?? CLEAR
  const tier = report.vcTier && VC_TIERS[report.vcTier]
  return (
    <li
      className={classNames(
        'group relative flex flex-col gap-1.5 rounded-xl border border-t-3 bg-card px-4 py-3 sm:gap-2 sm:p-4 transition-colors hover:bg-muted/40',
        status.edge,
      )}
    >
      <div className="flex items-start justify-between gap-3">
        <h2 className="min-w-0 font-semibold wrap-anywhere">
          <button
            type="button"
            onClick={onOpen}
            className="text-left outline-none after:absolute after:inset-0 after:rounded-xl focus-visible:after:outline-2 focus-visible:after:outline-primary"
          >
            {report.siteName || 'Unknown Site'}
          </button>
        </h2>
        <Badge variant={status.variant}>{status.text}</Badge>
      </div>
      <p className="flex gap-3 text-sm text-muted-foreground">
        {formatReportDate(report.date, { weekday: 'short', month: 'short', day: 'numeric' })}
        <span className="font-mono font-semibold text-foreground">{formatHours(report.durationHours)}</span>
      </p>
      {report.siteAddress && (
        <p className="truncate text-sm text-muted-foreground max-sm:hidden">{report.siteAddress}</p>
      )}
      <div className="mt-auto flex flex-wrap items-center gap-2">
        <Badge icon={MapPinCheck} variant={rateCompliance(report.complianceScore)}>
          <span className="sr-only">Compliance </span>
          {formatScore(report.complianceScore)}
        </Badge>
        {tier && (
          <Badge icon={ShieldCheck} variant={tier.variant}>
            <span className="sr-only">Verification </span>
            {tier.label}
            {report.verificationConfidence !== null && ` (${report.verificationConfidence}%)`}
          </Badge>
        )}
        <IconButton
          icon={Download}
          label="Download Report"
          subject={formatReportDate(report.date)}
          isBusy={download.isBusy}
          onClick={download.run}
          className="relative z-1 -my-1 ml-auto"
        />
        <span aria-hidden className="flex items-center text-sm font-semibold text-primary max-sm:hidden">
          Details
          <ChevronRight className="size-4" />
        </span>
      </div>
    </li>
  )
}

function rateCompliance(score: number | null): BadgeVariant {
  if (score === null) return 'default'
  return score >= 90 ? 'success' : score >= 70 ? 'warning' : 'danger'
}

/** "7.3h"; nothing recorded is "0h". */
function formatHours(hours: number | null | undefined): string {
  return `${hours ? hours.toFixed(1) : 0}h`
}
