import { type KeyboardEvent, memo, type ReactNode, useRef } from 'react'
import { classNames } from '../../utils/classNames'
import type { Icon } from './icon'
import { MotionDiv } from './MotionDiv'
import { useScrollEdges, useTabIndicator } from './useTabMeasures'

export interface TabOption {
  id: string
  label: string
  icon?: Icon
  /** A text where not all are counted. */
  count?: number | string
}

interface TabGroupProps {
  options: TabOption[]
  value: string
  onChange: (id: string) => void
  variant?: 'pill' | 'underline'
  scrollable?: boolean
  fullWidth?: boolean
  className?: string
}

const GLIDE = { type: 'spring', damping: 28, stiffness: 350 } as const

export const TabGroup = memo(function TabGroup({
  options,
  value,
  onChange,
  variant = 'pill',
  scrollable = false,
  fullWidth = true,
  className,
}: TabGroupProps) {
  const list = useRef<HTMLDivElement>(null)
  const indicator = useTabIndicator(list, value, options.length)
  const isPill = variant === 'pill'
  const isInTray = isPill && scrollable
  // Tab stops at the selected tab only; the arrows go on from there.
  const tabStop = options.some((option) => option.id === value) ? value : options[0]?.id

  function moveFocus(event: KeyboardEvent) {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    const tabs = [...(list.current?.querySelectorAll<HTMLElement>('[role="tab"]') ?? [])]
    const position = tabs.indexOf(event.target as HTMLElement)
    if (!step || position < 0) return
    event.preventDefault()
    tabs.at((position + step) % tabs.length)?.focus()
  }

  const tabs = (
    <div
      ref={list}
      role="tablist"
      onKeyDown={moveFocus}
      className={classNames(
        'relative flex',
        // Clipped, since the gliding indicator shoots over its aim and would make the tray scroll.
        isPill ? 'overflow-clip rounded-xl border bg-muted/60 p-1' : 'border-b',
        isInTray && classNames('w-max', fullWidth && 'min-w-full'),
        !isPill && scrollable && 'scrollbar-hide overflow-x-auto',
        !fullWidth && 'w-fit',
        !isInTray && className,
      )}
    >
      {indicator && (
        <MotionDiv
          aria-hidden
          initial={false}
          animate={{ x: indicator.left, width: indicator.width }}
          transition={GLIDE}
          className={classNames(
            'absolute left-0',
            isPill ? 'inset-y-1 rounded-lg bg-primary/10 dark:bg-primary/15' : 'bottom-0 h-0.5 rounded-full bg-primary',
          )}
        />
      )}
      {options.map((option) => (
        <Tab
          key={option.id}
          option={option}
          isSelected={option.id === value}
          isTabStop={option.id === tabStop}
          look={classNames(
            scrollable ? 'shrink-0' : 'min-w-0',
            fullWidth && (scrollable ? 'grow' : 'flex-1'),
            isPill ? 'rounded-lg' : 'border-b-2 border-transparent',
          )}
          selectedLook={isPill ? 'text-primary' : 'border-primary! bg-primary/5 text-primary'}
          onSelect={() => onChange(option.id)}
        />
      ))}
    </div>
  )
  return isInTray ? (
    <ScrollingTray tabCount={options.length} className={className}>
      {tabs}
    </ScrollingTray>
  ) : (
    tabs
  )
})

interface TabProps {
  option: TabOption
  isSelected: boolean
  isTabStop: boolean
  look: string
  selectedLook: string
  onSelect: () => void
}

function Tab({ option, isSelected, isTabStop, look, selectedLook, onSelect }: TabProps) {
  const { icon: TabIcon, count } = option
  return (
    <button
      type="button"
      role="tab"
      data-tab-id={option.id}
      aria-selected={isSelected}
      tabIndex={isTabStop ? 0 : -1}
      onClick={onSelect}
      className={classNames(
        'relative flex min-h-11 touch-manipulation items-center justify-center gap-1.5 px-2.5 text-sm enlarged:text-xs enlarged:px-1.5 font-semibold -outline-offset-2 transition-colors sm:gap-2 sm:px-4',
        look,
        isSelected ? selectedLook : 'text-muted-foreground hover:text-foreground',
      )}
    >
      {TabIcon && <TabIcon className="size-3.5 shrink-0 max-[23rem]:hidden" />}
      <span className="truncate">{option.label}</span>
      {count !== undefined && (
        <span className="rounded-md border border-current/30 px-1.5 py-0.5 font-mono text-xs leading-none">
          {count}
        </span>
      )}
    </button>
  )
}

function ScrollingTray({
  tabCount,
  className,
  children,
}: {
  tabCount: number
  className?: string
  children: ReactNode
}) {
  const tray = useRef<HTMLDivElement>(null)
  useScrollEdges(tray, tabCount)
  return (
    <div className={classNames('min-w-0', className)}>
      <div
        ref={tray}
        className="scrollbar-hide overflow-x-auto rounded-xl data-[scroll-left=true]:mask-l-from-[calc(100%-2.5rem)] data-[scroll-right=true]:mask-r-from-[calc(100%-2.5rem)]"
      >
        {children}
      </div>
    </div>
  )
}
