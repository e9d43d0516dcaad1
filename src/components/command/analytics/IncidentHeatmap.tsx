import { CalendarDays } from 'lucide-react'
import { useState } from 'react'
import type { IncidentHeatmapDay } from '../../../types/analytics'
import { classNames } from '../../../utils/classNames'
import { countOf } from '../../../utils/countOf'
import { EmptyState } from '../../ui/EmptyState'
import { parseDay } from './analyticsFormats'

const DAY_NAMES = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']
const MONTH = new Intl.DateTimeFormat(undefined, { month: 'short' })
const COLORS = ['bg-muted', 'bg-warning/35', 'bg-warning', 'bg-destructive/60', 'bg-destructive-strong']
const WEEKS_PER_LABEL = 4

const SEVERITIES = [
  { key: 'critical', letter: 'C', look: 'text-destructive' },
  { key: 'high', letter: 'H', look: 'text-orange' },
  { key: 'medium', letter: 'M', look: 'text-warning' },
  { key: 'low', letter: 'L', look: 'text-success' },
] as const

/** A calendar with one column for each week, from Sunday to Saturday. */
export function IncidentHeatmap({ data }: { data: IncidentHeatmapDay[] }) {
  const [pointed, setPointed] = useState<string | null>(null)
  const [first] = data
  if (!first) {
    return (
      <EmptyState
        icon={CalendarDays}
        title="No incident data"
        description="Incident heatmap will populate as incidents are reported."
      />
    )
  }
  const cells: (IncidentHeatmapDay | null)[] = [...Array(parseDay(first.date).getDay()).fill(null), ...data]
  const weeks = Array.from({ length: Math.ceil(cells.length / 7) }, (_, week) => cells.slice(week * 7, week * 7 + 7))
  return (
    <div className="max-w-4xl text-xs text-muted-foreground">
      <div className="flex gap-1 sm:gap-1.5">
        <div className="flex w-3 flex-col gap-1 pt-5 sm:w-8 sm:gap-1.5">
          {DAY_NAMES.map((name) => (
            <span key={name} className="flex flex-1 items-center">
              {name.charAt(0)}
              <span className="max-sm:hidden">{name.slice(1)}</span>
            </span>
          ))}
        </div>
        {weeks.map((week, index) => (
          <div key={week.find(Boolean)?.date} className="flex min-w-0 flex-1 flex-col gap-1 sm:gap-1.5">
            <span className="h-4 whitespace-nowrap">
              {index % WEEKS_PER_LABEL === 0 && week[0] && MONTH.format(parseDay(week[0].date))}
            </span>
            {Array.from({ length: 7 }, (_, weekday) => week[weekday]).map((day, weekday) =>
              day ? (
                <div
                  key={day.date}
                  title={`${day.date}: ${day.count} incident(s)`}
                  role={day.count > 0 ? 'img' : undefined}
                  onPointerEnter={() => setPointed(day.date)}
                  onPointerLeave={() => setPointed(null)}
                  className={classNames(
                    'relative aspect-square max-h-9 w-full rounded-sm sm:rounded-md',
                    COLORS[toLevel(day.count)],
                  )}
                >
                  {pointed === day.date && <DayPopUp day={day} isAtRight={index > weeks.length / 2} />}
                </div>
              ) : (
                // biome-ignore lint/suspicious/noArrayIndexKey: a blank place has no other identity.
                <div key={weekday} className="aspect-square max-h-9 w-full" />
              ),
            )}
          </div>
        ))}
      </div>
      <p className="mt-4 flex items-center justify-end gap-1.5">
        Less
        {COLORS.map((color) => (
          <span key={color} className={classNames('size-3 rounded-sm', color)} />
        ))}
        More
      </p>
    </div>
  )
}

function DayPopUp({ day, isAtRight }: { day: IncidentHeatmapDay; isAtRight: boolean }) {
  return (
    <div
      className={classNames(
        'pointer-events-none absolute bottom-full z-10 mb-2 rounded-lg border bg-raised px-3 py-2 text-sm whitespace-nowrap text-foreground shadow-raised',
        isAtRight ? 'right-0' : 'left-0',
      )}
    >
      <p className="font-semibold">{countOf(day.count, 'incident')}</p>
      <p className="text-muted-foreground">{parseDay(day.date).toLocaleDateString()}</p>
      {day.count > 0 && (
        <p className="flex gap-2 font-mono text-xs">
          {SEVERITIES.filter(({ key }) => day.severity[key] > 0).map(({ key, letter, look }) => (
            <span key={key} className={look}>
              {letter}:{day.severity[key]}
            </span>
          ))}
        </p>
      )}
    </div>
  )
}

function toLevel(count: number): number {
  if (count <= 1) return count
  if (count <= 3) return 2
  return count <= 5 ? 3 : 4
}
