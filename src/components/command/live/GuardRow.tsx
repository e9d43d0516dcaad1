import { BatteryLow, BatteryMedium, ChevronRight, CircleStop, Clock, MessageSquare } from 'lucide-react'
import { memo, type ReactNode, useEffect, useRef } from 'react'
import { HEARTBEAT_INTERVAL_MS, MINUTE_MS } from '../../../config/constants'
import { useNow } from '../../../controllers/useNow'
import { type ActiveGuard, GuardStatus } from '../../../types/guard'
import { classNames } from '../../../utils/classNames'
import { readTime } from '../../../utils/clock'
import { formatAge } from '../../../utils/formatAge'
import { formatDuration } from '../../../utils/formatDuration'
import { judgeExpiry } from '../../../utils/guardCard'
import { CLOCK } from '../../../utils/timeOfDay'
import { Badge } from '../../ui/Badge'
import { Button } from '../../ui/Button'
import { GpsAccuracyBadge } from './GpsAccuracyBadge'

const LOW_BATTERY_PERCENT = 20
/** One or two missed reports are a cellar. */
const SILENT_AFTER_MS = 3 * HEARTBEAT_INTERVAL_MS + MINUTE_MS

interface GuardRowProps {
  guard: ActiveGuard
  /** Folded open. */
  isSelected: boolean
  isEndingPatrol: boolean
  onSelect: (guardId: string) => void
  onViewChat: (officer: Pick<ActiveGuard, 'id' | 'name' | 'shiftStartTime'>) => void
  onEndPatrol: (guard: ActiveGuard) => void
  onManageTimecards?: (guardId: string) => void
}

/** One officer on duty; a press shows the shift and what can be done. */
export const GuardRow = memo(function GuardRow(props: GuardRowProps) {
  const { guard, isSelected, onSelect } = props
  const { id, name, status, assignedRoute, shiftStartTime, currentLocation, batteryLevel } = guard
  const now = useNow(MINUTE_MS, readTime)
  const silentMs = readSilence(guard, now)
  const isInIncident = status === GuardStatus.INCIDENT
  return (
    <li className={classNames('border-t first:border-t-0', isInIncident && 'bg-destructive/10')}>
      <button
        type="button"
        aria-expanded={isSelected}
        onClick={() => onSelect(id)}
        className="flex min-h-14 w-full items-center gap-3 px-4 py-2 text-left -outline-offset-2 hover:bg-foreground/3 sm:px-5"
      >
        <StatusDot guard={guard} />
        <span className="min-w-0 flex-1">
          <span className="block truncate text-sm font-semibold">{name}</span>
          <span className="flex flex-wrap items-center gap-x-2 text-sm text-muted-foreground">
            <span className="truncate">{assignedRoute || 'Unassigned'}</span>
            <span aria-hidden>•</span>
            <span className="font-mono text-xs">
              {shiftStartTime ? formatDuration(Math.max(0, now - shiftStartTime)) : '--'}
            </span>
            {/* Without a press: whoever watches twenty officers opens no row to find out. */}
            {silentMs > 0 && (
              <span className="font-semibold text-warning">Phone silent for {formatDuration(silentMs)}</span>
            )}
            {isBatteryLow(batteryLevel) && (
              <span className="flex items-center gap-1 font-semibold text-destructive">
                <BatteryLow aria-label="Low battery" className="size-4" />
                {batteryLevel}%
              </span>
            )}
            {currentLocation?.accuracy !== undefined && (
              <>
                <span aria-hidden>•</span>
                <GpsAccuracyBadge accuracy={currentLocation.accuracy} />
              </>
            )}
          </span>
        </span>
        {isInIncident && <Badge variant="danger">INCIDENT</Badge>}
        <ChevronRight
          aria-hidden
          className={classNames('size-4 text-muted-foreground transition-transform', isSelected && 'rotate-90')}
        />
      </button>
      {isSelected && <GuardDetails {...props} />}
    </li>
  )
})

