import { Timer } from 'lucide-react'
import type { SitePatrolDurationStats } from '../../../types/analytics'
import { EmptyState } from '../../ui/EmptyState'

const SHOWN_SITES = 8

export function PatrolDurationChart({ data }: { data: SitePatrolDurationStats[] }) {
  if (data.length === 0) {
    return (
      <EmptyState
        icon={Timer}
        title="No patrol data"
        description="Patrol duration data will appear once shifts are completed."
      />
    )
  }
  // Also of the sites that are not shown: bars of different periods stay comparable.
  const longest = Math.max(...data.map((site) => site.avgDurationHours))
  return (
    <>
      <ul className="flex flex-col gap-3 text-sm">
        {data.slice(0, SHOWN_SITES).map((site) => (
          <li key={site.siteId}>
            <p className="flex justify-between gap-3">
              <span className="truncate font-medium">{site.siteName}</span>
              <span className="font-mono font-semibold">{site.avgDurationHours.toFixed(1)}h</span>
            </p>
            <div className="my-1.5 h-1.5 overflow-hidden rounded-full bg-muted">
              <div
                className="h-full rounded-full bg-cyan"
                style={{ width: `${longest > 0 ? (site.avgDurationHours / longest) * 100 : 0}%` }}
              />
            </div>
            <p className="flex justify-between gap-3 text-xs text-muted-foreground">
              <span>{site.totalPatrols} patrols</span>
              <span>
                Range: {site.minDuration.toFixed(1)}h - {site.maxDuration.toFixed(1)}h
              </span>
            </p>
          </li>
        ))}
      </ul>
      {data.length > SHOWN_SITES && (
        <p className="mt-4 text-sm text-muted-foreground">
          These are the {SHOWN_SITES} with the most patrols, of {data.length}.
        </p>
      )}
    </>
  )
}
