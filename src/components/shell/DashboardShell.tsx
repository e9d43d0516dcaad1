import { Suspense } from 'react'
import { Navigate } from 'react-router'
import { UserRole } from '../../types/user'
import { isAdministrator } from '../../utils/roles'
// Not by their folder's index, which would bring the skeletons of every screen to each home.
import { SkeletonTable } from '../ui/Skeleton/lists'
import { SkeletonCommandCenter } from '../ui/Skeleton/SkeletonCommandCenter'
import { SkeletonStatGrid } from '../ui/Skeleton/SkeletonStatGrid'
import { ErrorBoundary } from './ErrorBoundary'
import { lazyWithRetryNamed } from './lazyWithRetry'
import { RoleGate } from './RoleGate'
import { AdminDashboard, SuperAdminDashboard } from './screens'
import { useDashboardShell } from './useDashboardShell'

// It brings the animation library, which the sign-in page can do without.
const OfficerShell = lazyWithRetryNamed(() => import('./OfficerShell'), 'OfficerShell')

const ADMINISTRATORS = [UserRole.ADMIN, UserRole.SUPER_ADMIN]

/** Picks the home by role and view mode. */
export function DashboardShell() {
  const shell = useDashboardShell()
  if (!shell) return <Navigate to="/login" />

  const { user, data, navigation, isSuperAdmin } = shell
  const mayCommand = isAdministrator(user)

  if (isSuperAdmin && shell.isSuperAdminConsoleOpen) {
    return (
      <ErrorBoundary>
        <Suspense fallback={<SkeletonTable className="m-4 sm:m-6" />}>
          <SuperAdminDashboard onExitSuperAdmin={shell.closeConsole} />
        </Suspense>
      </ErrorBoundary>
    )
  }
  if (user.role === UserRole.GUARD || (mayCommand && navigation.adminViewMode === 'PATROL')) {
    return (
      <RoleGate user={user} allowedRoles={[UserRole.GUARD, ...ADMINISTRATORS]}>
        <Suspense fallback={<SkeletonStatGrid className="p-4 sm:p-6" />}>
          <OfficerShell shell={shell} />
        </Suspense>
      </RoleGate>
    )
  }
  if (!mayCommand) return null
  return (
    <RoleGate user={user} allowedRoles={ADMINISTRATORS}>
      <ErrorBoundary>
        <Suspense fallback={<SkeletonCommandCenter />}>
          <AdminDashboard
            user={user}
            allUsers={data.users}
            sites={data.sites}
            onUpdateSites={data.setSites}
            onLogout={shell.signOut}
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
