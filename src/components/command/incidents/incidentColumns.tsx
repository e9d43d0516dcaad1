import { MapPin, Paperclip } from 'lucide-react'
import type { IncidentRecord } from '../../../types/incident'
import { classNames } from '../../../utils/classNames'
import { formatAge } from '../../../utils/formatAge'
import { countMedia } from '../../../utils/incidents'
import { Badge } from '../../ui/Badge'
import { SeverityMark } from '../../ui/SeverityMark'
import type { TableColumn } from '../../ui/Table'
import { formatIncidentTime } from './incidentDates'
import { INCIDENT_CATEGORY_STYLES } from './incidentStyles'

const TWO_LINES = 'my-1.5 line-clamp-2 leading-4.5 whitespace-normal as-cards:my-0 as-cards:leading-5'

export const INCIDENT_COLUMNS: TableColumn<IncidentRecord>[] = [
  {
    id: 'reported',
    heading: 'Reported',
    // The age joins the time where all other columns have their room.
    width: 'clamp(9.5rem, 100cqw - 56rem, 13rem)',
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
    onPhone: 'end',
    cell: ({ severity }) => <SeverityMark severity={severity} word={severity} className="text-xs!" />,
  },
  { id: 'incident', heading: 'Incident', onPhone: 'title', cell: (incident) => <Subject incident={incident} /> },
  { id: 'site', heading: 'Site', width: '18%', cell: ({ siteName }) => <span className={TWO_LINES}>{siteName}</span> },
  {
    id: 'officer',
    heading: 'Officer',
    width: '7.75rem',
    cell: ({ guardName }) => <span className={TWO_LINES}>{guardName}</span>,
  },
  {
    id: 'status',
    heading: 'Status',
    width: '6.75rem',
    onPhone: 'corner',
    cell: ({ reviewed }) => (
      <Badge size="sm" variant={reviewed ? 'success' : 'warning'}>
        {reviewed ? 'Reviewed' : 'Pending'}
      </Badge>
    ),
  },
]

function Subject({ incident }: { incident: IncidentRecord }) {
  const { category, description, location } = incident
  const { icon: CategoryIcon, label } = INCIDENT_CATEGORY_STYLES[category]
  const mediaCount = countMedia(incident)
  return (
    <span className="flex items-center gap-2 as-cards:items-start">
      <CategoryIcon aria-label={label} className="size-4 shrink-0 text-muted-foreground as-cards:mt-0.5" />
      <span className={classNames(TWO_LINES, 'flex-1 as-cards:flex-initial')}>{description}</span>
      {mediaCount > 0 && (
        <span className="flex shrink-0 items-center gap-1 font-mono text-xs text-muted-foreground as-cards:leading-5">
          <Paperclip aria-label="Photos and videos" className="size-3.5" />
          {mediaCount}
        </span>
      )}
      {location && (
        <MapPin aria-label="With location" className="size-3.5 shrink-0 text-muted-foreground as-cards:mt-0.75" />
      )}
    </span>
  )
}
