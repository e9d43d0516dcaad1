import { CloudAlert, RotateCw } from 'lucide-react'
import { classNames } from '../../utils/classNames'
import { describeFailure } from '../../utils/describeFailure'
import { Button } from './Button'

interface FailedStateProps {
  error: unknown
  onRetry?: () => unknown
  title?: string
  /** Said in place of the error's own words. */
  message?: string
  className?: string
}

/** Stands where data should be that could not be loaded. */
export function FailedState({ error, onRetry, title = 'Load Failed', message, className }: FailedStateProps) {
  const failure = describeFailure(error, { title, message })
  return (
    <div
      role="alert"
      className={classNames('flex min-h-75 flex-col items-center justify-center p-8 text-center', className)}
    >
      <div className="grid size-14 place-items-center rounded-2xl border border-destructive/20 bg-destructive/10 text-destructive">
        <CloudAlert className="size-6" />
      </div>
      <h2 className="mt-5 text-base font-semibold">{failure.title}</h2>
      <p className="mt-1 max-w-96 text-sm text-balance text-muted-foreground">{failure.message}</p>
      {onRetry && (
        <Button icon={RotateCw} onClick={() => void onRetry()} className="mt-5">
          Try again
        </Button>
      )}
    </div>
  )
}
