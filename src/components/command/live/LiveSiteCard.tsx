import type { ActiveGuard } from '../../../types/guard'
import { GuardStatus } from '../../../types/guard'
import type { ListedSite } from '../../../types/site'
import { classNames } from '../../../utils/classNames'
import { Badge } from '../../ui/Badge'
import { StatusDot } from './GuardRow'

interface LiveSiteCardProps {
  site: ListedSite
  /** The officers at this site. */
  guards: ActiveGuard[]
  /** Nobody can say who is there. */
  isUnknown: boolean
}

export function LiveSiteCard({ site, guards, isUnknown }: LiveSiteCardProps) {
  const isAlarming = guards.some(({ status }) => status === GuardStatus.INCIDENT)
  return (
    <li className={classNames('border-t px-4 py-3 first:border-t-0 sm:px-5', isAlarming && 'bg-destructive/10')}>
      <div className="flex items-center gap-3">
        <div className="min-w-0 flex-1">
          <h3 className="truncate text-sm font-semibold">{site.name}</h3>
          <p className="text-sm text-muted-foreground">
            {site.checkpoints.length} checkpoints • {site.isIndoorSite ? 'Indoor' : 'Outdoor'}
          </p>
        </div>
        {!isUnknown && (
          <Badge variant={isAlarming ? 'danger' : guards.length > 0 ? 'success' : 'neutral'}>
            {guards.length} ACTIVE
          </Badge>
        )}
      </div>
      {guards.length > 0 && (
        <ul className="mt-2 flex flex-wrap gap-2">
          {guards.map((guard) => (
            <li key={guard.id} className="flex items-center gap-2 rounded-lg border bg-card px-2 py-1 text-sm">
              <StatusDot guard={guard} />
              {guard.name}
            </li>
          ))}
        </ul>
      )}
    </li>
  )
}
