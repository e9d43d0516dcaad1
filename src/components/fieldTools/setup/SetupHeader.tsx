/*
 * Draws the top bar of the patrol setup: logo, the two numbered steps, an admin badge, the abort
 * button and a progress line. Everything about progress follows from the step the caller passes
 * in; the header keeps no state and can't change the step itself. Aborting is handed back through
 * onCancel.
 */
import { Check, X } from 'lucide-react'
import { LOGO_PATH } from '../../../config/constants'
import { classNames } from '../../../utils/classNames'
import { Badge } from '../../ui/Badge'
import { Button } from '../../ui/Button'
import { Logo } from '../../ui/Logo'

interface SetupHeaderProps {
  step: 1 | 2
  isAdmin: boolean
  onCancel: () => void
}

export function SetupHeader({ step, isAdmin, onCancel }: SetupHeaderProps) {
  // One flag drives both markers, the connector and the line below, so they can't disagree. At
  // step 1 it is false and the line is scaled to 0.5, half the width; at step 2 it is true, the
  // first marker is done and the line is full.
  const hasSite = step === 2
  return (
    <header className="shrink-0 bg-raised pt-safe-top">
      <div className="flex min-h-16 items-center gap-2 px-3 sm:gap-4 sm:px-5">
        <Logo imageUrl={LOGO_PATH} className="size-8 shrink-0" />
        <h1 className="min-w-0 flex-1 text-sm leading-tight font-semibold max-sm:max-w-24 enlarged:sr-only">
          Tarvoxen Command
        </h1>
        <ol aria-label="Steps" className="flex items-center gap-2 max-sm:mr-auto">
          <Step number={1} label="GRID_LOCK" isCurrent={!hasSite} isDone={hasSite} />
          <li aria-hidden className={classNames('h-0.5 w-5 sm:w-8', hasSite ? 'bg-primary' : 'bg-border-strong')} />
          <Step number={2} label="READY_STANCE" isCurrent={hasSite} />
        </ol>
        {isAdmin && <Badge variant="warning">ADMIN</Badge>}
        <Button
          variant="ghost"
          icon={X}
          aria-label="Abort Mission"
          className="max-sm:min-w-11 max-sm:px-3"
          onClick={() => {
            // The optional call matters: browsers without the Vibration API lack this method, and
            // a plain call would throw before onCancel is reached.
            navigator.vibrate?.(10)
            onCancel()
          }}
        >
          <span className="max-sm:hidden">Abort Mission</span>
        </Button>
      </div>
      <div aria-hidden className="h-0.5 bg-border">
        <div
          className="h-full origin-left bg-primary transition-[scale] duration-800"
          style={{ scale: hasSite ? '1 1' : '0.5 1' }}
        />
      </div>
    </header>
  )
}

interface StepProps {
  number: number
  label: string
  isCurrent: boolean
  /**
   * Left out for the second step, as no later step exists that would make it done.
   */
  isDone?: boolean
}

/**
 * A done step swaps its number for a check mark labelled "done". On small screens the label is
 * hidden from view only, so screen readers still get it.
 */
function Step({ number, label, isCurrent, isDone = false }: StepProps) {
  return (
    <li aria-current={isCurrent ? 'step' : undefined} className="flex items-center gap-2">
      <span
        className={classNames(
          'grid size-7 shrink-0 place-items-center rounded-full border font-mono text-xs font-semibold',
          isCurrent || isDone
            ? 'border-primary bg-primary/10 text-primary'
            : 'border-border-strong text-muted-foreground',
        )}
      >
        {isDone ? <Check aria-label="done" className="size-4" /> : number}
      </span>
      <span
        className={classNames(
          'font-mono text-label max-sm:sr-only',
          isCurrent ? 'text-foreground' : 'text-muted-foreground',
        )}
      >
        {label}
      </span>
    </li>
  )
}
