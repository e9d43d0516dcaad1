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
        <header
          className={classNames('flex flex-wrap items-center gap-3 px-4 pt-4 sm:px-5', isFlush && 'border-b pb-4')}
        >
          {TitleIcon && <TitleIcon className="size-5 shrink-0 text-primary" />}
          <div className="min-w-[min(100%,8rem)] flex-1 enlarged:min-w-3/4 wrap-anywhere">
            <h2 className="text-base font-semibold">{title}</h2>
            {description && <p className="text-sm text-muted-foreground">{description}</p>}
          </div>
          {actions}
        </header>
      )}
      <div className={classNames(!isFlush && 'px-4 py-5 sm:px-5')}>{children}</div>
    </section>
  )
}
