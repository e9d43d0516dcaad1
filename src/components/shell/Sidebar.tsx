import { LogOut, Navigation, Radio, X } from 'lucide-react'
import { useRef } from 'react'
import { LOGO_PATH } from '../../config/constants'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { classNames } from '../../utils/classNames'
import { isAdministrator } from '../../utils/roles'
import { Avatar, ThemeToggle } from '../ui/Avatar'
import { Button, IconButton } from '../ui/Button'
import { Logo } from '../ui/Logo'
import { SidebarNavigation } from './SidebarNavigation'
import { getCommandSections, OFFICER_SECTIONS, type SidebarItem } from './sidebarSections'
import { useDrawerFocus } from './useDrawerFocus'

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
  const { user, forceGuardMode = false, isMobileOpen = false, onMobileClose } = props
  const mayCommand = isAdministrator(user)
  const isCommandMode = mayCommand && !forceGuardMode
  const drawer = useRef<HTMLElement>(null)
  useDrawerFocus(drawer, isMobileOpen, onMobileClose)
  const commandSections = () =>
    getCommandSections({ ...props, onEnterSuperAdmin: props.isSuperAdmin ? props.onEnterSuperAdmin : undefined })

  function choose(item: SidebarItem) {
    if ('tab' in item) props.setActiveTab(item.tab)
    else item.run()
    onMobileClose?.()
  }

  return (
    <>
      {isMobileOpen && onMobileClose && (
        <button
          type="button"
          tabIndex={-1}
          aria-hidden
          onMouseDown={(event) => event.preventDefault()}
          onClick={onMobileClose}
          className="fixed inset-0 z-drawer animate-fade-in cursor-default bg-black/60 backdrop-blur-sm xl:hidden"
        />
      )}
      <aside
        ref={drawer}
        tabIndex={-1}
        className={classNames(
          'flex-col border-r bg-card outline-none pt-safe-top pb-safe-bottom pl-safe-left xl:flex xl:h-full xl:w-64 xl:shrink-0',
          // A phone on its side has no room for a menu that scrolls between fixed ends.
          'short:overflow-y-auto',
          'max-xl:fixed max-xl:inset-y-0 max-xl:left-0 max-xl:z-drawer max-xl:w-72 max-xl:max-w-[85vw] max-xl:shadow-raised',
          isMobileOpen
            ? 'flex max-xl:transition-transform max-xl:duration-200 max-xl:starting:-translate-x-full'
            : 'hidden',
        )}
      >
        <header className="flex items-center gap-3 px-3 py-4">
          <span className="grid size-11 shrink-0 place-items-center rounded-xl border bg-background">
            <Logo imageUrl={LOGO_PATH} className="size-7" />
          </span>
          <div className="min-w-0 flex-1">
            <p className="truncate text-sm font-bold tracking-wider uppercase">Tarvoxen Quarn</p>
            <p className="truncate text-label text-primary">
              {isCommandMode ? 'COMMAND' : mayCommand ? 'PATROL' : 'OPS'}
            </p>
          </div>
          {onMobileClose && <IconButton icon={X} label="Close menu" onClick={onMobileClose} className="xl:hidden" />}
        </header>
        <ProfileCard user={user} detail={props.organization?.name || ROLE_LABELS[user.role]} />
        <SidebarNavigation
          sections={mayCommand ? commandSections() : OFFICER_SECTIONS}
          activeTab={props.activeTab}
          onChoose={choose}
        />
        <footer className="border-t p-3">
          {isCommandMode && <DeploymentButton {...props} />}
          <p className="flex items-center gap-2 pb-3 font-mono text-xs text-muted-foreground">
            System_Ctrl
            <span className="ml-auto size-1.5 animate-pulse rounded-full bg-success" />
            <span className="text-success">Stable</span>
          </p>
          <div className="flex flex-wrap items-center gap-2">
            <ThemeToggle />
            <Button
              icon={LogOut}
              className="h-13 flex-1"
              onClick={() => {
                props.onLogout()
                onMobileClose?.()
              }}
            >
              Sever Link
            </Button>
          </div>
        </footer>
      </aside>
    </>
  )
}

function ProfileCard({ user, detail }: { user: User; detail: string }) {
  return (
    <div className="mx-3 mb-2 flex items-center gap-3 rounded-xl border bg-background p-3">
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
      variant="primary"
      id={isResuming ? 'btn-resume-patrol' : 'btn-enter-patrol'}
      icon={isResuming ? Radio : Navigation}
      onClick={() => run()}
      className="mb-3 min-h-13 w-full whitespace-normal"
    >
      {isResuming ? (
        <span className="min-w-0 text-left leading-tight">
          Resume Duty
          <span className="block truncate text-xs font-normal">{activeSite?.name}</span>
        </span>
      ) : (
        'Initiate Deployment'
      )}
    </Button>
  )
}
