import { Check } from 'lucide-react'
import { classNames } from '../../utils/classNames'

interface StepsProps {
  /** Their names in order. */
  steps: string[]
  /** The place of the present one, counted from 0; `steps.length` when all are done. */
  current: number
  className?: string
}

/** How far a task of several steps has come. */
export function Steps({ steps, current, className }: StepsProps) {
  return (
    <div className={className}>
      <ol aria-label="Steps" className="flex gap-2">
        {steps.map((step, index) => {
          const isDone = index < current
          const isCurrent = index === current
          return (
            <li
              key={step}
              aria-current={isCurrent ? 'step' : undefined}
              className={classNames(
                'flex min-w-0 flex-1 items-center gap-1.5 border-t-2 pt-2 text-sm',
                isDone || isCurrent ? 'border-primary' : 'border-border-strong',
                isCurrent ? 'font-semibold' : 'text-muted-foreground',
              )}
            >
              {isDone ? (
                <Check aria-hidden className="size-4 shrink-0 text-primary max-sm:hidden" />
              ) : (
                <span aria-hidden className="font-mono max-sm:hidden">
                  {index + 1}
                </span>
              )}
              <span className="truncate max-sm:sr-only">{step}</span>
              {isDone && <span className="sr-only">done</span>}
            </li>
          )
        })}
      </ol>
      {current < steps.length && (
        <p aria-hidden className="mt-1 text-sm text-muted-foreground sm:hidden">
          Step {current + 1} of {steps.length}: <span className="font-semibold text-foreground">{steps[current]}</span>
        </p>
      )}
    </div>
  )
}
