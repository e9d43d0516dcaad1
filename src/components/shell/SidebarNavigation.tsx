import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { classNames } from '../../utils/classNames'
import { isSameJson } from '../../utils/pickChanges'
import { MotionDiv } from '../ui/MotionDiv'
import { useScrollEdges } from '../ui/useTabMeasures'
import type { SidebarItem, SidebarSection } from './sidebarSections'

const GLIDE = { type: 'spring', damping: 30, stiffness: 350 } as const

interface SidebarNavigationProps {
  sections: SidebarSection[]
  activeTab: string
  onChoose: (item: SidebarItem) => void
}

export function SidebarNavigation({ sections, activeTab, onChoose }: SidebarNavigationProps) {
  const navigation = useRef<HTMLElement>(null)
  const itemCount = sections.flatMap(({ items }) => items).length
  const indicator = useActiveItemPosition(navigation, activeTab, itemCount)
  useScrollEdges(navigation, itemCount)
  return (
    <nav
      ref={navigation}
      aria-label="Main"
      className="relative min-h-0 flex-1 space-y-5 overflow-y-auto overscroll-contain px-3 pt-2 pb-4 data-[scroll-bottom=true]:mask-b-from-[calc(100%-3rem)] low:space-y-2 low:pb-2 short:flex-none short:overflow-visible"
    >
      {indicator && (
        <MotionDiv
          aria-hidden
          initial={false}
          animate={{ y: indicator.top, height: indicator.height }}
          transition={GLIDE}
          className="absolute top-0 left-0 w-1 rounded-r-full bg-primary"
        />
      )}
      {sections.map(({ heading, items }) => (
        <div key={heading}>
          <h2 className="px-3 pb-1.5 text-label text-muted-foreground uppercase">{heading}</h2>
          <ul className="space-y-0.5">
            {items.map((item) => (
              <li key={item.id}>
                <SidebarButton
                  item={item}
                  isActive={'tab' in item && item.tab === activeTab}
                  onClick={() => onChoose(item)}
                />
              </li>
            ))}
          </ul>
        </div>
      ))}
    </nav>
  )
}

function SidebarButton({ item, isActive, onClick }: { item: SidebarItem; isActive: boolean; onClick: () => void }) {
  return (
    <button
      type="button"
      id={item.id}
      aria-current={isActive ? 'page' : undefined}
      onClick={onClick}
      className={classNames(
        'flex min-h-11 w-full scroll-my-4 low:min-h-8 low:rounded-lg touch-manipulation items-center gap-3 rounded-xl px-3 text-left text-sm font-medium transition-colors',
        isActive ? 'bg-primary/10 text-primary' : 'text-muted-foreground hover:bg-foreground/5 hover:text-foreground',
      )}
    >
      <item.icon className="size-4.5 shrink-0" />
      <span className="truncate">{item.label}</span>
    </button>
  )
}

/** Where the current page's item lies; null while none is selected or the sidebar is hidden. */
function useActiveItemPosition(navigation: RefObject<HTMLElement | null>, activeTab: string, itemCount: number) {
  const [position, setPosition] = useState<{ top: number; height: number } | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab is another item to measure, and an item more or less moves the others.
  useLayoutEffect(() => {
    const element = navigation.current
    if (!element) return
    const measure = () => {
      const item = element.querySelector<HTMLElement>('[aria-current="page"]')
      item?.scrollIntoView?.({ block: 'nearest' })
      const measured = item?.offsetHeight ? { top: item.offsetTop, height: item.offsetHeight } : null
      setPosition((known) => (isSameJson(known, measured) ? known : measured))
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [navigation, activeTab, itemCount])

  return position
}
