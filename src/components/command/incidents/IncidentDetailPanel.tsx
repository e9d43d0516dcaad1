import { BadgeCheck, Clock3 } from 'lucide-react'
import { memo, type ReactNode, useEffect, useRef, useState } from 'react'
import { HOUR_MS } from '../../../config/constants'
import { useLoad } from '../../../controllers/useLoad'
import { fetchCallAnswer } from '../../../services/alerts/adminAlertInbox'
import { readStoredAlerts, watchStoredAlerts } from '../../../services/alerts/adminAlertList'
import { fetchUsers } from '../../../services/userService'
import { AdminAlertType } from '../../../types/alert'
import type { IncidentRecord } from '../../../types/incident'
import { IncidentSeverity } from '../../../types/log'
import { isUnsettled } from '../../../utils/adminAlerts'
import { readTime } from '../../../utils/clock'
import { SHIFT_EVENT_PREFIX } from '../../../utils/incidents'
import { describeDelay } from '../../../utils/timeOfDay'
import { PendingFiles } from '../../media/PendingFiles'
import { Badge } from '../../ui/Badge'
import { Button } from '../../ui/Button'
import { ConfirmDialog } from '../../ui/ConfirmDialog'
import { INCIDENT_CATEGORY_STYLES } from '../../ui/incidentStyles'
import { SeverityMark } from '../../ui/SeverityMark'
import { StaticMap } from '../StaticMap'
import { IncidentEvidence } from './IncidentEvidence'
import { formatFullIncidentTime, formatIncidentTime } from './incidentDates'

interface IncidentDetailPanelProps {
  incident: IncidentRecord
  theme: string
  onReview?: (incidentId: string, isReviewed: boolean) => void
  reviewLoading: boolean
}

/** Everything that was recorded for one incident. */
export const IncidentDetailPanel = memo(function IncidentDetailPanel(props: IncidentDetailPanelProps) {
  const { incident, theme } = props
  const { id, description, actionTaken, laterNotes, location, photos = [], videos = [], severity, category } = incident
  const delay = describeDelay(incident.timestamp, incident.arrivedAt ?? incident.timestamp)
  const hasMedia = photos.length + videos.length > 0
  const panel = useRef<HTMLDivElement>(null)
  useRowInView(panel)

  return (
    <div ref={panel} className="grid gap-5 text-sm whitespace-normal lg:grid-cols-[3fr_2fr]">
      <div className="flex min-w-0 flex-col gap-5">
        <Fact label="Description">
          <p className="whitespace-pre-line wrap-anywhere">{description.replace(/^\[\w+\]\s*/, '')}</p>
        </Fact>
        {actionTaken && (
          <Fact label="Action Taken">
            <p className="whitespace-pre-line wrap-anywhere">{actionTaken}</p>
          </Fact>
        )}
        {laterNotes && (
          <Fact label="Later Notes">
            <p className="whitespace-pre-line wrap-anywhere">{laterNotes}</p>
          </Fact>
        )}
        {hasMedia && <IncidentEvidence photos={photos} videos={videos} />}
        {incident.isUploadPending && <PendingFiles />}
        {!actionTaken && !laterNotes && !location && !hasMedia && !incident.isUploadPending && (
          <p className="text-muted-foreground">No additional evidence, location, or action taken recorded.</p>
        )}
      </div>
      <div className="flex min-w-0 flex-col gap-5">
        <ReviewBox {...props} />
        <div className="grid grid-cols-2 gap-4">
          <Fact label="Officer">
            {incident.guardName}
            <OfficerPhone id={incident.guardId} />
          </Fact>
          <Fact label="Site">
            {incident.siteName}
            {incident.siteAddress && <p className="text-muted-foreground">{incident.siteAddress}</p>}
            {incident.phonePlace && <p className="text-warning first-letter:uppercase">{incident.phonePlace}</p>}
          </Fact>
          <Fact label="Reported">
            {formatFullIncidentTime(incident.timestamp)}
            {delay && <p className="text-muted-foreground">{delay}</p>}
          </Fact>
          <Fact label="Severity">
            <div className="flex flex-wrap items-center gap-x-3 gap-y-1.5">
              <SeverityMark severity={severity} word={severity} />
              <Badge size="sm">{INCIDENT_CATEGORY_STYLES[category].label}</Badge>
            </div>
            <p className="font-mono text-xs/6 text-muted-foreground">
              ID {id.replace(SHIFT_EVENT_PREFIX, '').slice(0, 8)}
            </p>
          </Fact>
        </div>
        {location && (
          <StaticMap
            {...location}
            theme={theme}
            pinColor="ef4444"
            alt="Incident location"
            caption={`${location.lat.toFixed(5)}, ${location.lng.toFixed(5)}`}
          />
        )}
      </div>
    </div>
  )
})

