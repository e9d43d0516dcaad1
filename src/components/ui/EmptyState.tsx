import { memo } from 'react'
import { classNames } from '../../utils/classNames'
import { Button } from './Button'
import type { Icon } from './icon'

interface EmptyStateProps {
  icon: Icon
  title: string
  description: string
  actionLabel?: string
  onAction?: () => void
  /** "onboarding" also says that setting up comes first. */
  variant?: 'default' | 'onboarding'
  className?: string
}

export const EmptyState = memo(function EmptyState({
  icon: ShownIcon,
  title,
  description,
  actionLabel,
  onAction,
  variant = 'default',
  className,
}: EmptyStateProps) {
  const isOnboarding = variant === 'onboarding'
  return (
    <div
      className={classNames(
        'flex min-h-75 animate-rise-in flex-col items-center justify-center p-8 text-center',
        isOnboarding && 'rounded-2xl border-2 border-dashed border-primary/40',
        className,
      )}
    >
      <div className="relative">
        <div
          className={classNames(
            'absolute inset-0 animate-pulse rounded-full bg-primary/20 blur-2xl',
            isOnboarding && 'scale-125',
          )}
        />
        <div
          className={classNames(
            'relative grid place-items-center rounded-2xl border border-primary/20 bg-card text-primary',
            isOnboarding ? 'size-24' : 'size-20',
          )}
        >
          <ShownIcon
            className={classNames(
              'drop-shadow-[0_0_10px_var(--color-primary)]/40',
              isOnboarding ? 'size-10' : 'size-8',
            )}
          />
        </div>
      </div>
      <h2 className="mt-6 text-xl font-extrabold tracking-wide uppercase">{title}</h2>
      <p className="mt-2 max-w-80 text-sm text-balance text-muted-foreground">{description}</p>
      {isOnboarding && (
        <p className="mt-4 font-mono text-label text-primary uppercase">Complete setup to see data here</p>
      )}
      {actionLabel && onAction && (
        <Button variant="primary" size="lg" onClick={() => onAction()} className="mt-6 tracking-wide uppercase">
          {actionLabel}
        </Button>
      )}
    </div>
  )
})
