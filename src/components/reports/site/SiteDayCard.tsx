import type { ReportMediaItem } from '../../../types/reportMedia'
import type { ShiftReport } from '../../../types/shiftReport'
import type { SiteDayBreakdown } from '../../../types/siteReport'
import { countOf } from '../../../utils/countOf'
import { formatScore } from '../../../utils/reports/compliance'
import { formatReportDate, toLocalDateKey } from '../../../utils/reports/reportDateTime'
import { formatGap } from '../../../utils/reports/shiftCoverage'
import { Badge } from '../../ui/Badge'
import { Collapsible } from '../../ui/Collapsible'
import { useReportTime } from '../../ui/reportTimeZone'
import { SiteEventCard } from './SiteEventCard'
import type { OpenedMedia } from './SiteReportContent'

interface SiteDayCardProps {
  day: SiteDayBreakdown
  /** Oldest first. */
  reports: ShiftReport[]
  hasGapWarnings: boolean
  mediaByEvent: Map<string, ReportMediaItem[]>
  isOpen: boolean
  onToggle: (isOpen: boolean) => void
  onOpenMedia: (opened: OpenedMedia) => void
}

export function SiteDayCard({ day, reports, hasGapWarnings, mediaByEvent, ...props }: SiteDayCardProps) {
  const { date, shifts, hours, fieldEvents, fieldEventsByType: byType } = day
  const formatTime = useReportTime()
  const ofDay = reports
    .filter((report) => toLocalDateKey(report.date) === date)
    .toSorted((one, other) => timeOf(one) - timeOf(other) || one.guardName.localeCompare(other.guardName))
  const counters = [
    [byType.scans, 'scan'],
    [byType.incidents, 'incident'],
    [byType.observations, 'observation'],
    [byType.alerts, 'alert'],
    [byType.system, 'system event'],
  ] as const

  return (
    <Collapsible
      isOpen={props.isOpen}
      onToggle={props.onToggle}
      className="px-4"
      title={
        <span className="flex flex-wrap items-center gap-x-3 gap-y-1">
          {/* A bare day is read as noon here, which may be another day in the site's zone. */}
          <span className="min-w-28">{formatReportDate(date, DAY_HEADING)}</span>
          <span className="font-mono text-xs font-normal text-muted-foreground">
            {countOf(shifts, 'shift')} • {hours}h
          </span>
          {day.hasOverlap && (
            <Badge size="sm" variant="info">
              Overlap
            </Badge>
          )}
          {hasGapWarnings && day.hasGap && (
            <Badge size="sm" variant="warning" className="normal-case!">
              {formatGap(day.gapMinutes, 'm')} gap
            </Badge>
          )}
        </span>
      }
      trailing={fieldEvents.length > 0 && <span className="text-xs">{countOf(fieldEvents.length, 'event')}</span>}
    >
      <div className="space-y-4">
        <p>
          <b>Officers:</b> {day.officers.join(', ')}
        </p>
        {day.shiftTimeline.length > 0 && (
          <section>
            <h4 className="mb-1 text-label text-muted-foreground uppercase">Shift Timeline</h4>
            <ul className="space-y-1">
              {day.shiftTimeline.map((shift) => (
                <li key={shift.reportId} className="flex flex-wrap items-center gap-x-3">
                  <span className="font-medium">{shift.guardName}</span>—
                  <span className="font-mono text-xs">
                    {shift.startTime ? formatTime(shift.startTime) : '?'} to{' '}
                    {shift.endTime ? formatTime(shift.endTime) : '?'}
                  </span>
                  <span className="font-mono text-xs text-muted-foreground">{shift.durationHours}h</span>
                  {shift.isCorrected && (
                    <Badge size="sm" variant="warning">
                      Corrected
                    </Badge>
                  )}
                  {shift.hasHandoff && <Badge size="sm">→ {shift.handoffTo || 'handoff'}</Badge>}
                  {shift.roundsRemark && <p className="w-full text-xs text-muted-foreground">{shift.roundsRemark}</p>}
                </li>
              ))}
            </ul>
          </section>
        )}
        {ofDay.length > 0 && (
          <section>
            <h4 className="mb-1 text-label text-muted-foreground uppercase">Submitted Reports</h4>
            <ul className="grid gap-2 sm:grid-cols-2">
              {ofDay.map((report) => (
                <SubmittedReport key={report.id} report={report} />
              ))}
            </ul>
          </section>
        )}
        {fieldEvents.length > 0 && (
          <section>
            <h4 className="mb-1 flex flex-wrap gap-x-3 text-label text-muted-foreground uppercase">
              Field Events ({fieldEvents.length})
              {counters.map(
                ([events, noun]) =>
                  events.length > 0 && (
                    <span key={noun} className="font-normal normal-case">
                      {countOf(events.length, noun)}
                    </span>
                  ),
              )}
            </h4>
            {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a text without any control must scroll by keyboard too. */}
            <ul tabIndex={0} className="max-h-100 space-y-2 overflow-y-auto rounded-xl border p-2">
              {fieldEvents.map((event) => (
                <SiteEventCard
                  key={event.id}
                  event={event}
                  media={mediaByEvent.get(event.id)}
                  onOpenMedia={props.onOpenMedia}
                />
              ))}
            </ul>
          </section>
        )}
      </div>
    </Collapsible>
  )
}

const DAY_HEADING = { weekday: 'short', month: 'short', day: 'numeric', year: undefined } as const

function timeOf({ shiftStartTime, shiftEndTime, date }: ShiftReport): number {
  return shiftStartTime ?? shiftEndTime ?? date
}

const TIER_TEXT = {
  EXCELLENT: 'text-success',
  GOOD: 'text-primary',
  WEAK: 'text-warning',
  UNVERIFIED: 'text-destructive',
}

function SubmittedReport({ report }: { report: ShiftReport }) {
  const { guardName, status, shiftStartTime, shiftEndTime, vcTier } = report
  const formatTime = useReportTime()
  return (
    <li className="rounded-xl border bg-muted/40 px-3 py-2">
      <p className="flex items-center gap-2">
        <span className="min-w-0 flex-1 truncate font-medium">{guardName}</span>
        {report.handoffNotes && (
          <Badge size="sm" variant="warning">
            Handoff
          </Badge>
        )}
        <Badge size="sm" variant={status === 'INCIDENT_REVIEW' ? 'danger' : 'success'}>
          {status === 'INCIDENT_REVIEW' ? 'Incident' : 'Complete'}
        </Badge>
      </p>
      <p className="mt-1 flex flex-wrap gap-x-3 font-mono text-xs text-muted-foreground">
        {shiftStartTime && shiftEndTime && (
          <span>
            {formatTime(shiftStartTime)} - {formatTime(shiftEndTime)}
          </span>
        )}
        <span>{report.durationHours}h</span>
        <span>{formatScore(report.complianceScore)} compl</span>
        {vcTier && <span className={TIER_TEXT[vcTier]}>VC: {vcTier}</span>}
      </p>
    </li>
  )
}
