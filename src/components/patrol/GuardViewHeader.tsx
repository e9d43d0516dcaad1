import { LogOut, MapPin, Menu, ScrollText, ShieldAlert } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useBriefState } from '../../controllers/useBriefState'
import { usePageVisibility } from '../../controllers/usePageVisibility'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { classNames } from '../../utils/classNames'
import { IconButton } from '../ui/Button'

const TIMELINE_PULSE_MS = 1500

interface GuardViewHeaderProps {
  user: Pick<User, 'name'>
  assignedSite: Pick<Site, 'name'>
  endShift: () => void
  onMenuClick: () => void
  onToggleTimeline?: () => void
  isTimelineOpen: boolean
  /** How many entries the timeline has. */
  logCount?: number
  onOpenReport?: () => void
}

export function GuardViewHeader(props: GuardViewHeaderProps) {
  const { user, assignedSite, endShift, onMenuClick, onToggleTimeline, isTimelineOpen, logCount = 0 } = props
  const isPulsing = useTimelinePulse(logCount, isTimelineOpen)
  return (
    <header className="flex shrink-0 items-center gap-1 border-b bg-background py-1.5 pt-[calc(0.375rem+var(--spacing-safe-top))] pr-[max(0.5rem,var(--spacing-safe-right))] pl-[max(0.5rem,var(--spacing-safe-left))]">
      <IconButton icon={Menu} label="Open menu" size="lg" onClick={onMenuClick} className="xl:hidden" />
      <div className="min-w-0 flex-1 xl:pl-2">
        <h1 className="truncate text-base leading-5 font-semibold">{user.name}</h1>
        <p className="flex items-center gap-1 text-label text-muted-foreground uppercase">
          <MapPin className="size-3 shrink-0" />
          <span className="truncate">{assignedSite.name}</span>
        </p>
      </div>
      {onToggleTimeline && (
        <span className="relative">
          <IconButton
            icon={ScrollText}
            label={isTimelineOpen ? 'Close timeline' : 'Open timeline'}
            size="lg"
            aria-expanded={isTimelineOpen}
            onClick={onToggleTimeline}
            className={classNames(isTimelineOpen && 'bg-primary/15 text-primary', isPulsing && 'animate-pulse')}
          />
          {!isTimelineOpen && logCount > 0 && (
            <span
              className={classNames(
                'pointer-events-none absolute top-2 right-2 size-2 rounded-full bg-primary ring-2 ring-background',
                isPulsing && 'animate-ping',
              )}
            />
          )}
        </span>
      )}
      {props.onOpenReport && (
        <IconButton
          id="tour-report-button"
          icon={ShieldAlert}
          label="Report incident"
          size="lg"
          onClick={props.onOpenReport}
          className="text-destructive"
        />
      )}
      <IconButton id="tour-end-shift" icon={LogOut} label="End current shift" size="lg" onClick={endShift} />
    </header>
  )
}

/** True for a moment when something was added that the officer does not see. */
function useTimelinePulse(logCount: number, isTimelineOpen: boolean): boolean {
  const isPageVisible = usePageVisibility()
  const knownCount = useRef(logCount)
  const [pulse, setPulse] = useBriefState<number>(TIMELINE_PULSE_MS)

  useEffect(() => {
    if (isPageVisible && !isTimelineOpen && logCount > knownCount.current) setPulse(logCount)
    if (!isPageVisible) setPulse(null)
    knownCount.current = logCount
  }, [logCount, isTimelineOpen, isPageVisible, setPulse])

  return pulse !== null
}
