import { Check, LoaderCircle, Mic, Send, Square } from 'lucide-react'
import { useState } from 'react'
import type { IncidentCategory } from '../../types/log'
import { classNames } from '../../utils/classNames'
import { countOf } from '../../utils/countOf'
import { formatDistance } from '../../utils/distance'
import { Button } from '../ui/Button'
import { ChoiceGrid } from '../ui/ChoiceGrid'
import { Field } from '../ui/Field'
import { Input } from '../ui/Input'
import { INCIDENT_CATEGORY_STYLES } from '../ui/incidentStyles'
import { Notice } from '../ui/Notice'
import { SidePanel } from '../ui/SidePanel'
import { Textarea } from '../ui/Textarea'
import { EvidenceStrip } from './incident/EvidenceStrip'
import { type IncidentModalProps, useIncidentReport } from './incident/useIncidentReport'
import { LocationPreview } from './LocationPreview'
import { useDiscardQuestion } from './useDiscardQuestion'

const CATEGORIES = (
  ['SECURITY', 'SAFETY', 'PROPERTY', 'MEDICAL', 'FIRE', 'MAINTENANCE', 'NOTICE', 'OTHER'] satisfies IncidentCategory[]
).map((value) => ({ value, label: value, icon: INCIDENT_CATEGORY_STYLES[value].icon }))
const SEVERITIES = [
  { value: 'LOW', label: 'LOW', tone: 'primary' },
  { value: 'MEDIUM', label: 'MEDIUM', tone: 'warning' },
  { value: 'HIGH', label: 'HIGH', tone: 'orange' },
  { value: 'CRITICAL', label: 'CRITICAL', tone: 'destructive' },
] as const

/** What happened, told with words, photos and videos. */
export function IncidentModal({ isOpen, ...incident }: IncidentModalProps) {
  return isOpen && <OpenIncidentReport {...incident} />
}

function OpenIncidentReport(props: Omit<IncidentModalProps, 'isOpen'>) {
  const { onClose, isLoading = false, siteName = 'the site', siteRadiusMeters } = props
  const view = useIncidentReport(props)
  const { report, change, items, dictation, position, offSiteDistance, isSubmitted } = view
  const [incidentDisplayRef] = useState(() => crypto.randomUUID().slice(0, 8).toUpperCase())
  const isSending = isSubmitted || isLoading
  const discarding = useDiscardQuestion(view.hasUnsavedIncidentChanges, onClose, {
    title: 'Discard Report?',
    text: 'You have unsaved changes. Are you sure you want to discard this incident report?',
    isLocked: isSending,
  })

  return (
    <SidePanel
      title="Report Incident"
      description={<span className="font-mono">LOG-# {incidentDisplayRef}</span>}
      closeLabel="Close incident report"
      isLocked={isSending}
      onClose={discarding.close}
      footer={
        <Button
          variant={offSiteDistance === null ? 'primary' : 'warning'}
          size="lg"
          icon={Send}
          isBusy={isSending}
          disabled={!report.description}
          onClick={() => void view.submit()}
          className="w-full"
        >
          {isSending ? 'SUBMITTING...' : 'SUBMIT REPORT'}
        </Button>
      }
    >
      {isSubmitted && <SubmittedNote isLoading={isLoading} fileCount={items.evidence.length} />}
      <div className={classNames('space-y-5', isSubmitted && 'hidden')}>
        <LocationPreview
          position={position}
          pinColor="ef4444"
          alt="Incident location"
          waitingText={view.isAcquiring ? 'Acquiring GPS...' : 'No GPS signal'}
          isWaiting={view.isAcquiring}
        >
          {position && (
            <span className="rounded-md bg-night/80 px-2 py-1 font-mono text-xs text-white">
              {position.lat.toFixed(4)}, {position.lng.toFixed(4)}
            </span>
          )}
        </LocationPreview>
        {offSiteDistance !== null && (
          <Notice tone="warning" title="Off-Site Warning">
            <p>
              {`GPS is valid, but this incident is ${formatDistance(offSiteDistance)} from ${siteName}.`}
              {siteRadiusMeters !== undefined && ` The site radius is ${formatDistance(siteRadiusMeters)}.`}
            </p>
            <p>The report will still submit.</p>
          </Notice>
        )}
        <ChoiceGrid
          label="Category"
          options={CATEGORIES}
          value={report.category}
          onChange={(category) => change({ category })}
        />
        <ChoiceGrid
          label="Severity Level"
          variant="segments"
          options={[...SEVERITIES]}
          value={report.severity}
          onChange={(severity) => change({ severity })}
        />
        <EvidenceStrip items={items} />
        <div className="relative pt-4">
          <Field label="Description">
            <Textarea
              value={report.description}
              onChange={({ target }) => change({ description: target.value })}
              placeholder="Describe the incident details..."
              className={classNames(dictation.isDictating && 'border-destructive!')}
            />
          </Field>
          {/* As high as a finger needs it, which is more than the label's line. */}
          <div className="absolute -top-2.5 right-0">
            <Button
              size="sm"
              variant={dictation.isDictating ? 'destructive' : 'outline'}
              icon={dictation.isDictating ? Square : Mic}
              onClick={dictation.toggle}
            >
              {dictation.isDictating ? 'STOP' : 'DICTATE'}
            </Button>
          </div>
          {dictation.interimText && (
            <p className="mt-1.5 animate-pulse truncate text-sm text-muted-foreground italic">
              {dictation.interimText}...
            </p>
          )}
        </div>
        <Field label="Action Taken (Optional)">
          <Input
            value={report.actionTaken}
            onChange={({ target }) => change({ actionTaken: target.value })}
            placeholder="e.g. Area secured, maintenance notified..."
          />
        </Field>
      </div>
      {discarding.question}
    </SidePanel>
  )
}

/** Says that it is reported only once it is. */
function SubmittedNote({ isLoading, fileCount }: { isLoading: boolean; fileCount: number }) {
  const files = fileCount > 0 && `${countOf(fileCount, 'file')} attached`
  return (
    <div role="status" className="grid min-h-75 place-items-center content-center gap-3 text-center">
      {isLoading ? (
        <LoaderCircle className="size-10 animate-spin text-primary" />
      ) : (
        <>
          <span className="grid size-16 place-items-center rounded-full bg-success/15 text-success">
            <Check className="size-8" />
          </span>
          <p className="text-lg font-semibold">Incident Reported</p>
        </>
      )}
      <p className="text-sm text-muted-foreground">{files || (isLoading && 'Processing report...')}</p>
    </div>
  )
}
