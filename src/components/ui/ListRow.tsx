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
  const look = classNames(
    'flex min-h-16 w-full items-center gap-3 px-4 py-3 text-left sm:px-5',
    isSelected && 'bg-primary/10',
  )
  const content = (
    <>
      {leading}
      {/* Where both find no room in one line, what stands at the right goes below. */}
      <span className="flex min-w-0 flex-1 flex-wrap items-center gap-x-3 gap-y-1">
        <span className="min-w-[min(100%,6rem)] flex-1">
          <span className="line-clamp-2 text-sm font-semibold wrap-anywhere">{title}</span>
          {description && <span className="block truncate text-sm text-muted-foreground">{description}</span>}
        </span>
        {trailing}
      </span>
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
        className={classNames(look, 'transition-colors -outline-offset-2', !isSelected && 'hover:bg-foreground/3')}
      >
        {content}
      </button>
    </li>
  )
}
