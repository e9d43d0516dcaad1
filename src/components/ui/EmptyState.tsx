import { memo } from 'react'
import { classNames } from '../../utils/classNames'
import { Button } from './Button'
import type { Icon } from './icon'
import { StateFrame } from './StateFrame'

interface EmptyStateProps {
  icon: Icon
  title: string
  description: string
  actionLabel?: string
  onAction?: () => void
  /** "onboarding" also says that setting up comes first; "quiet" stands beside another one, which has the word. */
  variant?: 'default' | 'onboarding' | 'quiet'
  className?: string
}

export const EmptyState = memo(function EmptyState({
  actionLabel,
  onAction,
  variant = 'default',
  className,
  ...shown
}: EmptyStateProps) {
  const isOnboarding = variant === 'onboarding'
  return (
    <StateFrame
      {...shown}
      isLarge={isOnboarding}
      isQuiet={variant === 'quiet'}
      className={classNames(isOnboarding && 'rounded-2xl border-2 border-dashed border-primary/40', className)}
    >
      {isOnboarding && (
        <p className="mt-4 font-mono text-label text-primary uppercase">Complete setup to see data here</p>
      )}
      {actionLabel && onAction && (
        <Button variant="primary" onClick={() => onAction()} className="mt-6 min-h-12">
          {actionLabel}
        </Button>
      )}
    </StateFrame>
  )
})
