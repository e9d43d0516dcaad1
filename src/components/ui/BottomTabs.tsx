import { classNames } from '../../utils/classNames'
import type { Icon } from './icon'

export interface BottomTab {
  id: string
  label: string
  icon: Icon
  /** Unseen entries behind the tab; nothing is drawn for 0. */
  count?: number
  /** Draws a red dot; the text says why to people who do not see it. */
  alert?: string
}

interface BottomTabsProps {
  tabs: BottomTab[]
  value: string
  onChange: (id: string) => void
  /** Tells this navigation from others on the page. */
  label?: string
  /** Each button's element id is this and the tab's id, for tours that point at them. */
  idPrefix?: string
  className?: string
}

/**
 * The main places of an app on a phone. As the last child of a column or of a scrolling page
 * it stays at the bottom and leaves its own room, so the content needs no margin for it.
 */
export function BottomTabs({ tabs, value, onChange, label = 'Main', idPrefix, className }: BottomTabsProps) {
  return (
    <nav
      aria-label={label}
      className={classNames(
        'pointer-events-none sticky bottom-0 z-bar mt-auto shrink-0 px-3 pt-2 pb-[max(0.5rem,var(--spacing-safe-bottom))]',
        className,
      )}
    >
      <ul className="pointer-events-auto mx-auto flex max-w-md rounded-2xl border bg-raised p-1 shadow-raised">
        {tabs.map((tab) => (
          <li key={tab.id} className="min-w-0 flex-1">
            <TabButton
              tab={tab}
              isSelected={tab.id === value}
              elementId={idPrefix && `${idPrefix}${tab.id}`}
              onSelect={() => {
                navigator.vibrate?.(10)
                onChange(tab.id)
              }}
            />
          </li>
        ))}
      </ul>
    </nav>
  )
}

interface TabButtonProps {
  tab: BottomTab
  isSelected: boolean
  elementId: string | undefined
  onSelect: () => void
}

function TabButton({ tab, isSelected, elementId, onSelect }: TabButtonProps) {
  const { icon: TabIcon, label, count = 0, alert } = tab
  return (
    <button
      type="button"
      id={elementId}
      aria-current={isSelected ? 'page' : undefined}
      onClick={onSelect}
      className={classNames(
        'flex h-13 w-full touch-manipulation flex-col items-center justify-center gap-1 rounded-xl text-xs enlarged:text-2xs font-semibold -outline-offset-2 transition-colors',
        isSelected ? 'bg-primary/10 text-primary' : 'text-muted-foreground hover:text-foreground',
      )}
    >
      <span className="relative">
        <TabIcon className="size-5" />
        {count > 0 && (
          <span className="absolute -top-1.5 left-3 grid h-4 min-w-4 place-items-center rounded-full bg-destructive-strong px-1 font-mono text-2xs leading-none font-bold text-white ring-2 ring-raised">
            {count > 99 ? '99+' : count}
          </span>
        )}
        {alert && !count && (
          <span className="absolute -top-0.5 -right-1 size-2 rounded-full bg-destructive-strong ring-2 ring-raised" />
        )}
      </span>
      <span className="max-w-full truncate px-0.5">{label}</span>
      {alert && <span className="sr-only">{alert}</span>}
    </button>
  )
}
