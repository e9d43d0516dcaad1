import { useStableCallback } from '../../controllers/useStableCallback'
import { UserRole } from '../../types/user'
import { PageTransition, PageTransitionGroup } from '../ui/PageTransition'
import { ScreenBehind } from '../ui/screenBehind'
import { ErrorBoundary } from './ErrorBoundary'
import { GuardDashboard, GuardView, PatrolSetupWizard } from './screens'
import type { DashboardShellState } from './useDashboardShell'
import type { SignOutQuestion } from './useSignOutQuestion'

interface OfficerShellProps {
  shell: DashboardShellState
  leaving: SignOutQuestion
  isShown: boolean
}

/** An officer's three layers: the patrol screen below, then the home or the set-up wizard. */
export function OfficerShell({ shell, leaving, isShown }: OfficerShellProps) {
  const { user, data, patrol, navigation, isSuperAdmin } = shell
  const { setGuardViewMode, setAdminViewMode } = navigation
  // Behind the office, only the patrol itself goes on.
  const guardViewMode = isShown ? navigation.guardViewMode : 'ACTIVE_PATROL'
  const isAdministrator = user.role !== UserRole.GUARD
  const leavePatrolMode = () => setAdminViewMode('DASHBOARD')
  const minimize = useStableCallback(() => setGuardViewMode('DASHBOARD'))

  return (
    <div className="relative h-dvh overflow-hidden">
      {patrol.activeSite && patrol.shiftStartTime && patrol.shiftId && (
        // Hidden, not unmounted: timers, channels and state of a running patrol go on.
        <div className="absolute inset-0 overflow-y-auto" hidden={guardViewMode !== 'ACTIVE_PATROL'}>
          <ErrorBoundary>
            <ScreenBehind value={!isShown}>
              <GuardView
                // Another patrol, begun here or elsewhere, takes nothing over from this one.
                key={patrol.shiftId}
                user={user}
                assignedSite={patrol.activeSite}
                shiftStartTime={patrol.shiftStartTime}
                shiftId={patrol.shiftId}
                endShift={patrol.endShift}
                onMinimize={minimize}
                onLogout={leaving.signOut}
                onUnwrittenNote={leaving.setHasUnwrittenNote}
                onUpdateUser={shell.updateUser}
                isSuperAdmin={isSuperAdmin}
                onEnterSuperAdmin={shell.openConsole}
              />
            </ScreenBehind>
          </ErrorBoundary>
        </div>
      )}
      <PageTransitionGroup>
        {guardViewMode === 'DASHBOARD' && (
          <PageTransition key="home" className="absolute inset-0 overflow-y-auto">
            <ErrorBoundary>
              <GuardDashboard
                user={user}
                onStartPatrol={() => {
                  // Its code comes while the officer chooses a site and reads.
                  void GuardView.preload()
                  setGuardViewMode('PATROL_SETUP')
                }}
                onLogout={leaving.signOut}
                onUpdateUser={shell.updateUser}
                activeSite={patrol.activeSite}
                onResumePatrol={() => setGuardViewMode('ACTIVE_PATROL')}
                onExitPatrolMode={isAdministrator ? leavePatrolMode : undefined}
                isSuperAdmin={isSuperAdmin}
                onEnterSuperAdmin={shell.openConsole}
                shiftStartTime={patrol.shiftStartTime}
              />
            </ErrorBoundary>
          </PageTransition>
        )}
      </PageTransitionGroup>
      {guardViewMode === 'PATROL_SETUP' && (
        <div className="absolute inset-0 overflow-y-auto">
          <ErrorBoundary>
            <PatrolSetupWizard
              sites={data.sites}
              onConfirm={patrol.startPatrol}
              onCancel={isAdministrator ? leavePatrolMode : () => setGuardViewMode('DASHBOARD')}
              isStartingPatrol={patrol.isStartingPatrol}
            />
          </ErrorBoundary>
        </div>
      )}
    </div>
  )
}
