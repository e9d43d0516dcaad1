/*
 * Shows one finding in full and lets an operator mark it as resolved. The text comes from the
 * finding passed in, and optional parts are left out when they are empty. Resolving runs through
 * useAction, which supplies the busy state and the failure text. The dialog does not close itself
 * after a success; the parent does that from the result of onResolve.
 */
import { Check } from 'lucide-react'
import type { ReactNode } from 'react'
import { DEFECT_AUDIT_CATEGORIES } from '../../../config/defectAuditCategories'
import { useAction } from '../../../controllers/useAction'
import { DEFECT_SEVERITY_LABELS, type DefectFinding } from '../../../types/defectAudit'
import { formatReportDateTime } from '../../../utils/reports/reportDateTime'
import { Badge } from '../../ui/Badge'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { Notice } from '../../ui/Notice'
import { formatPlace, SEVERITY_VARIANTS } from './categoryIcons'

interface DefectFindingModalProps {
  /**
   * Not updated here after resolving: its isResolved flag chooses between the Resolved badge and
   * the button.
   */
  finding: DefectFinding
  onClose: () => void
  /** Resolves to whether it worked. */
  onResolve: (findingId: string) => Promise<boolean>
}

export function DefectFindingModal({ finding, onClose, onResolve }: DefectFindingModalProps) {
  const resolution = useAction(
    async () => {
      // onResolve reports a failure as false, whereas the action needs an exception to count as
      // failed. Without this throw, a failed attempt would look like a success and no notice would
      // appear.
      if (!(await onResolve(finding.id))) throw new Error('Failed to resolve finding')
    },
    { title: 'Failed to resolve finding', shown: 'inPlace' },
  )
  // The empty defaults let the length checks below work on a finding that lacks these lists, and
  // their sections are then left out.
  const { severity, category, impact, filesToModify = [], testingStrategy = [] } = finding

  // The failure notice comes first in the body because the results page behind has no banner of
  // its own. An unknown category falls back to its raw key. File names and testing steps serve as
  // React keys, so each list counts on its entries being distinct.
  return (
    <Dialog
      size="lg"
      title={finding.title}
      description={finding.symptom}
      onClose={onClose}
      footer={
        <div className="flex w-full items-center justify-between gap-3 text-sm text-muted-foreground">
          Created {formatReportDateTime(finding.createdAt)}
          {finding.isResolved ? (
            <Badge variant="success">Resolved</Badge>
          ) : (
            <Button variant="primary" icon={Check} isBusy={resolution.isBusy} onClick={resolution.run}>
              Mark as Resolved
            </Button>
          )}
        </div>
      }
    >
      <div className="flex flex-col gap-4 text-sm">
        {resolution.failure && <Notice tone="destructive">{resolution.failure}</Notice>}
        <p className="flex items-center gap-2">
          <Badge variant={SEVERITY_VARIANTS[severity]}>{DEFECT_SEVERITY_LABELS[severity]}</Badge>
          {DEFECT_AUDIT_CATEGORIES[category]?.label ?? category}
        </p>
        <Section title="Location">
          <span className="font-mono wrap-anywhere">{formatPlace(finding)}</span>
        </Section>
        <Section title="Effort / Risk">
          {finding.effort} / {finding.risk}
        </Section>
        <Section title="Root Cause">{finding.rootCause}</Section>
        {finding.codeSnippet && <Code title="Problematic Code" text={finding.codeSnippet} look="bg-muted" />}
        <Section title="Recommended Fix">{finding.recommendedFix}</Section>
        {finding.fixCodeSnippet && <Code title="Fixed Code" text={finding.fixCodeSnippet} look="bg-success/10" />}
        {impact && (
          <Section title="Impact">
            {impact.userExperience && <p>User: {impact.userExperience}</p>}
            {impact.systemImpact && <p>System: {impact.systemImpact}</p>}
            {impact.businessImpact && <p>Business: {impact.businessImpact}</p>}
          </Section>
        )}
        {filesToModify.length > 0 && (
          <Section title="Files to Modify">
            <ul className="list-disc pl-5 font-mono">
              {filesToModify.map((file) => (
                <li key={file}>{file}</li>
              ))}
            </ul>
          </Section>
        )}
        {testingStrategy.length > 0 && (
          <Section title="Testing Strategy">
            <ul>
              {testingStrategy.map((step) => (
                <li key={step} className="flex gap-2">
                  <Check className="mt-0.5 size-4 shrink-0 text-success" />
                  {step}
                </li>
              ))}
            </ul>
          </Section>
        )}
      </div>
    </Dialog>
  )
}

/**
 * Gives the parts of the dialog the same heading. It draws the heading even without content, so
 * optional parts are checked by the caller.
 */
function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h3 className="mb-1 text-label text-muted-foreground uppercase">{title}</h3>
      {children}
    </section>
  )
}

/**
 * The pre element keeps the snippet's line breaks and indentation, and long lines scroll sideways
 * instead of widening the dialog. look adds the background that tells the problematic code from
 * the fixed code.
 */
function Code({ title, text, look }: { title: string; text: string; look: string }) {
  return (
    <Section title={title}>
      <pre className={`overflow-x-auto rounded-lg p-3 font-mono text-xs ${look}`}>{text}</pre>
    </Section>
  )
}
