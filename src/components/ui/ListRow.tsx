import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { classNames } from '../../utils/classNames'

interface ListRowProps {
  title: ReactNode
  description?: ReactNode
  /** An avatar or icon at the left. */
  leading?: ReactNode
  /** Badge, time or figure at the right. */
  trailing?: ReactNode
  /** Makes the row a button that opens its subject. */
  onClick?: () => void
  isSelected?: boolean
}

/** The rows of a flush `Card`. */
export function List({ children }: { children: ReactNode }) {
  return <ul className="divide-y overflow-clip last:rounded-b-2xl">{children}</ul>
}

/** One entry of a `List`. */
export function ListRow({ title, description, leading, trailing, onClick, isSelected = false }: ListRowProps) {
  const look = classNames('flex min-h-16 w-full items-center gap-3 px-5 py-3 text-left', isSelected && 'bg-primary/10')
  const content = (
    <>
      {leading}
      <span className="min-w-0 flex-1">
        <span className="block truncate text-sm font-semibold">{title}</span>
        {description && <span className="block truncate text-sm text-muted-foreground">{description}</span>}
      </span>
      {trailing}
      {onClick && <ChevronRight className="size-4 shrink-0 text-muted-foreground" />}
    </>
  )
  if (!onClick) return <li className={look}>{content}</li>
  return (
    <li>
      <button
        type="button"
        onClick={onClick}
        aria-current={isSelected || undefined}
        className={classNames(look, 'transition-colors -outline-offset-2 hover:bg-foreground/3')}
      >
        {content}
      </button>
    </li>
  )
}
