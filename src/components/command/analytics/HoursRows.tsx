import { Building2, ChevronDown } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { OfficerHours, SiteHours } from '../../../types/analytics'
import { classNames } from '../../../utils/classNames'
import { countOf } from '../../../utils/countOf'
import { Avatar } from '../../ui/Avatar'
import { Button } from '../../ui/Button'
import { formatShortDate } from './analyticsFormats'
import { Figure, RankBadge } from './GuardScorecard'

export function OfficerHoursRow({ officer, rank }: { officer: OfficerHours; rank: number }) {
  const { officerName, avatar, shiftCount, lastShiftDate, totalHours, avgShiftDuration, sites } = officer
  return (
    <HoursRow
      picture={
        <>
          <RankBadge>{rank}</RankBadge>
          <Avatar name={officerName} src={avatar} size={32} />
        </>
      }
      name={officerName}
      description={`${countOf(shiftCount, 'shift')} • Last: ${formatShortDate(lastShiftDate)}`}
      totalHours={totalHours}
      avgShiftDuration={avgShiftDuration}
      countLabel="Sites Worked"
      breakdownOf="site"
      parts={sites.map(({ siteId, siteName, hours }) => ({ id: siteId, name: siteName, hours }))}
    />
  )
}

export function SiteHoursRow({ site }: { site: SiteHours; rank: number }) {
  const { siteName, shiftCount, totalHours, avgShiftDuration, officers } = site
  return (
    <HoursRow
      picture={<Building2 aria-hidden className="size-5 text-primary" />}
      name={siteName}
      description={`${countOf(shiftCount, 'shift')} • ${countOf(officers.length, 'officer')}`}
      totalHours={totalHours}
      avgShiftDuration={avgShiftDuration}
      countLabel="Officers"
      breakdownOf="officer"
      parts={officers.map(({ officerId, officerName, hours }) => ({ id: officerId, name: officerName, hours }))}
    />
  )
}

interface HoursRowProps {
  picture: ReactNode
  name: string
  description: string
  totalHours: number
  avgShiftDuration: number
  countLabel: string
  breakdownOf: 'site' | 'officer'
  /** Most hours first. */
  parts: { id: string; name: string; hours: number }[]
}

function HoursRow(props: HoursRowProps) {
  const { picture, name, description, totalHours, avgShiftDuration, countLabel, breakdownOf, parts } = props
  const [isOpen, setIsOpen] = useState(false)
  return (
    <article className="rounded-xl border p-4">
      <div className="flex items-center gap-3">
        {picture}
        <div className="min-w-0 flex-1">
          <h3 className="truncate text-sm font-semibold">{name}</h3>
          <p className="truncate text-xs text-muted-foreground">{description}</p>
        </div>
        <div className="text-right">
          <p className="font-mono text-lg leading-tight font-semibold">{totalHours}h</p>
          <p className="text-xs text-muted-foreground">Total Hours</p>
        </div>
      </div>
      <dl className="mt-3 grid grid-cols-2 gap-2 border-t pt-3">
        <Figure label="Avg Shift">{avgShiftDuration}h</Figure>
        <Figure label={countLabel}>{parts.length}</Figure>
      </dl>
      {parts.length > 0 && (
        <Button
          variant="ghost"
          size="sm"
          aria-expanded={isOpen}
          aria-label={`${isOpen ? 'Hide' : 'Show'} ${breakdownOf} breakdown of ${name}`}
          className="mt-2 w-full"
          onClick={() => setIsOpen(!isOpen)}
        >
          {isOpen ? 'Hide' : 'Show'} {breakdownOf} breakdown
          <ChevronDown className={classNames('size-4 transition-transform', isOpen && 'rotate-180')} />
        </Button>
      )}
      {isOpen && (
        <ul className="mt-1 space-y-1.5 text-sm">
          {parts.map((part) => (
            <li key={part.id} className="flex justify-between gap-3">
              <span className="truncate text-muted-foreground">{part.name}</span>
              <span className="font-mono">{part.hours}h</span>
            </li>
          ))}
        </ul>
      )}
    </article>
  )
}
