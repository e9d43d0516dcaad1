import { LoaderCircle } from 'lucide-react'
import type { ReactNode } from 'react'
import { classNames } from '../../utils/classNames'
import { AnimatePresence } from './AnimatePresence'
import type { Icon } from './icon'
import { MotionDiv } from './MotionDiv'
import { BAR_MOTION, QUICK_FADE_MOTION } from './motionPresets'
import { usePressAndHold } from './usePressAndHold'

export interface ActionBarStatus {
  text: string
  tone?: 'primary' | 'warning' | 'destructive'
  /** Puts a pulsing dot before the text: something is running. */
  isLive?: boolean
  /** A small button behind the text. */
  action?: ReactNode
}

interface ActionBarProps {
  /** One line over the buttons. */
  status?: ActionBarStatus | null
  /** `ActionButton`s, with an `ActionCentre` in their middle. */
  children: ReactNode
  label?: string
}

const STATUS_TONES = {
  primary: { text: 'text-primary', dot: 'bg-primary' },
  warning: { text: 'text-warning', dot: 'bg-warning' },
  destructive: { text: 'text-destructive', dot: 'bg-destructive' },
}

/** What one thumb does all shift long. Stands at the bottom of a column or of a scrolling page and leaves its own room. */
export function ActionBar({ status, children, label = 'Actions' }: ActionBarProps) {
  const tone = STATUS_TONES[status?.tone ?? 'primary']
  return (
    <MotionDiv
      {...BAR_MOTION}
      role="region"
      aria-label={label}
      className="sticky bottom-0 z-bar mt-auto shrink-0 border-t bg-raised pr-safe-right pb-[max(0.5rem,var(--spacing-safe-bottom))] pl-safe-left"
    >
      <div role="status" className="mx-auto max-w-lg px-4">
        <AnimatePresence mode="wait" initial={false}>
          {status?.text && (
            <MotionDiv
              key={status.text}
              {...QUICK_FADE_MOTION}
              className={classNames('flex items-center justify-center gap-2 pt-2 text-sm font-medium', tone.text)}
            >
              {status.isLive && <span className={classNames('size-2 shrink-0 animate-pulse rounded-full', tone.dot)} />}
              <span className="line-clamp-2">{status.text}</span>
              {status.action}
            </MotionDiv>
          )}
        </AnimatePresence>
      </div>
      <div className="mx-auto flex max-w-lg items-center justify-between gap-1 px-3 pt-2 min-[360px]:gap-1.5 sm:gap-3">
        {children}
      </div>
    </MotionDiv>
  )
}

const ACCENTS = {
  primary: { icon: 'text-primary', active: 'border-primary bg-primary/10 text-primary' },
  secondary: { icon: 'text-foreground', active: 'border-foreground bg-foreground/5 text-foreground' },
  destructive: { icon: 'text-destructive', active: 'border-destructive bg-destructive/10 text-destructive' },
  emerald: { icon: 'text-success', active: 'border-success bg-success/10 text-success' },
}

interface ActionButtonProps {
  onClick: () => void
  icon: Icon
  label: string
  disabled?: boolean
  id?: string
  accent?: keyof typeof ACCENTS
  active?: boolean
}

/** A square tile of the bar. */
export function ActionButton({
  onClick,
  icon: TileIcon,
  label,
  disabled = false,
  id,
  accent = 'secondary',
  active = false,
}: ActionButtonProps) {
  const look = ACCENTS[accent]
  return (
    <button
      type="button"
      id={id}
      disabled={disabled}
      onClick={onClick}
      className={classNames(
        'flex aspect-square min-h-14 max-w-18 min-w-0 flex-1 touch-manipulation flex-col items-center justify-center gap-1 rounded-xl border transition select-none',
        'active:scale-92 disabled:cursor-not-allowed disabled:opacity-40 disabled:active:scale-100',
        active ? look.active : 'border-border-strong bg-card text-muted-foreground hover:bg-muted',
      )}
    >
      <TileIcon className={classNames('size-5', look.icon)} />
      <span className="text-2xs leading-none font-bold whitespace-nowrap enlarged:whitespace-normal min-[360px]:tracking-wide uppercase">
        {label}
      </span>
    </button>
  )
}

const CENTRE_TONES = {
  primary: 'bg-primary-strong text-white dark:bg-primary dark:text-primary-foreground',
  warning: 'bg-warning text-primary-foreground',
  destructive: 'bg-destructive-strong text-white',
}

interface ActionCentreProps {
  icon: Icon
  label: string
  onTap: () => void
  /** A second action for a finger that stays down. */
  onHold?: () => void
  holdMs?: number
  tone?: keyof typeof CENTRE_TONES
  /** It is recording: the icon is filled, and a ring pulses around the button. */
  isLive?: boolean
  /** Turns a wheel and takes no press. */
  isBusy?: boolean
  disabled?: boolean
  /** A small icon on the button's corner that hints at what holding does. */
  holdIcon?: Icon
  id?: string
}

/** The large round button in the bar's middle. */
export function ActionCentre(props: ActionCentreProps) {
  const { icon, label, onTap, onHold, holdMs = 500, tone = 'primary', isLive, isBusy = false, id } = props
  const disabled = isBusy || Boolean(props.disabled)
  const handlers = usePressAndHold({ onTap, onHold, holdMs, disabled })
  const CentreIcon = isBusy ? LoaderCircle : icon
  const HoldIcon = props.holdIcon
  return (
    <button
      type="button"
      id={id}
      aria-label={label}
      aria-busy={isBusy || undefined}
      aria-disabled={disabled || undefined}
      {...handlers}
      className={classNames(
        'relative grid size-15 shrink-0 min-[360px]:size-17 touch-none place-items-center rounded-full shadow-raised transition select-none [-webkit-touch-callout:none]',
        disabled ? 'cursor-not-allowed' : 'active:scale-95',
        props.disabled && !isBusy && 'opacity-40',
        CENTRE_TONES[tone],
      )}
    >
      {isLive && (
        <span
          aria-hidden
          className="absolute -inset-1 animate-pulse rounded-full border-3 border-destructive motion-reduce:animate-none"
        />
      )}
      <CentreIcon className={classNames('size-7', isBusy ? 'animate-spin' : isLive && 'fill-current')} />
      {HoldIcon && (
        <span className="absolute -right-0.5 -bottom-0.5 grid size-6 place-items-center rounded-full border border-border-strong bg-raised text-foreground">
          <HoldIcon className="size-3.5" />
        </span>
      )}
    </button>
  )
}
