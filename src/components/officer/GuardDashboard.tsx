import { Clock, FileText, House, IdCard, Menu, Settings, ShieldCheck } from 'lucide-react'
import { Suspense, useState } from 'react'
import { useLinkState } from '../../controllers/useLinkState'
import { useLocationBootstrap } from '../../controllers/useLocationBootstrap'
import { useNow } from '../../controllers/useNow'
import { useAuth } from '../../providers/AuthProvider'
import { ToastPlace } from '../../providers/ToastContainer'
import type { GuardDashboardTab } from '../../types/guardDashboard'
import type { Site } from '../../types/site'
import type { UpdateUser, User } from '../../types/user'
import { readTime } from '../../utils/clock'
import { getHomeCardStatus } from '../../utils/guardCard'
import { ConnectivityStrip } from '../patrol/ConnectivityStrip'
import { UnsentCallNotice } from '../patrol/UnsentCallNotice'
import { Sidebar } from '../shell/Sidebar'
import { AnimatePresence } from '../ui/AnimatePresence'
import { BottomTabs } from '../ui/BottomTabs'
import { IconButton } from '../ui/Button'
import { LoadingState, OpeningState } from '../ui/LoadingState'
import { lazyWithRetryNamed } from '../ui/lazyWithRetry'
import { PageTransition, PageTransitionGroup } from '../ui/PageTransition'
import { GuardWelcomeScreen } from './home/GuardWelcomeScreen'
import { LivePatrolBanner } from './home/LivePatrolBanner'
import { OperationsOverview } from './home/OperationsOverview'
import { useDashboardFigures } from './home/useDashboardFigures'
import { useDashboardTab } from './home/useDashboardTab'
import { useStalePatrol } from './home/useStalePatrol'
import { useWelcome } from './home/useWelcome'

const ShiftLogTab = lazyWithRetryNamed(() => import('./ShiftLogTab'), 'ShiftLogTab')
const MyReportsView = lazyWithRetryNamed(() => import('./MyReportsView'), 'MyReportsView')
const UserProfile = lazyWithRetryNamed(() => import('../profile/UserProfile'), 'UserProfile')
const GuardSettingsView = lazyWithRetryNamed(() => import('./GuardSettingsView'), 'GuardSettingsView')
const GuardCardWizard = lazyWithRetryNamed(() => import('../profile/card/GuardCardWizard'), 'GuardCardWizard')

const TABS: { id: GuardDashboardTab; label: string; icon: typeof House }[] = [
  { id: 'overview', label: 'Ops', icon: House },
  { id: 'shifts', label: 'Shifts', icon: Clock },
  { id: 'reports', label: 'Reports', icon: FileText },
  { id: 'credentials', label: 'Profile', icon: IdCard },
  { id: 'settings', label: 'More', icon: Settings },
]

interface GuardDashboardProps {
  user: User
  onStartPatrol: () => void
  onLogout: () => Promise<void>
  onUpdateUser: UpdateUser
  activeSite: Site | null
  onResumePatrol?: () => void
  /** Only for administrators, who have another home to return to. */
  onExitPatrolMode?: () => void
  isSuperAdmin: boolean
  onEnterSuperAdmin: () => void
  shiftStartTime: number | null
}

/** The officer's home between patrols. */
export function GuardDashboard(props: GuardDashboardProps) {
  // Somebody else may sign in without the home being closed: nothing of it is theirs.
  return <Home key={props.user.id} {...props} />
}

