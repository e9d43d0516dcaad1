import { HANDOFF_BROADCAST, type HandoffDraft } from '../../../services/reports/handoffDraftStore'
import { formatDistance } from '../../../utils/distance'
import type { EndLocationCheck, ShiftFigures } from '../../../utils/reports/endOfShift'
import { formatReportTime } from '../../../utils/reports/reportDateTime'
import { Card } from '../../ui/Card'
import { Collapsible } from '../../ui/Collapsible'
import { Fact } from '../../ui/Fact'
import { Field } from '../../ui/Field'
import { Notice } from '../../ui/Notice'
import { Select } from '../../ui/Select'
import { Textarea } from '../../ui/Textarea'
import type { OpenEndShiftSheetProps } from './useEndShift'

const SHOWN_INCIDENTS = 3
const TIER_COLORS = {
  EXCELLENT: 'text-success',
  GOOD: 'text-primary',
  WEAK: 'text-warning',
  UNVERIFIED: 'text-warning',
}

interface HandoffProps {
  handoff: HandoffDraft
  setHandoff: (changes: Partial<HandoffDraft>) => void
}

interface ShiftSummaryProps extends HandoffProps {
  shift: OpenEndShiftSheetProps
  figures: ShiftFigures
  pingCount: number
}

export function ShiftSummary({ shift, figures, pingCount, ...handoff }: ShiftSummaryProps) {
  const { incidents, verification, endLocation } = figures
  const hiddenCount = incidents.length - SHOWN_INCIDENTS
  return (
    <>
      <Card title="Shift Details">
        <dl className="-my-2 divide-y text-sm font-semibold *:py-2">
          <Fact label="Station">{shift.siteName}</Fact>
          <Fact label="Started">{formatReportTime(figures.effectiveStartTime)}</Fact>
          <Fact label="Checkpoints">
            {figures.facts.totalCheckpointsVisited} / {figures.facts.totalCheckpointsExpected}
          </Fact>
          <Fact label="Location pings">{pingCount}</Fact>
          <Fact label="Verification Confidence">
            <span className={TIER_COLORS[verification.tier]}>{verification.tier}</span>
          </Fact>
          <Fact label="End Location">
            <EndLocation check={endLocation} />
          </Fact>
        </dl>
      </Card>
      {incidents.length > 0 && (
        <Notice tone="destructive" isUrgent={false} title={`Incidents (${incidents.length})`}>
          <ul className="mt-1 space-y-1">
            {incidents.slice(0, SHOWN_INCIDENTS).map(({ id, timestamp, content }) => (
              <li key={id} className="wrap-anywhere">
                <span className="mr-2 font-mono text-xs text-muted-foreground">{formatReportTime(timestamp)}</span>
                {content}
              </li>
            ))}
            {hiddenCount > 0 && <li className="text-muted-foreground">+{hiddenCount} more</li>}
          </ul>
        </Notice>
      )}
      <HandoffNotes {...handoff} officers={shift.otherOfficersOnSite} />
    </>
  )
}

function EndLocation({ check }: { check: EndLocationCheck }) {
  if (check.status === 'unknown') return <span className="text-muted-foreground">UNKNOWN</span>
  if (check.status === 'verified') return <span className="text-success">VERIFIED</span>
  return <span className="text-warning">OFF-SITE ({formatDistance(check.distance)})</span>
}

function HandoffNotes({ handoff, setHandoff, officers }: HandoffProps & { officers: { id: string; name: string }[] }) {
  const { notes, selectedOfficer, showSection } = handoff
  const isBroadcast = !selectedOfficer || selectedOfficer === HANDOFF_BROADCAST
  return (
    <Collapsible
      title="Handoff Notes"
      isOpen={showSection}
      onToggle={(isOpen) => setHandoff({ showSection: isOpen })}
      className="rounded-2xl border bg-card px-4 sm:px-5"
    >
      <div className="space-y-4">
        <Field
          label="Handoff To"
          hint={
            isBroadcast
              ? 'Notes will be visible to anyone starting a shift at this site'
              : 'Notes will only be visible to the selected officer and your office'
          }
        >
          <Select
            fullWidth
            value={selectedOfficer}
            onChange={({ target }) => setHandoff({ selectedOfficer: target.value })}
            options={[
              { value: HANDOFF_BROADCAST, label: 'All incoming officers' },
              ...officers.map(({ id, name }) => ({ value: id, label: name })),
            ]}
          />
        </Field>
        <Field label="Notes for next officer">
          <Textarea
            value={notes}
            onChange={({ target }) => setHandoff({ notes: target.value })}
            placeholder="Any observations or instructions for the incoming officer..."
          />
        </Field>
      </div>
    </Collapsible>
  )
}
