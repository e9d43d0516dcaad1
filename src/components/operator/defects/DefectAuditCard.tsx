import { ChevronRight, Eye, Trash2 } from 'lucide-react'
import { DEFECT_AUDIT_CATEGORIES } from '../../../config/defectAuditCategories'
import {
  DEFECT_AUDIT_STATUS_LABELS,
  DEFECT_THOROUGHNESS_LABELS,
  type DefectAudit,
  type DefectAuditStatus,
} from '../../../types/defectAudit'
import { classNames } from '../../../utils/classNames'
import { DATE } from '../../../utils/timeOfDay'
import { Badge, type BadgeVariant } from '../../ui/Badge'
import { IconButton } from '../../ui/Button'
import { CATEGORY_ICONS } from './categoryIcons'

const STATUS_VARIANTS: Record<DefectAuditStatus, BadgeVariant> = {
  completed: 'success',
  running: 'info',
  failed: 'danger',
  pending: 'neutral',
  cancelled: 'neutral',
}

interface DefectAuditCardProps {
  audit: DefectAudit
  isExpanded: boolean
  onToggle: () => void
  onOpen: () => void
  onDelete: () => void
}

export function DefectAuditCard({ audit, isExpanded, onToggle, onOpen, onDelete }: DefectAuditCardProps) {
  const { status, config, summary, startedAt, durationMs } = audit
  const facts = [
    ['Initiated By', audit.initiatedByName],
    ['Thoroughness', DEFECT_THOROUGHNESS_LABELS[config.thoroughness]],
    ['Duration', durationMs ? `${Math.round(durationMs / 1000)}s` : 'In progress...'],
    ['Resolved', `${summary?.resolvedCount ?? 0} / ${summary?.totalFindings ?? 0}`],
  ]
  return (
    <section className="rounded-xl border bg-card text-sm">
      <div className="relative flex flex-wrap items-center gap-x-3 gap-y-1 px-4 py-3">
        <button
          type="button"
          aria-expanded={isExpanded}
          onClick={onToggle}
          className="flex items-center gap-3 after:absolute after:inset-0"
        >
          <ChevronRight className={classNames('size-4 transition-transform', isExpanded && 'rotate-90')} />
          <Badge variant={STATUS_VARIANTS[status]}>{DEFECT_AUDIT_STATUS_LABELS[status]}</Badge>
          <span className="font-mono">{DATE.format(startedAt)}</span>
        </button>
        <span className="text-muted-foreground">
          {config.categories.length} categories • {config.scope}
        </span>
        {summary && (
          <span className="flex gap-3">
            <span className="text-destructive">{summary.bySeverity.CRITICAL} critical</span>
            <span className="text-orange">{summary.bySeverity.HIGH} high</span>
            <span>{summary.totalFindings} total</span>
          </span>
        )}
        <span className="relative ml-auto flex">
          <IconButton icon={Eye} label="View details" onClick={onOpen} />
          <IconButton icon={Trash2} label="Delete audit" onClick={onDelete} className="text-destructive" />
        </span>
      </div>
      {isExpanded && (
        <div className="flex flex-col gap-4 border-t px-4 py-4">
          <dl className="grid grid-cols-2 gap-4 sm:grid-cols-4">
            {facts.map(([label, value]) => (
              <div key={label}>
                <dt className="text-label text-muted-foreground uppercase">{label}</dt>
                <dd>{value}</dd>
              </div>
            ))}
          </dl>
          <div>
            <p className="mb-2 text-label text-muted-foreground uppercase">Categories Audited</p>
            <ul className="flex flex-wrap gap-2">
              {config.categories.map((category) => (
                <li key={category}>
                  <Badge variant="outline" icon={CATEGORY_ICONS[category]}>
                    {DEFECT_AUDIT_CATEGORIES[category]?.label ?? category}
                  </Badge>
                </li>
              ))}
            </ul>
          </div>
        </div>
      )}
    </section>
  )
}
