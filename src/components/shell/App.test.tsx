import { act, cleanup, render, screen, waitFor, within } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { noteTappedPush } from '../../services/push/tappedPush'
import type { Site } from '../../types/site'
import type { UserRole } from '../../types/user'
import { AppRoot } from './AppRoot'

/** Every screen is a region of its name with a button for each operation that it was given. */
vi.mock('./screens', async () => {
  const drawAs = (name: string) => (properties: Record<string, unknown>) => {
    const operations = Object.entries(properties).filter(([, value]) => typeof value === 'function')
    return (
      <section aria-label={name}>
        {operations.map(([key, run]) => (
          <button key={key} type="button" onClick={() => (run as (isSo: boolean) => void)(true)}>
            {key}
          </button>
        ))}
      </section>
    )
  }
  const names = Object.keys(await vi.importActual('./screens'))
  return Object.fromEntries(names.map((name) => [name, drawAs(name)]))
})

const patrol = vi.hoisted(() => ({
  activeSite: null as Partial<Site> | null,
  shiftStartTime: 1,
  shiftId: 'shift',
  isHere: true,
}))
vi.mock('../../providers/PatrolProvider', () => ({
  PatrolProvider: ({ children }: { children: React.ReactNode }) => children,
  usePatrol: () => patrol,
}))

function open(path: string, role?: UserRole, more = {}) {
  if (role) {
    const user = { id: 'u1', name: 'Ana Ruiz', email: 'ana@agency.test', role, ...more }
    localStorage.setItem('tq_user', JSON.stringify(user))
  }
  window.history.replaceState(null, '', path)
  render(<AppRoot />)
}

const press = async (home: string, operation: string) =>
  act(async () =>
    within(screen.getByRole('region', { name: home }))
      .getByText(operation)
      .click(),
  )
const expectScreens = (...names: string[]) =>
  waitFor(
    () => {
      const regions = screen.queryAllByRole('region').map((region) => region.getAttribute('aria-label'))
      expect(regions).toEqual(names)
    },
    // The first officer's home waits for its code, which a busy machine compiles slowly.
    { timeout: 5000 },
  )

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  patrol.activeSite = null
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

const OPEN_PATHS = [
  ['/', '/login', 'AuthScreen'],
  ['/login', '/login', 'AuthScreen'],
  ['/auth/accept-invite', '/auth/accept-invite', 'AuthScreen'],
  ['/terms', '/terms', 'TermsPage'],
  ['/privacy', '/privacy', 'PrivacyPage'],
  ['/scan', '/scan', 'ScanHandler'],
  ['/download', '/download', 'DownloadPage'],
  ['/report/share/t0k3n', '/report/share/t0k3n', 'PublicShiftReportPage'],
  ['/loginx', '/login', 'AuthScreen'],
] as const
const DASHBOARD_PATHS = ['/dashboard', '/dashboard/reports/r1', '/dashboard/sites/s1', '/dashboard/personnel/g1']
const HOMES = { GUARD: 'GuardDashboard', ADMIN: 'AdminDashboard', SUPER_ADMIN: 'AdminDashboard' }

const cases: [UserRole | undefined, string, string, string][] = [undefined, 'GUARD', 'ADMIN', 'SUPER_ADMIN'].flatMap(
  (role) => {
    const signedIn = role as UserRole | undefined
    const guarded = (path: string, name: string, shownPath = path) =>
      [signedIn, path, signedIn ? shownPath : '/login', signedIn ? name : 'AuthScreen'] as (typeof cases)[number]
    const home = signedIn ? HOMES[signedIn] : ''
    return [
      ...OPEN_PATHS.map((row) => [signedIn, ...row] as (typeof cases)[number]),
      ...DASHBOARD_PATHS.map((path) => guarded(path, home)),
      guarded('/simulation', home, '/dashboard'),
      guarded('/test-orchestrator', 'TestOrchestrator'),
    ]
  },
)

it.each(cases)('as %s, %s leads to %s with %s', async (role, path, shownPath, name) => {
  open(path, role)
  await expectScreens(name)
  expect(window.location.pathname).toBe(shownPath)
})

it('lets an administrator go on patrol and come back', async () => {
  open('/dashboard', 'ADMIN')
  await press('AdminDashboard', 'onEnterPatrol')
  await expectScreens('PatrolSetupWizard')
  await press('PatrolSetupWizard', 'onCancel')
  await expectScreens('AdminDashboard')
})

