import { classNames } from '../../utils/classNames'

const SIZES = {
  xs: 'min-h-11 px-2 py-2 text-2xs',
  sm: 'min-h-11 px-3 py-2 text-xs',
  md: 'min-h-11 px-3 py-2 text-sm',
  lg: 'min-h-12 px-4 py-3 text-base',
}

const VARIANTS = {
  default: 'border-border-strong bg-field hover:border-muted-foreground',
  filled: 'border-border-strong bg-muted hover:bg-border',
  ghost: 'border-transparent bg-transparent text-muted-foreground hover:bg-foreground/5',
}

export interface SelectLook {
  size?: keyof typeof SIZES
  variant?: keyof typeof VARIANTS
}

/** The closed control, drawn or native. */
export function selectLook({ size = 'md', variant = 'default' }: SelectLook): string {
  return classNames(
    'w-full rounded-xl border font-medium transition-colors outline-none focus:border-primary focus:ring-3 focus:ring-primary/25',
    'aria-invalid:border-destructive disabled:cursor-not-allowed disabled:opacity-50 aria-disabled:cursor-not-allowed aria-disabled:opacity-50',
    SIZES[size],
    VARIANTS[variant],
  )
}
