import { SlidersHorizontal } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { useMediaQuery } from '../../controllers/useMediaQuery'
import { classNames } from '../../utils/classNames'
import { Button } from './Button'
import { SearchInput } from './SearchInput'
import { Sheet } from './Sheet'

interface FilterBarProps {
  search?: string
  onSearch?: (text: string) => void
  /** Also names the search field. */
  searchPlaceholder?: string
  /** `Select`, `DateField`, `DateRangeField`, `Toggle`: in the bar, on phones in a panel behind one button. */
  children?: ReactNode
  /** The list's own button, beside the search. */
  action?: ReactNode
  /** How many of the filters narrow the list now. */
  activeCount?: number
  /** Empties the filters and the search. */
  onClear: () => void
  clearLabel?: string
  /** What is left of the list: "214 entries". */
  count?: string
  /** The same for screen readers alone, where the list itself shows it; null while it is not known. */
  foundCount?: number | null
  /** The list stands beside something else, so that tablets and low laptops have no room for the filters either. */
  isInPane?: boolean
  className?: string
}

/** Narrows a list: search, filters, what is left, and the way back to everything. */
export function FilterBar({
  search = '',
  onSearch,
  searchPlaceholder,
  children,
  action,
  activeCount = 0,
  onClear,
  clearLabel = 'Clear',
  count,
  foundCount,
  isInPane = false,
  className,
}: FilterBarProps) {
  const isNarrow = useMediaQuery(isInPane ? '(width < 80rem), (height < 44rem)' : '(width < 48rem)')
  const [isOpen, setIsOpen] = useState(false)
  const isNarrowed = activeCount > 0 || search !== ''
  const bar = useRef<HTMLElement>(null)

  function clear() {
    onClear()
    // The button goes with what it has cleared.
    bar.current?.querySelector<HTMLElement>('input, button')?.focus()
  }

  return (
    <search
      ref={bar}
      className={classNames('flex w-full min-w-0 flex-wrap items-center gap-2', isNarrow && '@container', className)}
    >
      {onSearch && (
        <SearchInput
          value={search}
          onChange={onSearch}
          placeholder={searchPlaceholder}
          className={classNames('flex-1', isNarrow ? 'min-w-32' : 'min-w-52', !isNarrow && !isInPane && 'max-w-80')}
        />
      )}
      {children && isNarrow && (
        <Button
          icon={SlidersHorizontal}
          aria-haspopup="dialog"
          aria-label={activeCount > 0 ? `Filters, ${activeCount} in force` : 'Filters'}
          onClick={() => setIsOpen(true)}
        >
          {activeCount > 0 ? activeCount : <span className="@max-2xs:hidden">Filters</span>}
        </Button>
      )}
      {action}
      {!isNarrow && children}
      <div
        className={classNames(
          'ml-auto flex items-center gap-2 empty:hidden has-[>:empty:only-child]:sr-only',
          isNarrow && 'w-full justify-between not-has-[button]:sr-only',
        )}
      >
        {count !== undefined && (
          <span role="status" className="text-sm whitespace-nowrap text-muted-foreground">
            {count}
          </span>
        )}
        {/* There a line of its own, which would push the list away under whoever types; the search has its own cross. */}
        {(isNarrow ? activeCount > 0 : isNarrowed) && (
          <Button
            variant="ghost"
            size="sm"
            onClick={clear}
            className={classNames('-mr-3 ml-auto', isNarrow && '-my-2')}
          >
            {clearLabel}
          </Button>
        )}
      </div>
      {foundCount !== undefined && (
        <span role="status" className="sr-only">
          {isNarrowed && foundCount !== null && `${foundCount} found`}
        </span>
      )}
      {isNarrow && (
        <Sheet
          isOpen={isOpen}
          onClose={() => setIsOpen(false)}
          title="Filters"
          footer={
            <>
              <Button variant="ghost" disabled={activeCount === 0} onClick={onClear}>
                {clearLabel}
              </Button>
              <Button variant="primary" onClick={() => setIsOpen(false)}>
                {count ? `Show ${count}` : 'Done'}
              </Button>
            </>
          }
        >
          <div className="flex flex-col gap-4 *:w-full!">{children}</div>
        </Sheet>
      )}
    </search>
  )
}
