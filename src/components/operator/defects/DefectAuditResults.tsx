/*
 * Shows one audit: its status, a figure for each severity, and its findings in one card per
 * category. The audit comes from the parent, and the only state held here is which finding is
 * open. Clicking a row sets that state and brings up the dialog. Resolving goes from the dialog
 * through this component to the parent, which answers with a boolean that decides whether the
 * dialog closes.
 */
import { ArrowLeft, CircleCheck } from 'lucide-react'
import { useState } from 'react'
import { DEFECT_AUDIT_CATEGORIES } from '../../../config/defectAuditCategories'
import {
  DEFECT_AUDIT_STATUS_LABELS,
  DEFECT_SEVERITY_LABELS,
  type DefectAudit,
  type DefectFinding,
  type DefectSeverity,
} from '../../../types/defectAudit'
import { classNames } from '../../../utils/classNames'
import { groupBy } from '../../../utils/groupBy'
import { formatReportDateTime } from '../../../utils/reports/reportDateTime'
import { Badge } from '../../ui/Badge'
import { Button } from '../../ui/Button'
import { Card } from '../../ui/Card'
import { List } from '../../ui/ListRow'
import { Metric, MetricStrip } from '../../ui/MetricStrip'
import { CATEGORY_ICONS, formatPlace, SEVERITY_VARIANTS } from './categoryIcons'
import { DefectFindingModal } from './DefectFindingModal'

/**
 * Text colours for the figures at the top. The badges in the rows use SEVERITY_VARIANTS instead,
 * and the two differ: HIGH is orange here but a warning badge there.
 */
const SEVERITY_COLORS: Record<DefectSeverity, string> = {
  CRITICAL: 'text-destructive',
  HIGH: 'text-orange',
  MEDIUM: 'text-warning',
  LOW: 'text-success',
}
/**
 * A status without an entry here gets the neutral badge.
 */
const STATUS_VARIANTS: Record<string, 'success' | 'info'> = { completed: 'success', running: 'info' }

interface DefectAuditResultsProps {
  audit: DefectAudit
  onBack: () => void
  /** Resolves to whether it worked. */
  onResolve: (findingId: string) => Promise<boolean>
}

export function DefectAuditResults({ audit, onBack, onResolve }: DefectAuditResultsProps) {
  // Holds the finding object as it was when its row was clicked; a newly fetched audit does not
  // replace it.
  const [openFinding, setOpenFinding] = useState<DefectFinding | null>(null)
  // Without a summary the figures are left out. With one, they follow the key order of
  // DEFECT_SEVERITY_LABELS. A category that has no config entry shows its raw key as the card
  // title.
  const { status, summary, findings, startedAt, initiatedByName } = audit
  return (
    <div ref={showTop} className="mx-auto flex w-full max-w-page flex-col gap-4 px-page py-5">
      <Button variant="ghost" size="sm" icon={ArrowLeft} onClick={onBack} className="-ml-3 w-fit">
        Back to Audits
      </Button>
      <header>
        <h1 className="flex items-center gap-3 text-xl font-bold tracking-tight">
          Audit Results
          <Badge variant={STATUS_VARIANTS[status] ?? 'neutral'}>{DEFECT_AUDIT_STATUS_LABELS[status]}</Badge>
        </h1>
        <p className="text-sm text-muted-foreground">
          {formatReportDateTime(startedAt)} • {initiatedByName}
        </p>
      </header>
      {summary && (
        <MetricStrip>
          {(Object.keys(DEFECT_SEVERITY_LABELS) as DefectSeverity[]).map((severity) => (
            <Metric
              key={severity}
              label={DEFECT_SEVERITY_LABELS[severity]}
              value={<span className={SEVERITY_COLORS[severity]}>{summary.bySeverity[severity]}</span>}
            />
          ))}
        </MetricStrip>
      )}
      {[...groupBy(findings, ({ category }) => category)].map(([category, group]) => (
        <Card
          key={category}
          icon={CATEGORY_ICONS[category]}
          title={DEFECT_AUDIT_CATEGORIES[category]?.label ?? category}
          actions={<Badge variant="neutral">{group.length}</Badge>}
          isFlush
        >
          <List>
            {group.map((finding) => (
              <FindingRow key={finding.id} finding={finding} onOpen={() => setOpenFinding(finding)} />
            ))}
          </List>
        </Card>
      ))}
      {openFinding && (
        <DefectFindingModal
          finding={openFinding}
          onClose={() => setOpenFinding(null)}
          onResolve={async (id) => {
            const isResolved = await onResolve(id)
            // Must close on success, because openFinding still holds the finding from before it
            // was resolved. After a failure the dialog stays, and the returned false lets it show
            // its message.
            if (isResolved) setOpenFinding(null)
            return isResolved
          }}
        />
      )}
    </div>
  )
}

/** The list before it may have been scrolled. */
function showTop(results: HTMLElement | null): void {
  // React calls this ref function with the element on mount and with null on unmount. It is
  // declared outside the component so that its identity stays the same; an inline function would
  // run, and scroll, again on each render, for instance when a finding is opened. The optional
  // call allows for an environment that lacks scrollIntoView.
  results?.scrollIntoView?.()
}

/**
 * A resolved finding keeps its place and can still be opened; it is only dimmed, struck through
 * and marked with an icon.
 */
function FindingRow({ finding, onOpen }: { finding: DefectFinding; onOpen: () => void }) {
  const { severity, title, effort, isResolved } = finding
  return (
    <li>
      <button
        type="button"
        onClick={onOpen}
        className={classNames(
          'flex min-h-14 w-full items-center gap-3 px-4 py-2 text-left text-sm -outline-offset-2 hover:bg-foreground/3 sm:px-5',
          isResolved && 'opacity-60',
        )}
      >
        <Badge size="sm" variant={SEVERITY_VARIANTS[severity]}>
          {severity}
        </Badge>
        <span className="min-w-0 flex-1">
          <span className={classNames('block font-medium wrap-anywhere', isResolved && 'line-through')}>{title}</span>
          <span className="block truncate font-mono text-xs text-muted-foreground">{formatPlace(finding)}</span>
        </span>
        <span className="text-muted-foreground">{effort}</span>
        {isResolved && <CircleCheck aria-label="Resolved" className="size-4 text-success" />}
      </button>
    </li>
  )
}
