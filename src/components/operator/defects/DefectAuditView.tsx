/*
 * Switches between the list of audits and the results of a single one, both fed by
 * useDefectAudits. The hook holds the audits, the open audit and the error text; this component
 * adds what is only about display: the form, the expanded card and the audit awaiting confirmation
 * of its deletion. Once the hook has an open audit, the results replace the whole list, and
 * closing it brings the list back.
 */
import { Plus, RotateCw, ScanSearch } from 'lucide-react'
import { useState } from 'react'
import type { DefectAudit } from '../../../types/defectAudit'
import { Button } from '../../ui/Button'
import { ConfirmDialog } from '../../ui/ConfirmDialog'
import { EmptyState } from '../../ui/EmptyState'
import { LoadingState } from '../../ui/LoadingState'
import { Notice } from '../../ui/Notice'
import { ConsoleFrame } from '../ConsoleFrame'
import { DefectAuditCard } from './DefectAuditCard'
import { DefectAuditForm } from './DefectAuditForm'
import { DefectAuditResults } from './DefectAuditResults'
import { useDefectAudits } from './useDefectAudits'

/** Requests for a review of the code base, and what it found. */
export function DefectAuditView() {
  const defects = useDefectAudits()
  const { audits, openAudit, isLoading, error } = defects
  const [isFormOpen, setIsFormOpen] = useState(false)
  // A single id, so expanding one card collapses the other.
  const [expandedId, setExpandedId] = useState<string | null>(null)
  // The audit whose deletion is being confirmed. A value opens the dialog and null closes it, so
  // nothing is removed on the first click.
  const [doomed, setDoomed] = useState<DefectAudit | null>(null)
  // This return has to stay below the hooks, since React needs the same hooks in each render. It
  // unmounts the form, whose choices then start afresh, while the state above survives.
  if (openAudit) {
    return <DefectAuditResults audit={openAudit} onBack={defects.closeAudit} onResolve={defects.resolve} />
  }

  return (
    <ConsoleFrame
      title="Defect Audits"
      description="Systematic codebase analysis for bugs, security issues, and improvements"
      actions={
        <>
          <Button icon={RotateCw} isBusy={isLoading} onClick={() => void defects.load()}>
            Refresh
          </Button>
          <Button variant="primary" icon={Plus} onClick={() => setIsFormOpen(true)}>
            New Audit
          </Button>
        </>
      }
    >
      {error && <Notice tone="destructive">{error}</Notice>}
      {/* Hidden, not gone: it keeps its choices. */}
      <div hidden={!isFormOpen}>
        <DefectAuditForm
          onClose={() => setIsFormOpen(false)}
          onStart={async (config) => {
            // After a failure the form stays open with its choices, and the reason stands in the
            // notice above it.
            if (await defects.start(config)) setIsFormOpen(false)
          }}
        />
      </div>
      {isLoading && audits.length === 0 && <LoadingState />}
      {!isLoading && !error && audits.length === 0 && (
        <EmptyState
          icon={ScanSearch}
          title="No Audits Yet"
          description="Run your first defect audit to find bugs, security issues, and improvements in your codebase."
        />
      )}
      {audits.map((audit) => (
        <DefectAuditCard
          key={audit.id}
          audit={audit}
          isExpanded={audit.id === expandedId}
          onToggle={() => setExpandedId(audit.id === expandedId ? null : audit.id)}
          onOpen={() => void defects.open(audit.id)}
          onDelete={() => setDoomed(audit)}
        />
      ))}
      <ConfirmDialog
        isOpen={doomed !== null}
        title="Delete audit?"
        confirmLabel="Delete audit"
        isDestructive
        onClose={() => setDoomed(null)}
        onConfirm={async () => doomed && defects.remove(doomed.id)}
      >
        Are you sure you want to delete this audit and all its findings?
      </ConfirmDialog>
    </ConsoleFrame>
  )
}
