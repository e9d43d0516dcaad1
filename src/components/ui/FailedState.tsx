import { CloudAlert, RotateCw } from 'lucide-react'
import { describeFailure } from '../../utils/describeFailure'
import { Button } from './Button'
import { StateFrame } from './StateFrame'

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
    <StateFrame
      role="alert"
      tone="destructive"
      icon={CloudAlert}
      title={failure.title}
      description={failure.message}
      className={className}
    >
      {onRetry && (
        <Button icon={RotateCw} onClick={() => void onRetry()} className="mt-6">
          Retry
        </Button>
      )}
    </StateFrame>
  )
}
