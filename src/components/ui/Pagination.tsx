import { ChevronLeft, ChevronRight, ChevronsLeft, ChevronsRight } from 'lucide-react'
import { classNames } from '../../utils/classNames'
import type { Icon } from './icon'
import { pageWindow } from './pageWindow'

interface PaginationProps {
  /** Counted from 1. */
  currentPage: number
  totalPages: number
  onPageChange: (page: number) => void
  className?: string
}

const SQUARE =
  // The invisible frame reaches over the gaps, so that a finger finds its page.
  'relative grid size-8 place-items-center rounded-lg font-mono text-sm transition-colors after:absolute after:-inset-x-0.5 after:-inset-y-1.5'

export function Pagination({ currentPage, totalPages, onPageChange, className }: PaginationProps) {
  if (totalPages <= 1) return null
  const isFirst = currentPage === 1
  const isLast = currentPage === totalPages

  // Not `disabled`, which would take the focus away from the person who has come to the last page with it.
  const arrow = (label: string, ArrowIcon: Icon, page: number, isOff: boolean) => (
    <button
      type="button"
      aria-label={label}
      aria-disabled={isOff}
      tabIndex={isOff ? -1 : undefined}
      onClick={() => !isOff && onPageChange(page)}
      className={classNames(
        SQUARE,
        'text-muted-foreground',
        isOff ? 'cursor-not-allowed! opacity-30' : 'hover:bg-foreground/5 hover:text-foreground',
      )}
    >
      <ArrowIcon className="size-4" />
    </button>
  )

  return (
    <nav aria-label="Pages" className={classNames('flex items-center justify-center py-1.5 sm:gap-1', className)}>
      {arrow('First page', ChevronsLeft, 1, isFirst)}
      {arrow('Previous page', ChevronLeft, currentPage - 1, isFirst)}
      {pageWindow(currentPage, totalPages).map((page) =>
        typeof page === 'string' ? (
          <span key={page} className="w-4 text-center text-sm text-muted-foreground sm:w-6">
            ...
          </span>
        ) : (
          <button
            key={page}
            type="button"
            aria-current={page === currentPage ? 'page' : undefined}
            onClick={() => onPageChange(page)}
            className={classNames(
              SQUARE,
              page === currentPage ? 'bg-primary-strong font-semibold text-white' : 'hover:bg-foreground/5',
            )}
          >
            {page}
          </button>
        ),
      )}
      {arrow('Next page', ChevronRight, currentPage + 1, isLast)}
      {arrow('Last page', ChevronsRight, totalPages, isLast)}
    </nav>
  )
}