function Home(props: GuardDashboardProps) {
  const { user, activeSite, onResumePatrol, onUpdateUser, onLogout } = props
  const { dbConnected } = useAuth()
  const { tab, setTab, menuKey, chooseFromMenu } = useDashboardTab(user)
  const figures = useDashboardFigures(user, activeSite?.id)
  const { stats, serverStatus, isLoading, organizationName } = figures
  const welcome = useWelcome(user, isLoading ? null : (stats?.totalShifts ?? null))
  const [isMenuOpen, setIsMenuOpen] = useState(false)
  const [isWizardOpen, setIsWizardOpen] = useState(false)
  const [openedAt] = useState(readTime)

  useStalePatrol(user.id, activeSite?.id, serverStatus)
  useLocationBootstrap()

  const cardStatus = dbConnected ? getHomeCardStatus(user.guardCard) : 'ACTIVE'
  const isPatrolLive = activeSite !== null
  const openWizard = () => setIsWizardOpen(true)

  return (
    <>
      <div inert={welcome.isScreenShown} className="flex h-full bg-background">
        <Sidebar
          user={user}
          activeTab={menuKey}
          setActiveTab={chooseFromMenu}
          onLogout={onLogout}
          isMobileOpen={isMenuOpen}
          onMobileClose={() => setIsMenuOpen(false)}
          isSuperAdmin={props.isSuperAdmin}
          onEnterSuperAdmin={props.onEnterSuperAdmin}
          organization={organizationName ? { name: organizationName } : undefined}
        />
        <div className="flex min-w-0 flex-1 flex-col">
          <HomeHeader onOpenMenu={() => setIsMenuOpen(true)} />
          <HomeLink userId={user.id} />
          <UnsentCallNotice />
          {activeSite && onResumePatrol && (
            <LivePatrolBanner
              siteName={activeSite.name}
              startTime={props.shiftStartTime ?? openedAt}
              onResume={onResumePatrol}
            />
          )}
          <PageTransitionGroup>
            <PageTransition key={tab} label={TABS.find(({ id }) => id === tab)?.label} className="min-h-0 flex-1">
              {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a text without any control must scroll by keyboard too. */}
              <main tabIndex={0} className="size-full overflow-y-auto -outline-offset-2">
                <div className="mx-auto w-full max-w-6xl px-page py-4 sm:py-6">
                  <Suspense fallback={<LoadingState />}>
                    {tab === 'overview' && (
                      <OperationsOverview
                        user={user}
                        figures={figures}
                        cardStatus={cardStatus}
                        isPatrolLive={isPatrolLive}
                        welcome={welcome}
                        onStartPatrol={props.onStartPatrol}
                        onOpenWizard={openWizard}
                        onShowProfile={() => setTab('credentials')}
                      />
                    )}
                    {tab === 'shifts' && <ShiftLogTab user={user} />}
                    {tab === 'reports' && <MyReportsView user={user} />}
                    {tab === 'credentials' && <UserProfile user={user} onUpdateUser={onUpdateUser} />}
                    {tab === 'settings' && <GuardSettingsView user={user} onLogout={onLogout} />}
                  </Suspense>
                </div>
              </main>
            </PageTransition>
          </PageTransitionGroup>
          <ToastPlace />
          <BottomTabs
            tabs={TABS.map((item) =>
              item.id === 'credentials' && cardStatus === 'EXPIRED' ? { ...item, alert: 'Guard card expired' } : item,
            )}
            value={tab}
            onChange={(id) => setTab(id as GuardDashboardTab)}
            className="xl:hidden"
          />
        </div>
      </div>
      {isWizardOpen && (
        <Suspense fallback={<OpeningState />}>
          <GuardCardWizard isOpen onClose={() => setIsWizardOpen(false)} user={user} onUpdateUser={onUpdateUser} />
        </Suspense>
      )}
      <AnimatePresence>
        {welcome.isScreenShown && (
          <GuardWelcomeScreen
            key="welcome"
            user={user}
            onUpdateUser={onUpdateUser}
            onBeginSetup={() => {
              welcome.closeScreen()
              openWizard()
            }}
          />
        )}
      </AnimatePresence>
    </>
  )
}

/** Apart from the home, which a probe every few seconds must not draw anew. */
function HomeLink({ userId }: { userId: string }) {
  return <ConnectivityStrip {...useLinkState(userId)} />
}

function HomeHeader({ onOpenMenu }: { onOpenMenu: () => void }) {
  const now = useNow()
  return (
    <header className="shrink-0 border-b bg-background px-page pt-safe-top">
      <div className="flex min-h-13 items-center gap-3">
        <IconButton
          icon={Menu}
          label="Toggle menu"
          onClick={() => {
            navigator.vibrate?.(5)
            onOpenMenu()
          }}
          className="-ml-2 xl:hidden"
        />
        <p className="flex-1 text-label text-muted-foreground uppercase">Field Operations</p>
        <p className="flex items-center gap-4 text-sm text-muted-foreground max-sm:hidden">
          <span className="font-mono">{new Date(now).toTimeString().slice(0, 5)} Zulu</span>
          <span className="flex items-center gap-1.5">
            <ShieldCheck className="size-4 text-success" />
            Encrypted
          </span>
        </p>
      </div>
    </header>
  )
}
