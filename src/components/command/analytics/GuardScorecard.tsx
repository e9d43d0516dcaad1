import { Award } from 'lucide-react'
import type { ReactNode } from 'react'
import type { GuardPerformanceScore } from '../../../types/analytics'
import { classNames } from '../../../utils/classNames'
import { countOf } from '../../../utils/countOf'
import { formatScore, tellRated } from '../../../utils/reports/compliance'
import { Avatar } from '../../ui/Avatar'
import { formatShortDate } from './analyticsFormats'

/** Gold, silver, bronze. */
const MEDALS = ['text-warning', 'text-muted-foreground', 'text-orange']

export function GuardScorecard({ guard, rank }: { guard: GuardPerformanceScore; rank: number }) {
  const { guardName, avatar, totalShifts, avgComplianceScore: score, totalIncidents } = guard
  const medal = MEDALS[rank - 1]
  return (
    <article className="rounded-xl border p-4">
      <div className="flex items-center gap-3">
        <RankBadge>
          {medal ? <Award aria-label={`Rank ${rank}`} className={classNames('size-5', medal)} /> : rank}
        </RankBadge>
        <Avatar name={guardName} src={avatar} size={32} />
        <div className="min-w-0 flex-1">
          <h3 className="truncate text-sm font-semibold">{guardName}</h3>
          <p className="text-xs text-muted-foreground">{countOf(totalShifts, 'shift')} completed</p>
        </div>
        <div className="text-right">
          <p
            className={classNames(
              'font-mono text-lg leading-tight font-semibold',
              score !== null && (score >= 90 ? 'text-success' : score >= 70 ? 'text-warning' : 'text-destructive'),
            )}
          >
            {formatScore(score)}
          </p>
          <p className="text-xs text-muted-foreground">Compliance {tellRated(guard.ratedShifts, totalShifts)}</p>
        </div>
      </div>
      <dl className="mt-3 grid grid-cols-4 gap-2 border-t pt-3">
        <Figure label="Scans">{guard.checkpointsScanned}</Figure>
        <Figure label="Avg Duration">{guard.avgPatrolDuration.toFixed(1)}h</Figure>
        <Figure label="Incidents" className={classNames(totalIncidents > 5 && 'text-destructive')}>
          {totalIncidents}
        </Figure>
        <Figure label="Last Active">{formatShortDate(guard.lastActiveDate)}</Figure>
      </dl>
    </article>
  )
}

export function RankBadge({ children }: { children: ReactNode }) {
  return (
    <span className="grid size-7 shrink-0 place-items-center rounded-lg bg-muted font-mono text-xs font-semibold">
      {children}
    </span>
  )
}

export function Figure({ label, children, className }: { label: string; children: ReactNode; className?: string }) {
  return (
    <div className="flex min-w-0 flex-col-reverse justify-end">
      <dt className="text-xs text-muted-foreground">{label}</dt>
      <dd className={classNames('truncate font-mono text-sm font-semibold', className)}>{children}</dd>
    </div>
  )
}