function GuardDetails({ guard, isEndingPatrol, onViewChat, onEndPatrol, onManageTimecards }: GuardRowProps) {
  const { id, name, shiftStartTime, batteryLevel, currentLocation, guardCard } = guard
  const isLow = isBatteryLow(batteryLevel)
  const BatteryIcon = isLow ? BatteryLow : BatteryMedium
  const details = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // New browsers answer with a promise, which is no clean-up.
    details.current?.parentElement?.scrollIntoView?.({ block: 'nearest' })
  }, [])
  return (
    <div ref={details} className="flex animate-fade-in flex-col gap-3 border-t bg-muted/30 px-4 py-3 text-sm sm:px-5">
      <div className="flex flex-wrap items-center gap-x-6 gap-y-1.5 text-muted-foreground">
        <span>Started: {shiftStartTime ? CLOCK.format(shiftStartTime) : '--:--'}</span>
        {typeof batteryLevel === 'number' && (
          <span className="flex items-center gap-1.5">
            <BatteryIcon aria-label="Battery" className={classNames('size-4', isLow && 'text-destructive')} />
            {batteryLevel}%
          </span>
        )}
        {currentLocation && (
          <>
            <span className="font-mono text-xs">
              {currentLocation.lat.toFixed(4)}, {currentLocation.lng.toFixed(4)}
              {/* Between two rounds a phone tells no place. */}
              {`, ${formatAge(currentLocation.timestamp, { justNow: 'just now' })}`}
            </span>
            <span className="flex items-center gap-1.5">
              Signal: <GpsAccuracyBadge accuracy={currentLocation.accuracy} />
            </span>
          </>
        )}
        <span>Guard Card: {describeCard(guardCard)}</span>
      </div>
      <div className="flex flex-wrap gap-2">
        <Button icon={MessageSquare} className="max-sm:w-full" onClick={() => onViewChat({ id, name, shiftStartTime })}>
          View Live Chat
        </Button>
        {onManageTimecards && (
          <Button icon={Clock} className="max-sm:flex-1" onClick={() => onManageTimecards(id)}>
            Edit Timecards
          </Button>
        )}
        <Button
          variant="destructive"
          icon={CircleStop}
          isBusy={isEndingPatrol}
          disabled={isEndingPatrol}
          className="max-sm:flex-1 sm:ml-auto"
          onClick={() => onEndPatrol(guard)}
        >
          {isEndingPatrol ? 'Ending...' : 'End Patrol'}
        </Button>
      </div>
    </div>
  )
}

function isBatteryLow(percent: number | null): boolean {
  return percent !== null && percent < LOW_BATTERY_PERCENT
}

/** How long the phone has told nothing (ms); 0 while it reports as it should. */
export function readSilence({ heardAt }: Pick<ActiveGuard, 'heardAt'>, now: number): number {
  return heardAt !== undefined && now - heardAt > SILENT_AFTER_MS ? now - heardAt : 0
}

/** Green only for an officer who patrols and is heard. */
export function StatusDot({ guard }: { guard: Pick<ActiveGuard, 'status' | 'heardAt'> }) {
  const { status } = guard
  const isWell = status === GuardStatus.ON_PATROL && readSilence(guard, readTime()) === 0
  return (
    <span
      aria-hidden
      className={classNames(
        'size-2.5 shrink-0 rounded-full',
        status === GuardStatus.INCIDENT && 'animate-pulse bg-destructive',
        isWell && 'bg-success',
        status !== GuardStatus.INCIDENT && !isWell && 'bg-warning',
      )}
    />
  )
}

function describeCard(card: ActiveGuard['guardCard']): ReactNode {
  if (!card) return <span className="text-warning">Not on file</span>
  return judgeExpiry(card) === 'expired' ? (
    <span className="font-semibold text-destructive">EXPIRED</span>
  ) : (
    <span className="text-success">Valid</span>
  )
}
