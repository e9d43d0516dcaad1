import { Suspense, useEffect } from 'react'
import { Navigate, useNavigate } from 'react-router'
import { useTappedPush } from '../../controllers/useTappedPush'
import { UserRole } from '../../types/user'
import { isAdministrator } from '../../utils/roles'
import { Button } from '../ui/Button'
import { lazyWithRetryNamed } from '../ui/lazyWithRetry'
import { Notice } from '../ui/Notice'
// Not by their folder's index, which would bring the skeletons of every screen to each home.
import { SkeletonCommandCenter } from '../ui/Skeleton/SkeletonCommandCenter'
import { SkeletonStatGrid } from '../ui/Skeleton/SkeletonStatGrid'
import { ErrorBoundary } from './ErrorBoundary'
import { OfficerShell } from './OfficerShell'
import { RoleGate } from './RoleGate'
import { AdminDashboard, SuperAdminDashboard } from './screens'
import { type DashboardShellState, useDashboardShell } from './useDashboardShell'
import { useSignOutQuestion } from './useSignOutQuestion'

// Only operators need it.
const SkeletonTable = lazyWithRetryNamed(() => import('../ui/Skeleton/lists'), 'SkeletonTable')
const EmergencyAlerts = lazyWithRetryNamed(() => import('../command/EmergencyAlerts'), 'EmergencyAlerts')

const ADMINISTRATORS = [UserRole.ADMIN, UserRole.SUPER_ADMIN]

/** The home of the signed-in person, and for administrators the calls for help over whatever they are doing. */
export function DashboardShell() {
  const shell = useDashboardShell()
  if (!shell) return <Navigate to="/login" />

  const { user, patrol, navigation, closeConsole } = shell
  return (
    <>
      <Home shell={shell} />
      {isAdministrator(user) && (
        // Neither may take the other away.
        <ErrorBoundary fallback={<NoAlerts />}>
          <Suspense fallback={null}>
            <EmergencyAlerts
              user={user}
              // Also in the office screens on the phone: the siren would give away whoever hides.
              isOnPatrol={navigation.adminViewMode === 'PATROL' || (patrol.activeSite !== null && patrol.isHere)}
              isInField={navigation.adminViewMode === 'PATROL' && patrol.activeSite !== null}
              openDashboard={() => {
                closeConsole()
                navigation.setAdminViewMode('DASHBOARD')
              }}
            />
          </Suspense>
        </ErrorBoundary>
      )}
    </>
  )
}

function NoAlerts() {
  return (
    <Notice
      tone="destructive"
      title="Calls for help are not shown here"
      className="fixed! inset-x-4 top-[max(1rem,var(--spacing-safe-top))] z-alarm bg-raised! shadow-raised"
      action={
        <Button size="sm" onClick={() => window.location.reload()}>
          Reload
        </Button>
      }
    />
  )
}

/** Picked by role and view mode. */
function Home({ shell }: { shell: DashboardShellState }) {
  const { user, patrol, navigation, isSuperAdmin } = shell
  const mayCommand = isAdministrator(user)
  const isPatrolShown = user.role === UserRole.GUARD || (mayCommand && navigation.adminViewMode === 'PATROL')
  const isOnWatch = patrol.activeSite !== null && patrol.isHere
  const leaving = useSignOutQuestion(shell.signOut, isOnWatch)
  const navigate = useNavigate()
  useTappedPush(!mayCommand)
  useEffect(() => {
    // Left in the address, the page of an alert's link would take the patrol's place at each reload.
    if (mayCommand && isPatrolShown && window.location.pathname !== '/dashboard') {
      void navigate('/dashboard', { replace: true })
    }
  }, [mayCommand, isPatrolShown, navigate])

  if (isSuperAdmin && shell.isSuperAdminConsoleOpen) {
    return (
      <ErrorBoundary>
        <Suspense
          fallback={
            <Suspense fallback={null}>
              <SkeletonTable className="m-4 sm:m-6" />
            </Suspense>
          }
        >
          <SuperAdminDashboard onExitSuperAdmin={shell.closeConsole} />
        </Suspense>
      </ErrorBoundary>
    )
  }
  return (
    <>
      {(isPatrolShown || (mayCommand && isOnWatch)) && (
        // Behind the office a patrol goes on: the phone is heard, and tells when a checkpoint is due.
        <div hidden={!isPatrolShown}>
          <RoleGate user={user} allowedRoles={[UserRole.GUARD, ...ADMINISTRATORS]}>
            <Suspense fallback={<SkeletonStatGrid className="p-4 sm:p-6" />}>
              <OfficerShell shell={shell} leaving={leaving} isShown={isPatrolShown} />
            </Suspense>
          </RoleGate>
        </div>
      )}
      {mayCommand && !isPatrolShown && <Office shell={shell} signOut={isOnWatch ? leaving.signOut : shell.signOut} />}
      {leaving.question}
    </>
  )
}

function Office({ shell, signOut }: { shell: DashboardShellState; signOut: () => Promise<void> }) {
  const { user, data, navigation, isSuperAdmin } = shell
  return (
    <RoleGate user={user} allowedRoles={ADMINISTRATORS}>
      <ErrorBoundary>
        <Suspense fallback={<SkeletonCommandCenter />}>
          <AdminDashboard
            user={user}
            allUsers={data.users}
            sites={data.sites}
            onUpdateSites={data.setSites}
            onLogout={signOut}
            onAgencyDeleted={shell.signOut}
            onEnterPatrol={() => {
              navigation.setAdminViewMode('PATROL')
              navigation.setGuardViewMode('PATROL_SETUP')
            }}
            onAddUser={data.addUser}
            onRemoveUser={shell.removeUser}
            onUpdateUser={shell.updateUser}
            isSuperAdmin={isSuperAdmin}
            onEnterSuperAdmin={shell.openConsole}
          />
        </Suspense>
      </ErrorBoundary>
    </RoleGate>
  )
}
