import { CircleCheck, TriangleAlert } from 'lucide-react'
import { memo } from 'react'
import type { ReportMediaItem } from '../../types/reportMedia'
import type { ReportIncident } from '../../types/structuredReport'
import { classNames } from '../../utils/classNames'
import { tellColleagueIncidents } from '../../utils/reports/compliance'
import type { IncidentMedium } from '../../utils/reports/incidentMedia'
import { PendingFiles } from '../media/PendingFiles'
import { Badge, type BadgeVariant } from '../ui/Badge'
import { useReportTime } from '../ui/reportTimeZone'
import { MediaGallery } from './MediaGallery'
import { ReportCard } from './SectionCard'

const LOW = { look: 'border-success/30 bg-success/5', variant: 'success' as BadgeVariant }
const HIGH = { look: 'border-destructive/30 bg-destructive/5', variant: 'danger' as BadgeVariant }
const SEVERITIES = new Map([
  ['CRITICAL', HIGH],
  ['HIGH', HIGH],
  ['MEDIUM', { look: 'border-warning/30 bg-warning/5', variant: 'warning' as BadgeVariant }],
])

interface IncidentsSectionProps {
  incidents: ReportIncident[]
  colleagueIncidentCount?: number
  /** By the place of their incident. */
  media?: IncidentMedium<ReportMediaItem>[][]
}

export const IncidentsSection = memo(function IncidentsSection(props: IncidentsSectionProps) {
  const { incidents, colleagueIncidentCount, media = [] } = props
  return (
    <ReportCard title="Incidents" icon={TriangleAlert} aside={`${incidents.length} reported`}>
      {incidents.length === 0 ? (
        <p className="flex items-center gap-2 text-muted-foreground">
          <CircleCheck className="size-5 text-success" />
          No incidents reported during this shift
        </p>
      ) : (
        <ul className="space-y-3">
          {incidents.map((incident, i) => (
            <IncidentCard
              key={`${incident.timestamp} ${incident.description}`}
              number={i + 1}
              incident={incident}
              media={media[i]?.map((item) => ({ ...item, caption: item.label }))}
            />
          ))}
        </ul>
      )}
      {colleagueIncidentCount && (
        <p className="mt-3 text-sm text-muted-foreground">{tellColleagueIncidents(colleagueIncidentCount)}</p>
      )}
    </ReportCard>
  )
})

interface IncidentCardProps {
  /** By which the photos' names tell where they belong. */
  number: number
  incident: ReportIncident
  media?: ReportMediaItem[]
}

function IncidentCard({ number, incident, media }: IncidentCardProps) {
  const formatTime = useReportTime()
  const { look, variant } = SEVERITIES.get(incident.severity) ?? LOW
  return (
    <li className={classNames('break-inside-avoid rounded-xl border p-4 [print-color-adjust:exact]', look)}>
      <div className="flex flex-wrap items-center gap-2">
        <span className="font-mono text-sm text-muted-foreground">{number}</span>
        <strong className="text-label uppercase">{incident.category}</strong>
        <Badge variant={variant}>{incident.severity}</Badge>
        <span className="ml-auto font-mono text-sm text-muted-foreground">{formatTime(incident.timestamp)}</span>
      </div>
      <p className="mt-2 max-w-3xl leading-7 whitespace-pre-line wrap-anywhere">{incident.description}</p>
      {incident.actionTaken && (
        <div className="mt-3 border-t pt-3">
          <p className="text-label text-muted-foreground uppercase">Action Taken</p>
          <p className="mt-1 max-w-3xl leading-7 whitespace-pre-line wrap-anywhere">{incident.actionTaken}</p>
        </div>
      )}
      <MediaGallery media={media} inline />
      {incident.isUploadPending && (
        <div className="mt-3">
          <PendingFiles />
        </div>
      )}
    </li>
  )
}
