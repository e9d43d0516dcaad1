import { Clock, Lock, TriangleAlert } from 'lucide-react'
import type { ShiftLimits } from '../../types/patrol'
import { classNames } from '../../utils/classNames'
import { readTime } from '../../utils/clock'
import { Button } from '../ui/Button'

export interface ShiftLimitBannerProps {
  limits: ShiftLimits
  onRequestExtension: () => void
  onEndShift: () => void
  isExtending?: boolean
}

/** Says that the shift has run longer than it may; nothing before that. */
export function ShiftLimitBanner({ limits, onRequestExtension, onEndShift, isExtending }: ShiftLimitBannerProps) {
  const state = describeLimits(limits)
  if (!state) return null
  const StateIcon = state.icon
  return (
    <div
      role="alert"
      className={classNames(
        'flex shrink-0 flex-wrap items-center gap-x-3 gap-y-2 border-b px-4 py-2 text-sm',
        state.box,
      )}
    >
      <StateIcon className={classNames('size-5 shrink-0', state.text, limits.isLocked && 'animate-pulse')} />
      <div className="min-w-0 flex-1">
        <p className={classNames('font-semibold', state.text)}>{state.title}</p>
        <p className="text-muted-foreground">{state.detail}</p>
      </div>
      <span className="hidden rounded-full border px-2.5 py-1 font-mono text-xs sm:block">
        {Math.floor(limits.elapsedMinutes / 60)}h {limits.elapsedMinutes % 60}m
      </span>
      <div className="flex gap-2 max-[400px]:w-full max-[400px]:*:flex-1">
        <Button isBusy={isExtending} onClick={onRequestExtension}>
          Extend
        </Button>
        <Button variant={limits.isLocked ? 'destructive' : 'secondary'} onClick={onEndShift}>
          End Shift
        </Button>
      </div>
    </div>
  )
}

function describeLimits(limits: ShiftLimits) {
  if (limits.isLocked) {
    return {
      icon: Lock,
      title: 'Shift Locked',
      detail: limits.lockedReason?.replaceAll('_', ' ') || 'Limit exceeded',
      box: 'bg-destructive/10',
      text: 'text-destructive',
    }
  }
  if (limits.overrideUntil !== null && limits.overrideUntil > readTime()) return null
  if (limits.isOvertime || limits.elapsedMinutes >= limits.hardLimitMinutes) {
    return {
      icon: TriangleAlert,
      title: 'Hard Limit Exceeded',
      detail: 'Auto-lock imminent',
      box: 'bg-orange/10',
      text: 'text-orange',
    }
  }
  if (limits.isWarning || limits.elapsedMinutes >= limits.softLimitMinutes) {
    return {
      icon: Clock,
      title: 'Soft Limit Reached',
      detail: 'Please conclude shift',
      box: 'bg-warning/10',
      text: 'text-warning',
    }
  }
  return null
}
