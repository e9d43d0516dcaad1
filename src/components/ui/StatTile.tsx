import type { ReactNode } from 'react'
import { classNames } from '../../utils/classNames'
import type { Icon } from './icon'

const TONES = {
  primary: 'bg-primary/10 text-primary',
  success: 'bg-success/10 text-success',
  warning: 'bg-warning/10 text-warning',
  destructive: 'bg-destructive/10 text-destructive',
  neutral: 'bg-muted text-muted-foreground',
}

interface StatTileProps {
  label: string
  value: ReactNode
  icon: Icon
  tone?: keyof typeof TONES
  /** A small line under the label: the period, or what the figure leaves out. */
  footnote?: ReactNode
  /** Makes the tile a button that leads to what it counts. */
  onClick?: () => void
  className?: string
}

/** One figure of a screen; `SkeletonStatGrid` is its picture while it loads. */
export function StatTile({
  label,
  value,
  icon: TileIcon,
  tone = 'primary',
  footnote,
  onClick,
  className,
}: StatTileProps) {
  const look = classNames(
    'flex min-w-0 flex-col items-start rounded-2xl border bg-card p-4 text-left wrap-anywhere sm:p-5',
    className,
  )
  const content = (
    <>
      <span className={classNames('grid size-8 place-items-center rounded-lg sm:size-10 sm:rounded-xl', TONES[tone])}>
        <TileIcon className="size-4 sm:size-5" />
      </span>
      <span className="mt-4 font-mono text-2xl font-semibold tracking-tight sm:text-3xl">{value}</span>
      <span className="mt-1 text-label text-muted-foreground uppercase">{label}</span>
      {footnote && <span className="mt-1 text-sm text-muted-foreground">{footnote}</span>}
    </>
  )
  if (!onClick) return <div className={look}>{content}</div>
  return (
    <button
      type="button"
      onClick={onClick}
      className={classNames(look, 'transition-colors hover:border-border-strong hover:bg-muted/50')}
    >
      {content}
    </button>
  )
}

/** Figures side by side: two on phones, more as the screen grows. */
export function StatGrid({ children, className }: { children: ReactNode; className?: string }) {
  return (
    <div className={classNames('grid min-[20rem]:grid-cols-2 gap-3 sm:gap-4 lg:grid-cols-4', className)}>
      {children}
    </div>
  )
}
