import { useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useAuth } from '../../../providers/AuthProvider'
import { saveShiftReport } from '../../../services/reportService'
import { readTime } from '../../../utils/clock'
import { getErrorMessage } from '../../../utils/errors'
import { Badge } from '../../ui/Badge'
import { Button } from '../../ui/Button'
import { Collapsible } from '../../ui/Collapsible'
import { Field } from '../../ui/Field'
import { Notice } from '../../ui/Notice'
import { Select } from '../../ui/Select'
import { Textarea } from '../../ui/Textarea'
import type { EndOfWatchReportProps } from './EndOfWatchReport'

const logger = createLogger('ShiftDetailModal')
const EVERYBODY = ''

/** Notes for the next officer, and the button that saves the report and ends the shift. */
export function EndOfWatchPanel({ shift, facts, endOfWatch }: EndOfWatchReportProps) {
  const { otherOfficersOnSite: others = [], guard, onConfirmEndShift } = shift
  const { isGenerating, reportText } = endOfWatch
  const { currentUser } = useAuth()
  const [notes, setNotes] = useState('')
  const [targetId, setTargetId] = useState(EVERYBODY)
  const [isSaving, setIsSaving] = useState(false)
  const [saveError, setSaveError] = useState<string | null>(null)

  async function saveReport(summary: string) {
    const { figures } = facts
    const target = others.find(({ id }) => id === targetId)
    await saveShiftReport({
      guardId: guard.id,
      guardName: guard.name,
      organizationId: guard.organizationId ?? currentUser?.organizationId,
      siteId: shift.siteId,
      siteName: shift.siteName ?? guard.assignedRoute,
      siteAddress: shift.siteAddress,
      clientName: shift.clientName,
      summary,
      durationHours: Number(facts.hours),
      complianceScore: figures.complianceScore,
      status: figures.incidents.length > 0 ? 'INCIDENT_REVIEW' : 'COMPLETED',
      logs: facts.logs,
      locationPings: facts.pings,
      checkpoints: facts.checkpoints,
      startVerificationPassed: figures.startVerificationPassed,
      startFallbackEvidence: figures.startFallbackEvidence,
      shiftStartTime: facts.start,
      shiftEndTime: readTime(),
      handoffNotes: notes.trim() || undefined,
      handoffToGuardId: target?.id,
      handoffToGuardName: target?.name,
    })
  }

  async function confirm() {
    if (!onConfirmEndShift || isSaving) return
    if (reportText) {
      setIsSaving(true)
      setSaveError(null)
      try {
        await saveReport(reportText)
      } catch (error) {
        logger.error('Error saving report:', error)
        const reason = getErrorMessage(error, 'Unknown error')
        setSaveError(`Report could not be saved: ${reason}. Shift will still end.`)
      }
      setIsSaving(false)
    }
    onConfirmEndShift()
  }

  const label = isGenerating ? 'Finalizing Report...' : isSaving ? 'Saving Report...' : 'Confirm End of Watch'
  return (
    <div className="shrink-0 space-y-3 border-t p-4">
      <Collapsible title="Handoff Notes" trailing={others.length > 0 && <Badge>{others.length}</Badge>}>
        <div className="space-y-4">
          <Field
            label="Handoff To"
            hint={
              targetId
                ? 'Notes will only be visible to the selected officer and your office'
                : 'Notes will be visible to anyone starting a shift at this site'
            }
          >
            <Select
              fullWidth
              value={targetId}
              options={[
                { value: EVERYBODY, label: 'All incoming officers' },
                ...others.map(({ id, name, status }) => ({
                  value: id,
                  label: `${name} (${status === 'ON_PATROL' ? 'On Patrol' : status})`,
                })),
              ]}
              onChange={({ target }) => setTargetId(target.value)}
            />
          </Field>
          <Field label="Notes for next officer">
            <Textarea
              rows={3}
              placeholder="Suspicious vehicle in Lot B, gate sensor needs checking..."
              value={notes}
              onChange={(event) => setNotes(event.target.value)}
            />
          </Field>
        </div>
      </Collapsible>
      {saveError && <Notice tone="warning">{saveError}</Notice>}
      <Button
        variant="primary"
        disabled={isGenerating || isSaving}
        onClick={() => void confirm()}
        className="min-h-12 w-full"
      >
        {label}
      </Button>
      {(isGenerating || isSaving) && (
        <p role="status" className="text-center text-sm text-muted-foreground">
          {isGenerating ? 'Analyzing logs and compiling summary...' : 'Saving report to database...'}
        </p>
      )}
    </div>
  )
}