it.each([
  ['GUARD', '/dashboard?incident=a#/incidents'],
  ['ADMIN', '/dashboard'],
] as [UserRole, string][])('shows what a tapped push said where no screen tells it (%s)', async (role, path) => {
  open('/dashboard', role)
  await expectScreens(HOMES[role as keyof typeof HOMES])
  const text = '20m ago: Ben at Mill, 9 Fir Avenue'
  act(() => noteTappedPush({ path, alertType: 'GPS_OVERRIDE', text }))
  expect(await screen.findByText('Alert: GPS OVERRIDE')).toBeDefined()
  expect(screen.getByText(text)).toBeDefined()
})

it('starts the next person at their own home', async () => {
  open('/dashboard', 'ADMIN')
  await press('AdminDashboard', 'onEnterPatrol')
  await expectScreens('PatrolSetupWizard')
  const newValue = JSON.stringify({ id: 'u2', name: 'Ben Ode', email: 'ben@agency.test', role: 'ADMIN' })
  act(() => void window.dispatchEvent(new StorageEvent('storage', { key: 'tq_user', newValue })))
  await expectScreens('AdminDashboard')
})

it('keeps a running patrol mounted behind the officer home', async () => {
  patrol.activeSite = { name: 'Harbour' }
  open('/dashboard', 'GUARD')
  await expectScreens('GuardDashboard')
  const patrolScreen = screen.getByRole('region', { name: 'GuardView', hidden: true })
  expect(patrolScreen.closest('[hidden]')).not.toBeNull()

  await press('GuardDashboard', 'onResumePatrol')
  await expectScreens('GuardView')
  expect(screen.getByRole('region', { name: 'GuardView' })).toBe(patrolScreen)
  await press('GuardView', 'onMinimize')
  await expectScreens('GuardDashboard')
  expect(screen.queryByText('onExitPatrolMode')).toBeNull()
})

it("keeps an administrator's patrol going behind the office, but not that of another device", async () => {
  const patrolScreen = () => screen.queryByRole('region', { name: 'GuardView', hidden: true })
  patrol.activeSite = { name: 'Harbour' }
  open('/dashboard', 'ADMIN')
  await expectScreens('AdminDashboard')
  await waitFor(() => expect(patrolScreen()?.closest('[hidden]')).not.toBeNull())
  cleanup()
  patrol.isHere = false
  open('/dashboard', 'ADMIN')
  await expectScreens('AdminDashboard')
  expect(patrolScreen()).toBeNull()
  patrol.isHere = true
})

it('asks before a sign-out from the home that would lose a note dictated on patrol', async () => {
  patrol.activeSite = { name: 'Harbour' }
  open('/dashboard', 'GUARD')
  await press('GuardDashboard', 'onResumePatrol')
  await press('GuardView', 'onUnwrittenNote')
  await press('GuardView', 'onMinimize')
  await press('GuardDashboard', 'onLogout')
  expect(await screen.findByRole('dialog', { name: 'Lose Your Dictated Note?' })).toBeDefined()
})

it('says before a sign-out without a connection that the watch goes on', async () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  patrol.activeSite = { name: 'Harbour' }
  open('/dashboard', 'GUARD')
  await expectScreens('GuardDashboard')
  await press('GuardDashboard', 'onLogout')
  const question = await screen.findByRole('dialog', { name: 'Sign Out Without a Connection?' })
  expect(question.textContent).toContain('The watch goes on')
})

it('asks an administrator on patrol before a sign-out from the office', async () => {
  open('/dashboard', 'ADMIN')
  await expectScreens('AdminDashboard')
  await press('AdminDashboard', 'onLogout')
  await expectScreens('AuthScreen')
  cleanup()

  patrol.activeSite = { name: 'Harbour' }
  open('/dashboard', 'ADMIN')
  await expectScreens('AdminDashboard')
  await press('AdminDashboard', 'onLogout')
  expect(await screen.findByRole('dialog', { name: 'Sign Out During Your Watch?' })).toBeDefined()
})

it('opens the operator console for a super admin only', async () => {
  open('/dashboard', 'ADMIN', { isSuperAdmin: true })
  await press('AdminDashboard', 'onEnterSuperAdmin')
  await expectScreens('SuperAdminDashboard')
  await press('SuperAdminDashboard', 'onExitSuperAdmin')
  await expectScreens('AdminDashboard')
  cleanup()

  open('/dashboard', 'ADMIN')
  await press('AdminDashboard', 'onEnterSuperAdmin')
  await expectScreens('AdminDashboard')
})

it('shows the splash once in a tab, and never on public pages', async () => {
  const isSplashShown = () => screen.queryByText('Secure Operations Platform') !== null
  open('/report/share/t0k3n')
  expect(isSplashShown()).toBe(false)
  cleanup()

  open('/loginx')
  expect(isSplashShown()).toBe(true)
  await waitFor(() => expect(isSplashShown()).toBe(false), { timeout: 4000 })
  cleanup()
  open('/loginx')
  expect(isSplashShown()).toBe(false)
})
