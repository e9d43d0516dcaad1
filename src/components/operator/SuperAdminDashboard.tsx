import { ChevronRight, Menu } from 'lucide-react'
import { Suspense, useEffect, useRef, useState } from 'react'
import { useConnectivity } from '../../controllers/useConnectivity'
import { useAuth } from '../../providers/AuthProvider'
import { ToastPlace } from '../../providers/ToastContainer'
import { IconButton } from '../ui/Button'
import { PageTransition, PageTransitionGroup } from '../ui/PageTransition'
import { Skeleton, SkeletonListRow, SkeletonStatGrid, SkeletonTable } from '../ui/Skeleton'
import { useBackToClose } from '../ui/useBackToClose'
import { getConsoleTitle, readConsoleTab, type SuperAdminTab } from './consoleTabs'
import {
  CommsTestPanel,
  DefectAuditView,
  FeedbackManagementView,
  OrganizationDetailView,
  OrganizationsView,
  PlatformOverview,
  SuperAdminAuditView,
  UserSearchView,
} from './consoleViews'
import { SuperAdminSidebar } from './SuperAdminSidebar'

/** The console of those who run the platform: all agencies, their people and their tickets. */
export function SuperAdminDashboard({ onExitSuperAdmin }: { onExitSuperAdmin: () => void }) {
  const { currentUser, logout } = useAuth()
  const { isOnline } = useConnectivity()
  const [activeTab, setTab] = useState(() => readConsoleTab(window.location.hash))
  const [organizationId, setOrganizationId] = useState<string | null>(null)
  const [isMenuOpen, setIsMenuOpen] = useState(false)

  useEffect(() => {
    const nameTab = () => {
      const { pathname, search } = window.location
      // Not through `location.hash`, which would add a step to the way back.
      window.history.replaceState(
        window.history.state,
        '',
        `${pathname}${search}${activeTab === 'overview' ? '' : `#${activeTab}`}`,
      )
    }
    nameTab()
    // The way back leads to addresses from before the tab was chosen.
    window.addEventListener('popstate', nameTab)
    return () => window.removeEventListener('popstate', nameTab)
  }, [activeTab])
  useBackToClose(organizationId !== null, () => setOrganizationId(null))

  const viewKey = activeTab === 'organizations' ? `organization-${organizationId ?? 'list'}` : activeTab
  const title = getConsoleTitle(activeTab, organizationId !== null)
  const content = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another view begins at its top.
  useEffect(() => void content.current?.scrollTo?.({ top: 0 }), [viewKey])

  function chooseTab(next: SuperAdminTab) {
    setTab(next)
    setOrganizationId(null)
    setIsMenuOpen(false)
  }

  function openOrganization(id: string) {
    setOrganizationId(id)
    setTab('organizations')
  }

  const view = {
    overview: <PlatformOverview onNavigate={chooseTab} />,
    organizations: organizationId ? (
      <OrganizationDetailView organizationId={organizationId} onBack={() => setOrganizationId(null)} />
    ) : (
      <OrganizationsView onSelectOrg={openOrganization} />
    ),
    users: <UserSearchView onSelectOrg={openOrganization} />,
    feedback: <FeedbackManagementView onSelectOrg={openOrganization} />,
    audit: <SuperAdminAuditView />,
    'comms-test': <CommsTestPanel />,
    'defect-audit': <DefectAuditView />,
  }[activeTab]

  return (
    <div className="flex h-dvh overflow-hidden">
      <SuperAdminSidebar
        userEmail={currentUser?.email ?? ''}
        activeTab={activeTab}
        setActiveTab={chooseTab}
        onLogout={() => void logout()}
        onExitSuperAdmin={onExitSuperAdmin}
        isMobileOpen={isMenuOpen}
        onMobileClose={() => setIsMenuOpen(false)}
      />
      <div className="flex min-w-0 flex-1 flex-col">
        <header className="flex min-h-14 shrink-0 items-center gap-2 border-b px-page pt-safe-top text-sm">
          <IconButton
            icon={Menu}
            label="Toggle menu"
            onClick={() => setIsMenuOpen(!isMenuOpen)}
            className="-ml-2 xl:hidden"
          />
          <span className="text-label text-primary">SUPER ADMIN</span>
          <ChevronRight aria-hidden className="size-4 text-muted-foreground" />
          <span className="truncate font-semibold">{title}</span>
          {isOnline && (
            <span className="ml-auto flex items-center gap-2 rounded-full border px-3 py-1 text-label text-success max-lg:hidden">
              <span aria-hidden className="size-1.5 animate-pulse rounded-full bg-success" />
              SYSTEM ONLINE
            </span>
          )}
        </header>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a text without any control must scroll by keyboard too. */}
        <main ref={content} tabIndex={0} className="min-h-0 flex-1 overflow-y-auto -outline-offset-2">
          <PageTransitionGroup>
            <PageTransition key={viewKey} label={title}>
              <Suspense fallback={<Placeholder tab={activeTab} />}>{view}</Suspense>
            </PageTransition>
          </PageTransitionGroup>
        </main>
        <ToastPlace />
      </div>
    </div>
  )
}

/** What stands in for a view while its code loads. */
function Placeholder({ tab }: { tab: SuperAdminTab }) {
  if (tab === 'overview') return <SkeletonStatGrid className="p-4 sm:p-6" />
  if (tab === 'organizations' || tab === 'users') {
    return <SkeletonTable rows={10} columns={tab === 'users' ? 5 : 6} className="m-4 sm:m-6" />
  }
  return (
    <div className="grid gap-3 p-4 sm:p-6 md:grid-cols-2 lg:grid-cols-3">
      <Skeleton variant="text" className="col-span-full h-6 w-48" />
      {Array.from({ length: 6 }, (_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows never move.
        <SkeletonListRow key={row} />
      ))}
    </div>
  )
}
