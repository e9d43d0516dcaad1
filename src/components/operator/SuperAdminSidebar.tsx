import { LogOut, Undo2 } from 'lucide-react'
import { classNames } from '../../utils/classNames'
import { SidebarFrame } from '../shell/SidebarFrame'
import { Avatar, ThemeToggle } from '../ui/Avatar'
import { Button } from '../ui/Button'
import { SUPER_ADMIN_TABS, type SuperAdminTab } from './consoleTabs'

interface SuperAdminSidebarProps {
  userEmail: string
  activeTab: SuperAdminTab
  setActiveTab: (tab: SuperAdminTab) => void
  onLogout: () => void
  onExitSuperAdmin: () => void
  isMobileOpen?: boolean
  onMobileClose: () => void
}

export function SuperAdminSidebar({
  userEmail,
  activeTab,
  setActiveTab,
  onLogout,
  onExitSuperAdmin,
  isMobileOpen = false,
  onMobileClose,
}: SuperAdminSidebarProps) {
  return (
    <SidebarFrame subtitle="SUPER ADMIN" isMobileOpen={isMobileOpen} onMobileClose={onMobileClose}>
      <div className="mx-3 mb-2 flex items-center gap-3 rounded-xl border bg-background p-3">
        <Avatar name={userEmail} size={40} />
        <div className="min-w-0">
          <p className="truncate text-sm font-semibold uppercase">{userEmail.split('@')[0]}</p>
          <p className="text-sm text-muted-foreground">Operator</p>
        </div>
      </div>
      <nav aria-label="Console" className="flex min-h-0 flex-1 flex-col gap-1 overflow-y-auto px-3 py-2">
        {SUPER_ADMIN_TABS.map(({ id, label, icon: TabIcon }) => (
          <button
            key={id}
            type="button"
            aria-current={id === activeTab ? 'page' : undefined}
            onClick={() => {
              setActiveTab(id)
              onMobileClose()
            }}
            className={classNames(
              'flex min-h-11 shrink-0 items-center gap-3 rounded-xl px-3 text-left text-sm font-medium transition-colors',
              id === activeTab
                ? 'bg-primary/10 text-primary'
                : 'text-muted-foreground hover:bg-foreground/5 hover:text-foreground',
            )}
          >
            <TabIcon className="size-5 shrink-0" />
            {label}
          </button>
        ))}
      </nav>
      <footer className="flex flex-col gap-2 border-t p-3">
        <Button icon={Undo2} onClick={onExitSuperAdmin}>
          Exit Command
        </Button>
        <div className="flex gap-2">
          <ThemeToggle />
          <Button icon={LogOut} onClick={onLogout} className="h-13 flex-1">
            Logout
          </Button>
        </div>
      </footer>
    </SidebarFrame>
  )
}
