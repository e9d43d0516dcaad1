import { Check, CloudAlert, LoaderCircle, Pencil } from 'lucide-react'
import { classNames } from '../../utils/classNames'

const STATES = {
  saving: { icon: LoaderCircle, text: 'Saving...', look: 'text-muted-foreground' },
  saved: { icon: Check, text: 'Saved', look: 'text-success' },
  waiting: { icon: Pencil, text: 'Not saved yet', look: 'text-warning' },
  failed: { icon: CloudAlert, text: 'Save failed', look: 'text-destructive' },
}

interface SaveStateProps {
  /** "idle" shows nothing: no change was made yet. */
  state: 'idle' | keyof typeof STATES
  className?: string
}

/** Whether what saves itself has reached the agency. */
export function SaveState({ state, className }: SaveStateProps) {
  const shown = state === 'idle' ? null : STATES[state]
  return (
    <span
      role="status"
      className={classNames('inline-flex min-h-5 items-center gap-1.5 text-sm', shown?.look, className)}
    >
      {shown && (
        <>
          <shown.icon className={classNames('size-4 shrink-0', state === 'saving' && 'animate-spin')} />
          {shown.text}
        </>
      )}
    </span>
  )
}
