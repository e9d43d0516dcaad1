import { Suspense, useEffect } from 'react'
import { Navigate, Route, Routes } from 'react-router'
import { FEATURE_FLAGS } from '../../config/featureFlags'
import { useDeepLinkSignIn } from '../../controllers/useDeepLinkSignIn'
import { useAuth } from '../../providers/AuthProvider'
import { lazyWithRetryNamed } from '../ui/lazyWithRetry'
// Not by its folder's index, which would bring the skeletons of every screen to the sign-in page.
import { Skeleton } from '../ui/Skeleton/Skeleton'
import { AuthGate } from './AuthGate'
import { ErrorBoundary } from './ErrorBoundary'
import {
  AuthScreen,
  DownloadPage,
  PrivacyPage,
  PublicShiftReportPage,
  ScanHandler,
  SimulationDashboard,
  TermsPage,
  TestOrchestrator,
} from './screens'

const DashboardShell = lazyWithRetryNamed(() => import('./DashboardShell'), 'DashboardShell')

const DASHBOARD_PATHS = [
  '/dashboard',
  '/dashboard/reports/:reportId',
  '/dashboard/sites/:siteId',
  '/dashboard/personnel/:guardId',
]

export function App() {
  useDeepLinkSignIn()
  const { isLoading } = useAuth()

  useEffect(() => {
    // Somebody is about to come in: the code comes along while the backend answers.
    if (isLoading) DashboardShell.preload().catch(() => {})
  }, [isLoading])

  return (
    <Suspense fallback={<Skeleton className="fixed inset-8 rounded-2xl" />}>
      <Routes>
        <Route path="/" element={<Navigate to="/login" />} />
        <Route path="/terms" element={<TermsPage />} />
        <Route path="/privacy" element={<PrivacyPage />} />
        {['/login', '/auth/accept-invite'].map((path) => (
          <Route
            key={path}
            path={path}
            element={
              <ErrorBoundary>
                <AuthScreen />
              </ErrorBoundary>
            }
          />
        ))}
        {DASHBOARD_PATHS.map((path) => (
          <Route
            key={path}
            path={path}
            element={
              <AuthGate>
                <DashboardShell />
              </AuthGate>
            }
          />
        ))}
        <Route
          path="/test-orchestrator"
          element={
            <AuthGate>
              <TestOrchestrator />
            </AuthGate>
          }
        />
        <Route
          path="/simulation"
          element={
            FEATURE_FLAGS.ENABLE_SIMULATION_DASHBOARD ? (
              <AuthGate>
                <SimulationDashboard />
              </AuthGate>
            ) : (
              <Navigate to="/dashboard" />
            )
          }
        />
        <Route path="/scan" element={<ScanHandler />} />
        <Route path="/download" element={<DownloadPage />} />
        <Route path="/report/share/:token" element={<PublicShiftReportPage />} />
        <Route path="*" element={<Navigate to="/" />} />
      </Routes>
    </Suspense>
  )
}
