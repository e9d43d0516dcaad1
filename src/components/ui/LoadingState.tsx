import { LoaderCircle } from 'lucide-react'
import { classNames } from '../../utils/classNames'

/** A wheel for what has no skeleton. It waits a moment, so that a quick answer does not flash. */
export function LoadingState({ label = 'Loading...', className }: { label?: string; className?: string }) {
  return (
    <div
      role="status"
      className={classNames(
        'flex min-h-75 animate-fade-in flex-col items-center justify-center gap-3 p-8 text-sm text-muted-foreground [animation-delay:150ms] [animation-fill-mode:backwards]',
        className,
      )}
    >
      <LoaderCircle className="size-6 animate-spin text-primary" />
      {label}
    </div>
  )
}

/** While the code of a dialog is on its way: no tap may seem lost. What lies below stays in use. */
export function OpeningState() {
  return (
    <div className="pointer-events-none fixed inset-0 z-modal grid place-items-center">
      <LoadingState className="min-h-0! rounded-2xl border bg-raised shadow-raised" />
    </div>
  )
}