/** Whoever has answered a call for help calls back. */
function OfficerPhone({ id }: { id: string }) {
  const { data: phone } = useLoad(async () => {
    const [officer] = id ? await fetchUsers({ ids: [id], includeTimeLogs: false }) : []
    return officer?.phone
  }, [id])
  if (!phone) return null
  return (
    <a href={`tel:${phone}`} className="-my-2 flex min-h-11 items-center text-primary">
      {phone}
    </a>
  )
}

function Fact({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="min-w-0 wrap-anywhere">
      <h3 className="mb-1 text-label text-muted-foreground uppercase">{label}</h3>
      {children}
    </div>
  )
}

function ReviewBox({ incident, onReview, reviewLoading }: IncidentDetailPanelProps) {
  const { id, reviewed = false, reviewedAt, reviewedByName } = incident
  const Mark = reviewed ? BadgeCheck : Clock3
  const { data: answer, reload } = useLoad(() => fetchCallAnswer(id), [id])
  const [isAsking, setAsking] = useState(false)
  useEffect(() => watchStoredAlerts(() => void reload()), [reload])
  // Many mark what they have read, and the officer may still lie there.
  const isCall = incident.severity === IncidentSeverity.CRITICAL
  const cameAt = incident.arrivedAt ?? incident.timestamp
  const mayBeMissed = isCall && (cameAt > readTime() - 2 * HOUR_MS || isLookedFor(incident.guardId))
  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-2 rounded-xl border bg-card px-4 py-3">
      <Mark aria-hidden className={`size-5 ${reviewed ? 'text-success' : 'text-warning'}`} />
      <div role="status" className="min-w-0 flex-1">
        <p className="font-semibold">{reviewed ? 'Reviewed' : 'Pending Review'}</p>
        {answer && (
          <p className="text-muted-foreground">
            Acknowledged by {answer.name || 'a colleague'} · {formatIncidentTime(answer.time)}
          </p>
        )}
        {reviewed && reviewedByName && (
          <p className="text-muted-foreground">
            by {reviewedByName}
            {reviewedAt && ` · ${formatIncidentTime(reviewedAt)}`}
          </p>
        )}
      </div>
      {onReview && (
        <Button
          size="sm"
          variant={reviewed ? 'ghost' : 'outline'}
          isBusy={reviewLoading}
          onClick={() => (mayBeMissed && !reviewed ? setAsking(true) : onReview(id, !reviewed))}
        >
          {reviewed ? 'Undo' : 'Mark Reviewed'}
        </Button>
      )}
      {isAsking && (
        <ConfirmDialog
          title={`Is ${incident.guardName} safe?`}
          confirmLabel="Confirm"
          onConfirm={async () => onReview?.(id, true)}
          onClose={() => setAsking(false)}
        >
          Once this call for help is reviewed, nobody is asked to look for the officer when the phone falls silent.
        </ConfirmDialog>
      )}
    </div>
  )
}

/** Since a call: other searches go on whatever is reviewed. */
function isLookedFor(officerId: string): boolean {
  const alerts = readStoredAlerts()
  return alerts.some(
    (alert) =>
      alert.type === AdminAlertType.GUARD_UNRESPONSIVE &&
      alert.metadata?.hasCalled === true &&
      alert.officer_id === officerId &&
      isUnsettled(alert, alerts),
  )
}

/** Brings the row that was opened to the top when it lies outside of the view or far down. */
function useRowInView(panel: { current: HTMLElement | null }): void {
  useEffect(() => {
    const row = panel.current?.closest('tr')?.previousElementSibling
    if (!row) return
    const { top } = row.getBoundingClientRect()
    if (top < 0 || top > window.innerHeight * 0.3) row.scrollIntoView({ behavior: 'smooth', block: 'start' })
  }, [panel])
}
