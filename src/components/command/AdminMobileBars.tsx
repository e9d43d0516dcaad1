import { Ellipsis, FileText, House, Menu, TriangleAlert } from 'lucide-react'
import { vibrateMenu, vibrateTab } from '../../services/haptics'
import type { AdminTab } from '../../types/navigation'
import { classNames } from '../../utils/classNames'
import { IconButton } from '../ui/Button'
import type { Icon } from '../ui/icon'

const TITLES: Record<AdminTab, string> = {
  command: 'Command Center',
  live: 'Live Operations',
  reports: 'Reports',
  incidents: 'Incidents',
  personnel: 'Guards',
  sites: 'Sites',
  settings: 'Settings',
  agent: 'AI Agent',
  analytics: 'Analytics',
}

const BOTTOM_TABS: { id: AdminTab; label: string; icon: Icon }[] = [
  { id: 'command', label: 'Home', icon: House },
  { id: 'incidents', label: 'Incidents', icon: TriangleAlert },
  { id: 'reports', label: 'Reports', icon: FileText },
  { id: 'settings', label: 'More', icon: Ellipsis },
]

// The guided tour points at the ids of both bars.

export function AdminMobileHeader({ activeTab, onOpenMenu }: { activeTab: AdminTab; onOpenMenu: () => void }) {
  return (
    <header className="flex shrink-0 items-center gap-2 border-b bg-background px-2 pt-safe-top xl:hidden">
      <IconButton
        id="admin-mobile-menu-button"
        icon={Menu}
        label="Open menu"
        className="my-1.5"
        onClick={() => {
          vibrateMenu()
          onOpenMenu()
        }}
      />
      <p className="truncate font-semibold">{TITLES[activeTab]}</p>
    </header>
  )
}

interface AdminBottomNavigationProps {
  activeTab: AdminTab
  incidentCount: number
  switchTab: (tab: AdminTab) => void
}

export function AdminBottomNavigation({ activeTab, incidentCount, switchTab }: AdminBottomNavigationProps) {
  return (
    <nav
      aria-label="Quick access"
      className="flex shrink-0 border-t bg-card pr-safe-right pb-safe-bottom pl-safe-left xl:hidden"
    >
      {BOTTOM_TABS.map(({ id, label, icon: TabIcon }) => (
        <button
          key={id}
          id={`admin-mobile-nav-${id}`}
          type="button"
          aria-current={id === activeTab ? 'page' : undefined}
          onClick={() => {
            vibrateTab()
            switchTab(id)
          }}
          className={classNames(
            'relative flex min-h-14 flex-1 touch-manipulation flex-col items-center justify-center gap-1 text-xs font-medium -outline-offset-2',
            id === activeTab ? 'text-primary' : 'text-muted-foreground',
          )}
        >
          <TabIcon className="size-5" />
          {label}
          {id === 'incidents' && incidentCount > 0 && (
            <span className="absolute top-1 left-1/2 ml-2 rounded-full bg-destructive-strong px-1.5 font-mono text-xs text-white">
              {incidentCount > 99 ? '99+' : incidentCount}
            </span>
          )}
        </button>
      ))}
    </nav>
  )
}
