import { ChevronDown } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import { classNames } from '../../utils/classNames'
import type { Icon } from './icon'

interface CollapsibleProps {
  title: ReactNode
  icon?: Icon
  /** At the right of the title, also while closed: a count, a `Badge`. */
  trailing?: ReactNode
  startsOpen?: boolean
  /** With `onToggle`: the screen holds whether it is open. */
  isOpen?: boolean
  onToggle?: (isOpen: boolean) => void
  /** Exists only while it is open. */
  children: ReactNode
  className?: string
}

/** A section that opens below its title. */
export function Collapsible(props: CollapsibleProps) {
  const { title, icon: TitleIcon, trailing, startsOpen = false, onToggle, children, className } = props
  const [isOpenHere, setIsOpenHere] = useState(startsOpen)
  const isOpen = props.isOpen ?? isOpenHere
  const contentId = useId()

  function toggle() {
    setIsOpenHere(!isOpen)
    onToggle?.(!isOpen)
  }

  return (
    <section className={className}>
      <h3>
        <button
          type="button"
          aria-expanded={isOpen}
          aria-controls={isOpen ? contentId : undefined}
          onClick={toggle}
          className="flex min-h-11 w-full items-center gap-2 rounded-lg py-2 text-left text-sm font-semibold hover:text-primary"
        >
          {TitleIcon && <TitleIcon className="size-4 shrink-0 text-muted-foreground" />}
          <span className="min-w-0 flex-1 wrap-anywhere">{title}</span>
          {trailing && <span className="font-normal text-muted-foreground">{trailing}</span>}
          <ChevronDown
            className={classNames('size-4 shrink-0 text-muted-foreground transition-transform', isOpen && 'rotate-180')}
          />
        </button>
      </h3>
      {isOpen && (
        <div id={contentId} className="animate-fade-in pt-1 pb-3">
          {children}
        </div>
      )}
    </section>
  )
}
