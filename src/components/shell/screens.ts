import { STORAGE_KEYS } from '../../config/storageKeys'
import { readStoredUser } from '../../providers/auth/authStore'
import { isAdministrator } from '../../utils/roles'
import { lazyWithRetry, lazyWithRetryNamed } from '../ui/lazyWithRetry'

// Screens whose code arrives with their first use.
export const GuardDashboard = lazyWithRetryNamed(() => import('../officer/GuardDashboard'), 'GuardDashboard')
export const GuardView = lazyWithRetryNamed(() => import('../patrol/GuardView'), 'GuardView')
export const AdminDashboard = lazyWithRetryNamed(() => import('../command/AdminDashboard'), 'AdminDashboard')
export const SuperAdminDashboard = lazyWithRetryNamed(
  () => import('../operator/SuperAdminDashboard'),
  'SuperAdminDashboard',
)
export const PatrolSetupWizard = lazyWithRetryNamed(
  () => import('../fieldTools/PatrolSetupWizard'),
  'PatrolSetupWizard',
)
export const AuthScreen = lazyWithRetryNamed(() => import('../auth/AuthScreen'), 'AuthScreen')
export const NewOrganizationScreen = lazyWithRetryNamed(
  () => import('../auth/NewOrganizationScreen'),
  'NewOrganizationScreen',
)
export const TermsPage = lazyWithRetryNamed(() => import('../pages/TermsPage'), 'TermsPage')
export const PrivacyPage = lazyWithRetryNamed(() => import('../pages/PrivacyPage'), 'PrivacyPage')
export const DownloadPage = lazyWithRetryNamed(() => import('../pages/DownloadPage'), 'DownloadPage')
export const ScanHandler = lazyWithRetryNamed(() => import('../fieldTools/ScanHandler'), 'ScanHandler')
export const PublicShiftReportPage = lazyWithRetryNamed(
  () => import('../reports/PublicShiftReportPage'),
  'PublicShiftReportPage',
)
export const TestOrchestrator = lazyWithRetry(() => import('../operator/TestOrchestrator'), 'TestOrchestrator')
export const SimulationDashboard = lazyWithRetryNamed(
  () => import('../operator/SimulationDashboard'),
  'SimulationDashboard',
)

/**
 * Most visits begin at the sign-in form, whose code arrives together with the entry's. That of a home comes while the app
 * starts, so that it is at hand when the home is drawn.
 */
export async function preloadFirstScreen(path: string): Promise<void> {
  const user = readStoredUser()
  if (user) {
    const patrolScreen = localStorage.getItem(STORAGE_KEYS.ACTIVE_SITE) ? GuardView : GuardDashboard
    void (isAdministrator(user) ? AdminDashboard : patrolScreen).preload()
  }
  if (['/', '/login', '/auth/accept-invite'].includes(path)) await AuthScreen.preload()
}
