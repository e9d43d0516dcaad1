import { Suspense, useState } from 'react'
import { useNavigation } from '../../providers/NavigationProvider'
import { usePatrol } from '../../providers/PatrolProvider'
import { ToastPlace } from '../../providers/ToastContainer'
import type { AdminTab } from '../../types/navigation'
import type { ListedSite } from '../../types/site'
import type { UpdateUser, User } from '../../types/user'
import { UnsentCallNotice } from '../patrol/UnsentCallNotice'
import { Sidebar } from '../shell/Sidebar'
import { PageTransition, PageTransitionGroup } from '../ui/PageTransition'
import { ADMIN_TITLES, AdminBottomNavigation, AdminMobileHeader } from './AdminMobileBars'
import { AdminShortcuts } from './AdminShortcuts'
import { AdminTabScreen } from './AdminTabScreen'
import { AlertPopUp } from './AlertPopUp'
import { AdminTour, FeedbackModal } from './adminScreens'
import { PlatformBanner } from './PlatformBanner'
import { SignOutNotice } from './SignOutNotice'
import { useAdminOnboarding } from './useAdminOnboarding'
import { useAdminTab } from './useAdminTab'
import { useGuardCardCheck } from './useGuardCardCheck'

export interface AdminDashboardProps {
  user: User
  allUsers: User[]
  sites: ListedSite[]
  onUpdateSites: (change: (sites: ListedSite[]) => ListedSite[]) => void
  onLogout: () => Promise<void>
  onAgencyDeleted: () => Promise<void>
  onEnterPatrol: () => void
  onAddUser: (user: User) => void
  onRemoveUser: (userId: string) => Promise<void>
  onUpdateUser: UpdateUser
  isSuperAdmin: boolean
  onEnterSuperAdmin: () => void
}

/** The home of administrators: the menu, and the screen of the chosen tab. */
export function AdminDashboard(props: AdminDashboardProps) {
  const { user } = props
  const { activeTab, visit, isLinked, switchTab, incidentId } = useAdminTab()
  const [isMenuOpen, setIsMenuOpen] = useState(false)
  const [isFeedbackOpen, setIsFeedbackOpen] = useState(false)
  const { isTourRunning, completeTour } = useAdminOnboarding(user, props.onUpdateUser)
  const patrolEntries = usePatrolEntries(props.onEnterPatrol)
  const { isHere } = usePatrol()
  useGuardCardCheck(user.organizationId)

  return (
    <div className="flex h-dvh">
      <Sidebar
        user={user}
        activeTab={activeTab}
        setActiveTab={(tab) => switchTab(tab as AdminTab)}
        onLogout={props.onLogout}
        isSuperAdmin={props.isSuperAdmin}
        onEnterSuperAdmin={props.onEnterSuperAdmin}
        onOpenFeedback={() => setIsFeedbackOpen(true)}
        isMobileOpen={isMenuOpen}
        onMobileClose={() => setIsMenuOpen(false)}
        {...patrolEntries}
      />
      <div className="flex min-w-0 flex-1 flex-col">
        <AdminMobileHeader activeTab={activeTab} onOpenMenu={() => setIsMenuOpen(true)} />
        <PlatformBanner />
        <UnsentCallNotice />
        <SignOutNotice onSignOut={props.onLogout} />
        {/* On small screens the bars above and below keep clear of notches, so the screen between them need not. */}
        <div
          data-shell-title
          className="min-h-0 flex-1 overflow-hidden max-xl:[--spacing-safe-bottom:0px] max-xl:[--spacing-safe-top:0px]"
        >
          <PageTransitionGroup>
            <PageTransition key={activeTab} label={ADMIN_TITLES[activeTab]}>
              <AdminTabScreen
                tab={activeTab}
                {...{ visit, isLinked }}
                dashboard={props}
                incidentId={incidentId}
                switchTab={switchTab}
              />
            </PageTransition>
          </PageTransitionGroup>
        </div>
        <ToastPlace />
        <AlertPopUp user={user} people={props.allUsers} isSilent={isHere} />
        <AdminBottomNavigation activeTab={activeTab} organizationId={user.organizationId} switchTab={switchTab} />
      </div>
      <AdminShortcuts switchTab={switchTab} />
      <Suspense fallback={null}>
        {isFeedbackOpen && (
          <FeedbackModal
            isOpen
            onClose={() => setIsFeedbackOpen(false)}
            user={user}
            organizationId={user.organizationId ?? ''}
          />
        )}
        {isTourRunning && <AdminTour run onComplete={completeTour} />}
      </Suspense>
    </div>
  )
}

/** The menu offers neither way into a patrol before it is known whether one is running. */
function usePatrolEntries(onEnterPatrol: () => void) {
  const { activeSite, isSessionRestored } = usePatrol()
  const { setAdminViewMode, setGuardViewMode } = useNavigation()
  if (!isSessionRestored) return {}
  // Who only looks in from a desk leaves the patrol to the phone that walks it.
  const onResumePatrol = () => {
    setAdminViewMode('PATROL')
    setGuardViewMode('ACTIVE_PATROL')
  }
  return { activeSite, onEnterPatrol, onResumePatrol }
}
