import { Ellipsis, FileText, House, Menu, TriangleAlert } from 'lucide-react'
import { vibrateMenu } from '../../services/haptics'
import type { AdminTab } from '../../types/navigation'
import { type BottomTab, BottomTabs } from '../ui/BottomTabs'
import { IconButton } from '../ui/Button'
import { useIncidentBadge } from './useIncidentBadge'

export const ADMIN_TITLES: Record<AdminTab, string> = {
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

const BOTTOM_TABS: BottomTab[] = [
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
      <p className="truncate font-semibold">{ADMIN_TITLES[activeTab]}</p>
    </header>
  )
}

interface AdminBottomNavigationProps {
  activeTab: AdminTab
  organizationId: string | undefined
  switchTab: (tab: AdminTab) => void
}

export function AdminBottomNavigation({ activeTab, organizationId, switchTab }: AdminBottomNavigationProps) {
  const incidentCount = useIncidentBadge(organizationId)
  // The room of the missing bar's lower edge: alerts must not stick to the screen's, nor lie under the home bar.
  if (activeTab === 'agent') return <div className="h-[max(0.5rem,var(--spacing-safe-bottom))] shrink-0 xl:hidden" />
  return (
    <BottomTabs
      label="Quick access"
      idPrefix="admin-mobile-nav-"
      tabs={BOTTOM_TABS.map((tab) => (tab.id === 'incidents' ? { ...tab, count: incidentCount } : tab))}
      value={activeTab}
      onChange={(id) => switchTab(id as AdminTab)}
      className="xl:hidden"
    />
  )
}
