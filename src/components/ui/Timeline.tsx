import { memo, type ReactNode } from 'react'
import { classNames } from '../../utils/classNames'
import { CLOCK, DAY } from '../../utils/timeOfDay'
import type { Icon } from './icon'

const TONES = {
  neutral: { text: 'text-muted-foreground', row: '', marker: 'border-border' },
  primary: { text: 'text-primary', row: '', marker: 'border-primary/40' },
  success: { text: 'text-success', row: '', marker: 'border-success/40' },
  warning: { text: 'text-warning', row: '', marker: 'border-warning/40' },
  orange: { text: 'text-orange', row: '', marker: 'border-orange/40' },
  destructive: { text: 'text-destructive', row: 'my-1 bg-destructive/10', marker: 'border-destructive/40' },
}
export type TimelineTone = keyof typeof TONES

/** Half its colour, all of its contrast. */
const PALE = 'text-[color-mix(in_srgb,currentColor_50%,var(--color-muted-foreground))]'

export interface TimelineEntry {
  id: string
  /** In milliseconds. */
  time: number
  icon: Icon
  /** Takes the icon's place: a person's picture, 32 px wide. */
  avatar?: ReactNode
  /** What kind of entry it is, in one or two words: "Scan", "Incident". */
  label?: string
  /** The entry itself, in one sentence. */
  text?: ReactNode
  tone?: TimelineTone
  /** Happens all night long: steps back, so that the others stand out. */
  isRoutine?: boolean
  /** At the right end: the age, a severity. */
  trailing?: ReactNode
  /** Below 1 for what is long past. */
  opacity?: number
  /** Below the text: longer paragraphs, a `MediaStrip`, buttons. */
  details?: ReactNode
  /** Makes the whole entry open its subject. */
  onClick?: () => void
}

interface TimelineFormats {
  day: (time: number) => string
  clock: (time: number) => string
}

interface TimelineProps {
  /** In the order in which they are shown. Keep the list itself stable between drawings (`useMemo`). */
  entries: TimelineEntry[]
  /** Names the list for people who do not see the screen around it. */
  label: string
  /** Where days and times are written otherwise than here. */
  formats?: TimelineFormats
  className?: string
}

/** What happened, one below the other, with a label before each day. Fills the width of a flush `Card` or a panel. */
export const Timeline = memo(function Timeline({ entries, label, formats = FORMATS, className }: TimelineProps) {
  return (
    <section aria-label={label} className={classNames('@container', className)}>
      {groupByDay(entries, formats.day).map(({ key, day, entries: ofDay }) => (
        <div key={key}>
          <p className="border-b bg-foreground/2 px-4 py-1.5 text-label sm:px-5 text-muted-foreground uppercase">
            {day}
          </p>
          <ol aria-label={day} className="py-1.5">
            {ofDay.map((entry) => (
              <Entry key={entry.id} entry={entry} clock={formats.clock} />
            ))}
          </ol>
        </div>
      ))}
    </section>
  )
})

const Entry = memo(function Entry({ entry, clock }: { entry: TimelineEntry; clock: TimelineFormats['clock'] }) {
  const { time, icon: EntryIcon, avatar, label, text, tone = 'neutral', trailing, opacity, details, onClick } = entry
  const { isRoutine = false } = entry
  const look = TONES[tone]
  const words = <span className="wrap-anywhere">{text}</span>
  return (
    <li
      style={{ opacity }}
      className={classNames(
        // Entries out of sight cost nothing: a shift may have hundreds.
        'group relative flex gap-3 px-4 sm:px-5 [contain-intrinsic-size:auto_3.5rem] [content-visibility:auto] @xl:[contain-intrinsic-size:auto_2.25rem]',
        isRoutine ? 'py-1 @xl:py-0.5' : 'py-1.5',
        look.row,
        onClick && 'transition-colors hover:bg-foreground/3',
      )}
    >
      <span
        aria-hidden
        className="absolute inset-y-0 left-8 w-px -translate-x-1/2 bg-border group-first:top-4 group-last:bottom-auto group-last:h-4"
      />
      <span
        className={classNames(
          'relative grid size-8 shrink-0 place-items-center overflow-hidden bg-card',
          avatar ? 'rounded-full' : 'rounded-lg',
          isRoutine ? 'text-muted-foreground' : `border ${look.marker} ${look.text}`,
        )}
      >
        {avatar ?? <EntryIcon className="size-4" />}
      </span>
      <div className="min-w-0 flex-1 text-sm">
        <div className="flex flex-wrap items-baseline gap-x-3 gap-y-0.5 @xl:pt-1.5">
          <time
            dateTime={new Date(time).toISOString()}
            className="shrink-0 font-mono text-xs text-muted-foreground @xl:w-16"
          >
            {clock(time)}
          </time>
          {label && (
            <span className={classNames('text-label uppercase @xl:w-24 @xl:shrink-0', look.text)}>
              <span className={classNames(isRoutine && PALE)}>{label}</span>
            </span>
          )}
          {text && (
            <div className="order-1 basis-full @xl:order-none @xl:min-w-0 @xl:flex-1 @xl:basis-0">
              {onClick ? (
                <button type="button" onClick={onClick} className="text-left after:absolute after:inset-0">
                  {words}
                </button>
              ) : (
                words
              )}
            </div>
          )}
          {trailing && <span className="ml-auto shrink-0 text-xs text-muted-foreground">{trailing}</span>}
        </div>
        {/* Above the press area of the whole entry. */}
        {details && <div className="relative mt-2 space-y-2">{details}</div>}
      </div>
    </li>
  )
})

const FORMATS: TimelineFormats = {
  day: (time) => (new Date(time).toDateString() === new Date().toDateString() ? 'Today' : DAY.format(time)),
  clock: (time) => CLOCK.format(time),
}

function groupByDay(entries: TimelineEntry[], formatDay: TimelineFormats['day']) {
  const groups: { key: string; date: string; day: string; entries: TimelineEntry[] }[] = []
  for (const entry of entries) {
    const date = new Date(entry.time).toDateString()
    const group = groups.at(-1)
    if (group?.date === date) group.entries.push(entry)
    else {
      // By its first entry, a new one would have the whole day drawn anew. What came late may begin a day twice.
      const earlier = groups.filter((known) => known.date === date).length
      groups.push({ key: `${date} ${earlier}`, date, day: formatDay(entry.time), entries: [entry] })
    }
  }
  return groups
}
