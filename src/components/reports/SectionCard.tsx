import { ChevronDown } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { classNames } from '../../utils/classNames'
import type { Icon } from '../ui/icon'

interface CardHeadingProps {
  title: string
  icon: Icon
  /** A figure at the right of the title. */
  aside?: ReactNode
}

interface ReportCardProps extends CardHeadingProps {
  isOpen?: boolean
  /** Keeps short content in sight whatever the heading says. */
  isAlwaysShown?: boolean
  /** Makes the heading a button. */
  onToggle?: () => void
  className?: string | false
  children: ReactNode
}

/** The frame of everything in a report's body. */
export function ReportCard(props: ReportCardProps) {
  const { isOpen = true, isAlwaysShown = false, onToggle, className, children, ...heading } = props
  return (
    <section className={classNames('rounded-2xl border bg-card', className)}>
      <h3 className="break-after-avoid text-base font-semibold">
        {onToggle ? (
          <button
            type="button"
            aria-expanded={isOpen}
            onClick={onToggle}
            className="flex min-h-14 w-full items-center gap-3 rounded-2xl px-4 text-left transition-colors hover:bg-foreground/3 sm:px-5"
          >
            <CardHeading {...heading} />
            <ChevronDown
              className={classNames(
                'size-4 shrink-0 text-muted-foreground transition-transform print:hidden',
                isOpen && 'rotate-180',
              )}
            />
          </button>
        ) : (
          <span className="flex min-h-14 items-center gap-3 px-4 sm:px-5">
            <CardHeading {...heading} />
          </span>
        )}
      </h3>
      <Collapsible isOpen={isOpen || isAlwaysShown}>
        <div className="px-4 pb-5 sm:px-5 sm:pb-6">{children}</div>
      </Collapsible>
    </section>
  )
}

interface SectionCardProps {
  title: string
  icon: Icon
  collapsible?: boolean
  startsOpen?: boolean
  children: ReactNode
}

export function SectionCard({ collapsible = false, startsOpen = true, ...card }: SectionCardProps) {
  const [isOpen, setIsOpen] = useState(startsOpen)
  return <ReportCard {...card} isOpen={isOpen} onToggle={collapsible ? () => setIsOpen(!isOpen) : undefined} />
}

/** Closed content stays in the page, because on paper nothing is closed. */
export function Collapsible({ isOpen, children }: { isOpen: boolean; children: ReactNode }) {
  return (
    <div
      className={classNames(
        'grid transition-[grid-template-rows,opacity,visibility] duration-200 print:visible print:grid-rows-[1fr] print:opacity-100',
        isOpen ? 'grid-rows-[1fr]' : 'invisible grid-rows-[0fr] opacity-0',
      )}
    >
      <div className="min-h-0 min-w-0 overflow-hidden print:overflow-visible">{children}</div>
    </div>
  )
}

function CardHeading({ title, icon: HeadingIcon, aside }: CardHeadingProps) {
  return (
    <>
      <HeadingIcon className="size-4.5 shrink-0 text-primary" />
      <span className="flex min-w-0 flex-1 flex-wrap items-baseline justify-between gap-x-3">
        <span className="min-w-0 wrap-anywhere">{title}</span>
        {aside && <span className="font-mono text-sm font-normal text-muted-foreground">{aside}</span>}
      </span>
    </>
  )
}
