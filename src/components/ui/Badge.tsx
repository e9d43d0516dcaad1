import { memo, type ReactNode } from 'react'
import { classNames } from '../../utils/classNames'
import type { Icon } from './icon'

const VARIANTS = {
  default: 'border-muted-foreground/30 bg-muted-foreground/10 text-muted-foreground',
  success: 'border-success/25 bg-success/10 text-success',
  warning: 'border-warning/25 bg-warning/10 text-warning',
  danger: 'border-destructive/25 bg-destructive/10 text-destructive',
  info: 'border-primary/25 bg-primary/10 text-primary',
  neutral: 'border-transparent bg-border text-muted-foreground',
  outline: 'border-muted-foreground/50 text-muted-foreground',
}
export type BadgeVariant = keyof typeof VARIANTS

const SIZES = {
  sm: { box: 'gap-1 px-1.5 py-0.5 text-2xs', icon: 'size-2.5' },
  md: { box: 'gap-1.5 px-2 py-1 text-2xs', icon: 'size-3' },
  lg: { box: 'gap-2 px-2.5 py-1.5 text-xs', icon: 'size-3.5' },
}

interface BadgeProps {
  children: ReactNode
  variant?: BadgeVariant
  size?: keyof typeof SIZES
  icon?: Icon
  /** A pulsing dot before the text: it is live. */
  animate?: boolean
  className?: string
}

export const Badge = memo(function Badge({
  children,
  variant = 'default',
  size = 'md',
  icon: LeadingIcon,
  animate = false,
  className,
}: BadgeProps) {
  return (
    <span
      className={classNames(
        'inline-flex w-fit shrink-0 items-center rounded-full border font-bold tracking-wider whitespace-nowrap uppercase enlarged:shrink enlarged:whitespace-normal enlarged:wrap-break-word',
        VARIANTS[variant],
        SIZES[size].box,
        className,
      )}
    >
      {animate && <span aria-hidden className="size-1.5 shrink-0 animate-pulse rounded-full bg-current" />}
      {LeadingIcon && <LeadingIcon className={SIZES[size].icon} />}
      {children}
    </span>
  )
})
