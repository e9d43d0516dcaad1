import type { ReactNode } from 'react'
import { classNames } from '../../utils/classNames'
import type { Icon } from './icon'

interface CardProps {
  title?: string
  description?: ReactNode
  icon?: Icon
  /** Buttons at the right of the title. */
  actions?: ReactNode
  /** Lets the content reach the edges, for lists, tables and maps. */
  isFlush?: boolean
  children?: ReactNode
  className?: string
}

/** One subject on a screen. */
export function Card({
  title,
  description,
  icon: TitleIcon,
  actions,
  isFlush = false,
  children,
  className,
}: CardProps) {
  return (
    <section className={classNames('min-w-0 rounded-2xl border bg-card', className)}>
      {title && (
        <header className={classNames('flex min-h-11 items-center gap-3 px-5 pt-4', isFlush && 'border-b pb-4')}>
          {TitleIcon && <TitleIcon className="size-5 shrink-0 text-primary" />}
          <div className="min-w-0 flex-1">
            <h2 className="text-base font-semibold">{title}</h2>
            {description && <p className="text-sm text-muted-foreground">{description}</p>}
          </div>
          {actions}
        </header>
      )}
      <div className={classNames(!isFlush && 'p-5')}>{children}</div>
    </section>
  )
}
