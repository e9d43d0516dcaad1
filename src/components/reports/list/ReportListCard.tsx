import type { ShiftReport } from '../../../types/shiftReport'
import { classNames } from '../../../utils/classNames'
import { formatScore } from '../../../utils/reports/compliance'
import { formatReportDate } from '../../../utils/reports/reportDateTime'
import { Badge } from '../../ui/Badge'

interface ReportListCardProps {
  report: ShiftReport
  isSelected: boolean
  onSelect: () => void
}

/** The edge tells from afar what still needs an answer. */
const EDGES: Partial<Record<ShiftReport['status'], string>> = {
  INCIDENT_REVIEW: 'border-l-destructive',
  PENDING: 'border-l-warning',
}

export function ReportListCard({ report, isSelected, onSelect }: ReportListCardProps) {
  const { guardName, siteName, status, durationHours, complianceScore } = report
  const isInReview = status === 'INCIDENT_REVIEW'
  const hasScore = typeof complianceScore === 'number'
  return (
    <li>
      <button
        type="button"
        aria-current={isSelected || undefined}
        onClick={onSelect}
        className={classNames(
          'flex w-full items-start gap-3 border-l-3 py-3 pr-4 pl-3 text-left text-sm transition-colors -outline-offset-2',
          isSelected ? 'border-l-primary bg-primary/10' : (EDGES[status] ?? 'border-l-transparent'),
          !isSelected && 'hover:bg-foreground/3',
        )}
      >
        <span
          aria-hidden
          className="grid size-9 shrink-0 place-items-center rounded-lg border bg-muted font-semibold uppercase"
        >
          {guardName?.charAt(0)}
        </span>
        <span className="min-w-0 flex-1">
          <span className="flex items-center gap-2">
            <span className="min-w-0 flex-1 truncate font-semibold">{guardName}</span>
            <Badge size="sm" variant={isInReview ? 'danger' : 'success'}>
              {isInReview ? 'INCIDENT' : 'CLEAR'}
            </Badge>
          </span>
          <span className="block min-h-5 truncate text-muted-foreground">{siteName}</span>
          <span className="flex gap-4 font-mono text-xs text-muted-foreground">
            <span className="flex-1">{formatReportDate(report.date)}</span>
            <span>{durationHours}h</span>
            <span
              className={classNames(
                'font-semibold',
                hasScore && (complianceScore > 90 ? 'text-primary' : 'text-destructive'),
              )}
            >
              {formatScore(complianceScore)}
            </span>
          </span>
        </span>
      </button>
    </li>
  )
}
