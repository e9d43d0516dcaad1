import { MapPin, Paperclip } from 'lucide-react'
import type { IncidentRecord } from '../../../types/incident'
import { classNames } from '../../../utils/classNames'
import { formatAge } from '../../../utils/formatAge'
import { countMedia } from '../../../utils/incidents'
import { Badge } from '../../ui/Badge'
import { INCIDENT_CATEGORY_STYLES } from '../../ui/incidentStyles'
import { SeverityMark } from '../../ui/SeverityMark'
import type { TableColumn } from '../../ui/Table'
import { formatIncidentTime } from './incidentDates'

const LINES = 'my-1.5 leading-4.5 whitespace-normal as-cards:my-0 as-cards:leading-5'
/** Those that begin alike differ in their last words. */
const NAME = `${LINES} line-clamp-3`

export const INCIDENT_COLUMNS: TableColumn<IncidentRecord>[] = [
  {
    id: 'reported',
    heading: 'Reported',
    // The age joins the time where all other columns have their room.
    width: 'clamp(9.5rem, 100cqw - 56rem, 13rem)',
    onPhone: 'above',
    cell: ({ timestamp }) => (
      <span className="flex justify-between gap-3 font-mono text-xs text-muted-foreground">
        {formatIncidentTime(timestamp)}
        <span className="hidden as-cards:inline @min-[69rem]:inline">
          {formatAge(timestamp, { formatDate: () => '' })}
        </span>
      </span>
    ),
  },
  {
    id: 'severity',
    heading: 'Severity',
    width: '6.5rem',
    onPhone: 'above',
    cell: ({ severity }) => <SeverityMark severity={severity} word={severity} className="text-xs!" />,
  },
  { id: 'incident', heading: 'Incident', onPhone: 'title', cell: (incident) => <Subject incident={incident} /> },
  {
    id: 'site',
    heading: 'Site',
    width: '18%',
    onPhone: 'wide',
    cell: (incident) => (
      <span className="flex items-start gap-2">
        <Attachments incident={incident} className="hidden! as-cards:flex!" />
        <span className={NAME}>{incident.siteName}</span>
      </span>
    ),
  },
  {
    id: 'officer',
    heading: 'Officer',
    width: 'clamp(7.75rem, 13.5cqw - 1.5rem, 12rem)',
    cell: ({ guardName }) => <span className={NAME}>{guardName}</span>,
  },
  {
    id: 'status',
    heading: 'Status',
    width: '6.75rem',
    onPhone: 'above',
    cell: ({ reviewed }) => (
      <Badge size="sm" variant={reviewed ? 'success' : 'warning'}>
        {reviewed ? 'Reviewed' : 'Pending'}
      </Badge>
    ),
  },
]

function Subject({ incident }: { incident: IncidentRecord }) {
  const { icon: CategoryIcon, label } = INCIDENT_CATEGORY_STYLES[incident.category]
  return (
    <span className="flex items-center gap-2 as-cards:items-start">
      <CategoryIcon aria-label={label} className="size-4 shrink-0 text-muted-foreground as-cards:mt-0.5" />
      <span className={classNames(LINES, 'line-clamp-2 flex-1')}>{incident.description}</span>
      {/* In a card they would take the text its room. */}
      <Attachments incident={incident} className="as-cards:hidden" />
    </span>
  )
}

function Attachments({ incident, className }: { incident: IncidentRecord; className: string }) {
  const mediaCount = countMedia(incident)
  if (mediaCount === 0 && !incident.location) return null
  return (
    <span className={classNames('flex h-5 shrink-0 items-center gap-2 text-muted-foreground', className)}>
      {mediaCount > 0 && (
        <span className="flex items-center gap-1 font-mono text-xs">
          <Paperclip aria-label="Photos and videos" className="size-3.5" />
          {mediaCount}
        </span>
      )}
      {incident.location && <MapPin aria-label="With location" className="size-3.5" />}
    </span>
  )
}
