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
