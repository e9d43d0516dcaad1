import { MapPin, Paperclip } from 'lucide-react'
import type { IncidentRecord } from '../../../types/incident'
import { formatAge } from '../../../utils/formatAge'
import { countMedia } from '../../../utils/incidents'
import { Badge } from '../../ui/Badge'
import { SeverityMark } from '../../ui/SeverityMark'
import type { TableColumn } from '../../ui/Table'
import { formatIncidentTime } from './incidentDates'
import { INCIDENT_CATEGORY_STYLES } from './incidentStyles'

export const INCIDENT_COLUMNS: TableColumn<IncidentRecord>[] = [
  {
    id: 'reported',
    heading: 'Reported',
    width: '13rem',
    cell: ({ timestamp }) => (
      <span className="flex justify-between gap-3 font-mono text-xs text-muted-foreground">
        {formatIncidentTime(timestamp)}
        <span className="@max-3xl:hidden">{formatAge(timestamp, { formatDate: () => '' })}</span>
      </span>
    ),
  },
  {
    id: 'severity',
    heading: 'Severity',
    width: '7rem',
    onPhone: 'end',
    cell: ({ severity }) => <SeverityMark severity={severity} word={severity} className="text-xs!" />,
  },
  { id: 'incident', heading: 'Incident', onPhone: 'title', cell: (incident) => <Subject incident={incident} /> },
  { id: 'site', heading: 'Site', width: '18%', cell: ({ siteName }) => siteName },
  { id: 'officer', heading: 'Officer', width: '7.75rem', cell: ({ guardName }) => guardName },
  {
    id: 'status',
    heading: 'Status',
    width: '7rem',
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
    <span className="flex items-center gap-2 @max-3xl:items-start">
      <CategoryIcon aria-label={label} className="size-4 shrink-0 text-muted-foreground @max-3xl:mt-0.5" />
      <span className="truncate @max-3xl:line-clamp-2 @max-3xl:whitespace-normal">{description}</span>
      {mediaCount > 0 && (
        <span className="flex shrink-0 items-center gap-1 font-mono text-xs text-muted-foreground">
          <Paperclip aria-label="Photos and videos" className="size-3.5" />
          {mediaCount}
        </span>
      )}
      {location && <MapPin aria-label="With location" className="size-3.5 shrink-0 text-muted-foreground" />}
    </span>
  )
}
