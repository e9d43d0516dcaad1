import { LogOut, Navigation, Radio } from 'lucide-react'
import { useMediaQuery } from '../../controllers/useMediaQuery'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { isAdministrator } from '../../utils/roles'
import { Avatar, ThemeToggle } from '../ui/Avatar'
import { Button } from '../ui/Button'
import { SidebarFrame } from './SidebarFrame'
import { SidebarNavigation } from './SidebarNavigation'
import { getCommandSections, getOfficerSections, type SidebarItem } from './sidebarSections'

const ROLE_LABELS = { SUPER_ADMIN: 'Super Admin', ADMIN: 'Admin', GUARD: 'Guard' }

export interface SidebarProps {
  user: User
  activeTab: string
  setActiveTab: (tab: string) => void
  onLogout: () => unknown
  onEnterPatrol?: () => void
  onResumePatrol?: () => void
  activeSite?: Site | null
  /** The sidebar stands inside the patrol screen. */
  forceGuardMode?: boolean
  /** On small screens it is a drawer. */
  isMobileOpen?: boolean
  onMobileClose?: () => void
  isSuperAdmin: boolean
  onEnterSuperAdmin?: () => void
  onOpenFeedback?: () => void
  organization?: { name: string }
}

/** The main menu: a column beside the screen, and a drawer over it where there is no room for one. */
export function Sidebar(props: SidebarProps) {
  const isDrawer = useMediaQuery('(width < 80rem)')
  return isDrawer && !props.isMobileOpen ? null : <Menu {...props} />
}

function Menu(props: SidebarProps) {
  const { user, forceGuardMode = false, isMobileOpen = false, onMobileClose } = props
  const mayCommand = isAdministrator(user)
  const isCommandMode = mayCommand && !forceGuardMode
  const getSections = mayCommand ? getCommandSections : getOfficerSections

  function choose(item: SidebarItem) {
    if ('tab' in item) props.setActiveTab(item.tab)
    else item.run()
    onMobileClose?.()
  }

  return (
    <SidebarFrame
      subtitle={isCommandMode ? 'COMMAND' : mayCommand ? 'PATROL' : 'OPS'}
      isMobileOpen={isMobileOpen}
      onMobileClose={onMobileClose}
    >
      <ProfileCard user={user} detail={props.organization?.name || ROLE_LABELS[user.role]} />
      <SidebarNavigation
        sections={getSections({
          ...props,
          onEnterSuperAdmin: props.isSuperAdmin ? props.onEnterSuperAdmin : undefined,
        })}
        activeTab={props.activeTab}
        onChoose={choose}
      />
      <footer className="border-t p-3 low:p-2">
        {isCommandMode && <DeploymentButton {...props} />}
        <p className="flex items-center gap-2 pb-3 font-mono text-xs text-muted-foreground low:pb-1.5">
          System_Ctrl
          <span className="ml-auto size-1.5 animate-pulse rounded-full bg-success" />
          <span className="text-success">Stable</span>
        </p>
        <div className="flex flex-wrap items-center gap-2">
          <ThemeToggle />
          <Button
            icon={LogOut}
            className="h-13 flex-1 low:h-11"
            onClick={() => {
              props.onLogout()
              onMobileClose?.()
            }}
          >
            Sever Link
          </Button>
        </div>
      </footer>
    </SidebarFrame>
  )
}

function ProfileCard({ user, detail }: { user: User; detail: string }) {
  return (
    <div className="mx-3 mb-2 flex items-center gap-3 rounded-xl border bg-background p-3 low:p-1.5">
      <div className="relative">
        <Avatar src={user.avatar} name={user.name} size={44} rounded="xl" />
        <span className="absolute -right-0.5 -bottom-0.5 size-3 rounded-full border-2 border-background bg-success" />
      </div>
      <div className="min-w-0">
        <p className="truncate text-sm font-semibold uppercase">{user.name}</p>
        <p className="truncate text-sm text-muted-foreground">{detail}</p>
      </div>
    </div>
  )
}

function DeploymentButton({ activeSite, onResumePatrol, onEnterPatrol }: SidebarProps) {
  const isResuming = Boolean(activeSite && onResumePatrol)
  const run = isResuming ? onResumePatrol : onEnterPatrol
  if (!run) return null
  return (
    <Button
      variant="outline"
      id={isResuming ? 'btn-resume-patrol' : 'btn-enter-patrol'}
      icon={isResuming ? Radio : Navigation}
      onClick={() => run()}
      className="mb-3 min-h-13 w-full whitespace-normal low:mb-2 low:min-h-11"
    >
      {isResuming ? (
        <span className="min-w-0 text-left leading-tight">
          Resume Duty
          <span className="block truncate text-xs font-normal tracking-normal normal-case">{activeSite?.name}</span>
        </span>
      ) : (
        'Initiate Deployment'
      )}
    </Button>
  )
}
