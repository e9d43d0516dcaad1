import { AuthRetryableFetchError, createClient } from '@supabase/supabase-js'
import { act, cleanup, configure, renderHook, screen, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { pathStorageKey } from '../config/storageKeys'
import { readSession, signOut, updatePassword } from '../services/authService'
import { liveClient } from '../services/backend/liveClient'
import { requireBackendClient } from '../services/backendClient'
import { waitingMediaStore } from '../services/media/waitingMediaStore'
import { offlineService } from '../services/offlineService'
import {
  enqueuePendingShiftReport,
  readPendingShiftReports,
  removePendingShiftReports,
} from '../services/reports/pendingShiftReports'
import {
  backend,
  DEMO_PASSWORD,
  DEMO_PEOPLE,
  type DemoPerson,
  holdAnswers,
  interceptRequests,
  signedInClient,
  trackRequests,
} from '../testing/backend'
import { Phone } from '../testing/phone'
import { addShift, changeUnheard, findPerson, readRow } from '../testing/rows'
import type { SaveShiftReportParams } from '../types/shiftReport'
import type { User } from '../types/user'
import { readObfuscatedItem, writeObfuscatedItem } from '../utils/obfuscatedStorage'
import { AuthProvider, useAuth } from './AuthProvider'
import { ToastProvider, useToast } from './ToastProvider'

// The backend's functions have to start first.
configure({ asyncUtilTimeout: 10_000 })

const DEACTIVATED =
  'Your account has been deactivated by your organization administrator. Please contact them for assistance.'

const BEING_SENT = 'What you recorded before is being sent. Please leave this page open.'

function Providers({ children }: { children: ReactNode }) {
  return (
    <ToastProvider>
      <AuthProvider>{children}</AuthProvider>
    </ToastProvider>
  )
}

/** Every user that was drawn, were it for a moment. */
const shownUsers: unknown[] = []
function useShownAuth() {
  const auth = useAuth()
  const toast = useToast()
  if (auth.currentUser) shownUsers.push(auth.currentUser)
  return { ...auth, toast }
}

const openApp = () => renderHook(useShownAuth, { wrapper: Providers }).result
type App = ReturnType<typeof openApp>

/** A client with the same storage: what another tab of the browser holds. */
const openOtherTab = () => createClient(backend.url, backend.anonKey, { auth: { flowType: 'pkce' } }).auth

const signIn = (app: App, person: DemoPerson) => act(() => app.current.login(DEMO_PEOPLE[person], DEMO_PASSWORD))
const expectUser = (app: App, person: DemoPerson | null) =>
  waitFor(() => expect(app.current.currentUser?.email).toBe(person ? DEMO_PEOPLE[person] : undefined))
async function openSignedIn(person: DemoPerson): Promise<App> {
  const app = openApp()
  await signIn(app, person)
  await expectUser(app, person)
  return app
}
const settle = () => act(() => new Promise((done) => setTimeout(done, 300)))

beforeEach(() => vi.spyOn(console, 'warn').mockImplementation(() => {}))
afterEach(async () => {
  cleanup()
  vi.useRealTimers()
  interceptRequests(null)
  await signOut()
  localStorage.clear()
  sessionStorage.clear()
})

it('stays signed out when the profile arrives after the sign-out', async () => {
  await openSignedIn('officer')
  cleanup()

  const release = holdAnswers('/profiles')
  const reloaded = openApp()
  await settle()
  expect(reloaded.current.currentUser).not.toBeNull()
  await act(() => reloaded.current.logout())
  shownUsers.length = 0
  release()
  await settle()
  expect(shownUsers).toEqual([])
})

it('does not bring a person back whose record was still being saved at the sign-out', async () => {
  const app = await openSignedIn('officer')
  const saved = app.current.currentUser as User
  await act(() => app.current.logout())
  act(() => app.current.updateCurrentUser(saved))
  expect(app.current.currentUser).toBeNull()

  await signIn(app, 'admin')
  await expectUser(app, 'admin')
  act(() => app.current.updateCurrentUser(saved))
  await expectUser(app, 'admin')
})

it('leaves the next person nothing to read, repeat or undo', async () => {
  const app = await openSignedIn('officer')
  const { toast } = app.current
  act(() => {
    toast.error('Save Failed', undefined, { onRetry: () => {} })
    toast.success('Entry deleted', undefined, { onUndo: () => {} })
    toast.info('Logging out...')
  })
  await act(() => app.current.logout())
  expect(toast.toasts).toEqual([])

  // A save that was under way fails only now.
  act(() => void toast.error('Save Failed', undefined, { onRetry: () => {} }))
  await signIn(app, 'admin')
  await expectUser(app, 'admin')
  expect(toast.toasts.map(({ title }) => title)).not.toContain('Save Failed')
})

it('signs out for good without a network, and tells whoever leaves unsent work on the device', async () => {
  const app = await openSignedIn('officer')
  interceptRequests(() => 'cut')
  const userId = String(app.current.currentUser?.id)
  offlineService.enqueueChat(userId, null, 'A door stands open', null)
  localStorage.setItem(pathStorageKey(userId), '[]')
  await enqueuePendingShiftReport({ guardId: userId, handoffNotes: 'Key 14 is missing' } as SaveShiftReportParams)
  await act(() => app.current.logout())
  await waitFor(() => expect(localStorage.getItem(pathStorageKey(userId))).toBeNull())
  expect(app.current.error).toMatch(
    /^What you recorded and could not send yet stays on this device.* you are on patrol\. Nobody can read your handoff note/,
  )
  removePendingShiftReports(await readPendingShiftReports())
  offlineService.clearQueue()
  interceptRequests(null)
  cleanup()
  const reloaded = openApp()
  await settle()
  await expectUser(reloaded, null)
  expect(reloaded.current.error, 'whoever finds the phone reads it, too').toContain('stays on this device')
})

const ON_WATCH = 'The watch at Museum Hall still runs. Its officer can end it by signing in here again.'
it.each([
  ['whoever signs out on patrol', 'shift', (app: App) => app.current.logout(), `^${ON_WATCH}$`],
  [
    'whoever is signed out on patrol',
    'shift',
    () => signOut(),
    `^You have been signed out: .* ${ON_WATCH.replace('still runs', 'may still run')}$`,
  ],
  ['nobody whose patrol runs on another phone', 'other', (app: App) => app.current.logout(), '^$'],
])('tells %s that the watch goes on', async (_, shiftHere, leave, text) => {
  const app = await openSignedIn('officer')
  localStorage.setItem('tq_active_site', '{"name":"Museum Hall"}')
  localStorage.setItem('tq_shift_id', 'shift')
  localStorage.setItem('tq_patrol_here', shiftHere)
  await act(() => leave(app))
  await expectUser(app, null)
  expect(app.current.error ?? '').toMatch(new RegExp(text))
})

it('leaves the phone on patrol signed in when the same person signs out in the office', async () => {
  const office = await openSignedIn('admin')
  const phone = await signedInClient('admin')
  await act(() => office.current.logout())
  expect((await phone.auth.refreshSession()).error).toBeNull()
})

it('sends a report that waits before the session ends, and with it the end of the watch', async () => {
  const app = await openSignedIn('officer')
  localStorage.setItem('tq_active_site', '{"name":"Museum Hall"}')
  localStorage.setItem('tq_shift_id', 'shift')
  localStorage.setItem('tq_patrol_here', 'shift')
  const { id: guardId = '', organizationId } = app.current.currentUser ?? {}
  const start = Date.now() - 3_600_000
  const times = { shiftStartTime: start, shiftEndTime: start + 60_000, durationHours: 1 }
  const isOnline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  const report = { guardId, guardName: 'Marcus', organizationId, ...times, status: 'COMPLETED', summary: 'Late report' }
  await enqueuePendingShiftReport(report as SaveShiftReportParams)
  offlineService.enqueueIncident(guardId, null, 'Late fire', null, { originalLogId: crypto.randomUUID() })
  isOnline.mockRestore()
  await act(() => app.current.logout())
  expect(await backend.sql("select 1 from log_entries where content = 'Late fire'")).toHaveLength(1)
  expect(await backend.sql("select 1 from shift_reports where summary = 'Late report'")).toHaveLength(1)
  expect(app.current.error).toBeNull()
})

it('tells whoever signs out that photos still wait on the device', async () => {
  const app = await openSignedIn('officer')
  const userId = String(app.current.currentUser?.id)
  const media = { id: 'a', timestamp: 1, userId, folder: '', files: [''] }
  const reading = vi
    .spyOn(waitingMediaStore, 'read')
    .mockImplementation(async (use) =>
      use(new Map([['a', { id: 'a', place: 'queue', version: 1, changedAt: 1, action: media }]])),
    )
  await act(() => app.current.logout())
  await vi.waitFor(() => expect(app.current.error).toMatch(/could not send yet stays on this device/))
  reading.mockRestore()
})

it('keeps an officer on patrol who opens the app without a network after the session has run out', async () => {
  await openSignedIn('officer')
  cleanup()
  const [key = '', text = ''] = Object.entries(localStorage).find(([name]) => name.endsWith('-auth-token')) ?? []
  const session = JSON.parse(text)
  localStorage.setItem(key, JSON.stringify({ ...session, expires_at: 1 }))
  // As the client library leaves it after half a minute of vain attempts.
  const result = { data: null, error: new AuthRetryableFetchError('Failed to fetch', 0) }
  const lastRefreshFailure = { refreshToken: session.refresh_token, result, expiresAt: Date.now() + 60_000 }
  const { auth } = requireBackendClient()
  Object.assign(auth, { lastRefreshFailure })
  interceptRequests(() => 'cut')
  const reopened = openApp()
  await settle()
  await expectUser(reopened, 'officer')
  Object.assign(auth, { lastRefreshFailure: null })
})

const requireLogoutOnClose = (isRequired: boolean) =>
  backend.sql(
    "update organizations set session_settings = $1 where id = (select organization_id from profiles where email = 'officer@demo.test')",
    [{ require_logout_on_close: isRequired }],
  )

it('ends no patrol because the browser was closed, whatever the agency asks for', async () => {
  await requireLogoutOnClose(true)
  const app = openApp()
  await signIn(app, 'officer')
  await waitFor(() => expect(localStorage.getItem('tq_session_id')).not.toBeNull())
  cleanup()
  // biome-ignore lint/suspicious/noDocumentCookie: the browser does this when it is closed.
  document.cookie = 'tq_browser_open=; path=/; max-age=0'
  localStorage.setItem('tq_active_site', '{}')
  const reopened = openApp()
  await waitFor(() => expect(document.cookie).toContain('tq_browser_open'))
  await expectUser(reopened, 'officer')
  await requireLogoutOnClose(false)
})

it('tells whoever is signed out by a closed browser what could not be sent', async () => {
  const { id } = await findPerson('officer')
  await requireLogoutOnClose(true)
  const app = openApp()
  await signIn(app, 'officer')
  await waitFor(() => expect(localStorage.getItem('tq_session_id')).not.toBeNull())
  cleanup()
  interceptRequests(({ url }) => (url.pathname.endsWith('/log_entries') ? 'cut' : undefined))
  offlineService.enqueueChat(id, null, 'A door stands open', null)
  // biome-ignore lint/suspicious/noDocumentCookie: the browser does this when it is closed.
  document.cookie = 'tq_browser_open=; path=/; max-age=0'
  const reopened = openApp()
  await expectUser(reopened, 'officer')
  await expectUser(reopened, null)
  await waitFor(() => expect(reopened.current.error).toContain('stays on this device'), { timeout: 15_000 })
  await waitFor(() => expect(localStorage.getItem('tq_leaving')).toBeNull())
  offlineService.clearQueue()
  await requireLogoutOnClose(false)
}, 40_000)

it('leaves the next person what they read while the last one is still leaving', async () => {
  const app = await openSignedIn('officer')
  const release = holdAnswers('/rest/v1/')
  const leaving = app.current.logout()
  await settle()
  act(() => app.current.setError('Invalid password'))
  release()
  await act(() => leaving)
  expect(app.current.error).toBe('Invalid password')
})

it('lets the next person in while the last one is still leaving', async () => {
  const app = await openSignedIn('officer')
  const release = holdAnswers('/logout')
  const leaving = app.current.logout()
  await settle()
  const entering = signIn(app, 'admin')
  await settle()
  release()
  await Promise.all([leaving, entering])
  await settle()
  await expectUser(app, 'admin')
})

const newAgency = {
  email: 'ana@new.test',
  password: DEMO_PASSWORD,
  confirmPassword: DEMO_PASSWORD,
  fullName: 'Ana Ruiz',
  agencyName: 'Nightwatch Ltd',
}
it.each([
  ['/token', DEMO_PEOPLE.officer, (app: App) => app.current.login(DEMO_PEOPLE.officer, DEMO_PASSWORD)],
  ['/signup', newAgency.email, (app: App) => app.current.signUp(newAgency)],
])('gives the form back when %s does not answer, and lets %s in when it does so late', async (path, email, enter) => {
  await import('./auth/signUp')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const release = holdAnswers(path)
  const app = openApp()
  const entering = enter(app)
  await act(() => vi.advanceTimersByTimeAsync(30_000))
  expect(app.current).toMatchObject({ error: 'Unable to connect. Please check your internet.', isLoading: false })
  vi.useRealTimers()
  release()
  await entering
  await waitFor(() => expect(app.current.currentUser?.email).toBe(email))
})

it('keeps the next person signed in when another tab was closed while the last one was leaving', async () => {
  const app = openApp()
  await settle()
  localStorage.setItem('tq_leaving', 'true')
  await signIn(app, 'officer')
  await expectUser(app, 'officer')
  cleanup()
  const reloaded = openApp()
  await settle()
  await expectUser(reloaded, 'officer')
})

it('follows another person who signs in in another tab', async () => {
  const app = await openSignedIn('officer')
  await openOtherTab().signInWithPassword({ email: DEMO_PEOPLE.admin, password: DEMO_PASSWORD })
  await expectUser(app, 'admin')
})

it('keeps the person whose session the device holds when another tab let somebody in a moment before', async () => {
  const app = await openSignedIn('officer')
  const { data } = await (await signedInClient('admin')).auth.getSession()
  const [storageKey = ''] = Object.keys(localStorage).filter((key) => key.startsWith('sb-'))
  const otherTab = new BroadcastChannel(storageKey)
  shownUsers.length = 0
  otherTab.postMessage({ event: 'SIGNED_IN', session: data.session })
  await settle()
  await settle()
  otherTab.close()
  await expectUser(app, 'officer')
  expect(shownUsers).not.toContainEqual(expect.objectContaining({ email: DEMO_PEOPLE.admin }))
})

it('leaves with another tab also when it hears of that before it sees the session gone', async () => {
  const app = await openSignedIn('officer')
  const [storageKey = ''] = Object.keys(localStorage).filter((key) => key.startsWith('sb-'))
  const otherTab = new BroadcastChannel(storageKey)
  otherTab.postMessage({ event: 'SIGNED_OUT', session: null })
  setTimeout(() => {
    for (const key of [storageKey, 'tq_user']) localStorage.removeItem(key)
  }, 100)
  await expectUser(app, null)
  expect(app.current.error).toBeNull()
  otherTab.close()
})

it.each([
  ['stays where the next person already is', 'officer', 'officer'],
  ['leaves the next person everything', 'admin', null],
] as const)('hears late of a sign-out in another tab and %s', async (_, storedPerson, shownPerson) => {
  const app = await openSignedIn('officer')
  const { id } = await findPerson(storedPerson)
  writeObfuscatedItem('tq_user', JSON.stringify({ ...app.current.currentUser, id }))
  localStorage.setItem('tq_active_site', '{}')
  act(() => void window.dispatchEvent(new StorageEvent('storage', { key: 'tq_user', newValue: null })))
  await expectUser(app, shownPerson)
  expect(readObfuscatedItem('tq_user')).toContain(id)
  expect(localStorage.getItem('tq_active_site')).toBe('{}')
})

it('registers a phone for pushes after the sign-in, and takes it off before the session ends', async () => {
  const phone = new Phone()
  phone.answer('PushNotifications.checkPermissions', { receive: 'granted' })
  phone.answer('PushNotifications.register', () => phone.emit('registration', { value: 'phone' }))
  const isActive = async () => (await readRow("select active from device_tokens where token = 'phone'")).active
  const app = openApp()
  await signIn(app, 'officer')
  await waitFor(() => expect(phone.listCalls('PushNotifications.createChannel')).toHaveLength(4))
  expect(await isActive()).toBe(true)
  expect(phone.listHeardEvents()).toContain('pushNotificationReceived')

  await act(() => app.current.logout())
  expect(await isActive()).toBe(false)
  expect(phone.listHeardEvents()).toEqual([])
  const told = phone.listCalls('CapacitorBackgroundRunner.dispatchEvent') as { details: Record<string, string> }[]
  const background = new Map(told.map(({ details }) => [details.key, details.value]))
  expect(background.get('userData')).toBe('')
  phone.leave()
})

it('leaves a phone no pushes of whoever signs out without a network, or elsewhere', async () => {
  const phone = new Phone()
  phone.answer('PushNotifications.checkPermissions', { receive: 'granted' })
  phone.answer('PushNotifications.register', () => phone.emit('registration', { value: 'shared' }))
  const isActive = async () => (await readRow("select active from device_tokens where token = 'shared'")).active
  const app = openApp()
  await signIn(app, 'admin')
  await waitFor(async () => expect(await isActive()).toBe(true))
  await (await signedInClient('admin')).auth.signOut()
  expect(await isActive()).toBe(false)
  await act(() => app.current.logout())

  await signIn(app, 'admin')
  await waitFor(async () => expect(await isActive()).toBe(true))
  interceptRequests(() => 'cut')
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  await act(() => app.current.logout())
  vi.restoreAllMocks()
  interceptRequests(null)
  window.dispatchEvent(new Event('online'))
  // Android does it only once there is a network.
  await waitFor(() => expect(phone.listCalls('PushNotifications.unregister')).toHaveLength(2))
  phone.leave()
})

it('shows pushes also when the phone could not be registered anew', async () => {
  const phone = new Phone()
  phone.answer('PushNotifications.checkPermissions', { receive: 'granted' })
  phone.answer('PushNotifications.register', new Error('No connection'))
  await signIn(openApp(), 'officer')
  await waitFor(() => expect(phone.listHeardEvents()).toContain('pushNotificationReceived'))
  phone.leave()
})

it('gets a phone its pushes back when the push service answered too late at the start', async () => {
  const phone = new Phone()
  const answer = () => phone.emit('registration', { value: 'slow' })
  phone.answer('PushNotifications.checkPermissions', { receive: 'granted' })
  phone.answer('PushNotifications.register', answer)
  const isActive = async () => (await readRow("select active from device_tokens where token = 'slow'"))?.active
  await openSignedIn('admin')
  await vi.waitFor(async () => expect(await isActive()).toBe(true), 10_000)
  cleanup()

  phone.answer('PushNotifications.register', undefined)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  openApp()
  await vi.waitFor(() => expect(phone.listCalls('PushNotifications.register')).toHaveLength(2), 10_000)
  await act(() => vi.advanceTimersByTimeAsync(15_000))
  await vi.waitFor(async () => expect(await isActive()).toBe(false), 10_000)
  phone.answer('PushNotifications.register', answer)
  await act(() => vi.advanceTimersByTimeAsync(300_000))
  await vi.waitFor(async () => expect(await isActive()).toBe(true), 5000)
  phone.leave()
})

it('gets a phone its pushes once they are allowed in its settings, without a new start of the app', async () => {
  const phone = new Phone()
  phone.answer('PushNotifications.checkPermissions', { receive: 'denied' })
  phone.answer('PushNotifications.register', () => phone.emit('registration', { value: 'allowed' }))
  await openSignedIn('admin')
  cleanup()
  const countLooks = () => phone.listCalls('PushNotifications.checkPermissions').length
  const before = countLooks()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  openApp()
  await vi.waitFor(() => expect(countLooks()).toBeGreaterThan(before + 1), 10_000)
  await act(() => vi.advanceTimersByTimeAsync(301_000))
  phone.answer('PushNotifications.checkPermissions', { receive: 'granted' })
  await act(() => vi.advanceTimersByTimeAsync(301_000))
  const read = () => readRow("select active from device_tokens where token = 'allowed'")
  await vi.waitFor(async () => expect(await read()).toEqual({ active: true }), 5000)
  phone.leave()
})

it('keeps what was saved while an older profile was on its way', async () => {
  await openSignedIn('officer')
  cleanup()
  const release = holdAnswers('/profiles')
  const reloaded = openApp()
  await settle()
  vi.unstubAllGlobals()
  const saved = { ...(reloaded.current.currentUser as User), phone: '+1 555 0100' }
  await backend.sql('update profiles set phone = $2 where id = $1', [saved.id, saved.phone])
  act(() => reloaded.current.updateCurrentUser(saved))
  await settle()
  release()
  await settle()
  expect(reloaded.current.currentUser?.phone).toBe(saved.phone)
})

it('shows the known hours until newer ones come, and no older ones after that', async () => {
  const app = openApp()
  await signIn(app, 'officer')
  await waitFor(() => expect(app.current.currentUser?.timeLogs).toBeDefined())
  const { id, timeLogs = [] } = app.current.currentUser as User
  cleanup()
  const release = holdAnswers('/time_logs')
  const reloaded = openApp()
  await settle()
  await settle()
  vi.unstubAllGlobals()
  expect(reloaded.current.currentUser?.timeLogs).toEqual(timeLogs)
  // As many as an officer has in a month of two shifts a day.
  await backend.sql(
    `insert into time_logs (user_id, date, start_time)
     select $1, now(), now() - n * interval '1 minute' from generate_series(1, 60) n`,
    [id],
  )
  const expectNewHours = () => expect(reloaded.current.currentUser?.timeLogs).toHaveLength(timeLogs.length + 60)
  await waitFor(expectNewHours, { timeout: 3000 })
  release()
  await settle()
  expectNewHours()
})

it('lists the newest certificate first', async () => {
  const { id } = await findPerson('officer')
  const row = "($1, 'First aid', now() - interval"
  await backend.sql(
    `insert into certifications (user_id, title, date_added) values ${row} '9 years'), ${row} '1 day')`,
    [id],
  )
  const app = openApp()
  await signIn(app, 'officer')
  await waitFor(() => expect(app.current.currentUser?.certifications).toBeDefined())
  const dates = app.current.currentUser?.certifications?.map(({ dateAdded }) => dateAdded) ?? []
  expect(dates).toEqual(dates.toSorted((one, other) => other - one))
})

it('tells a deactivated person why', async () => {
  await openSignedIn('otherOfficer')
  const { id } = await findPerson('otherOfficer')
  await backend.sql('update profiles set is_active = false where id = $1', [id])
  cleanup()
  const reloaded = openApp()
  await waitFor(() => expect(reloaded.current.error).toBe(DEACTIVATED))
  await settle()
  expect(reloaded.current).toMatchObject({ currentUser: null, error: DEACTIVATED, isLoading: false })
})

it.each([
  ['2 hours', 'What you recorded before has been sent.', 1],
  // Longer than any watch that was under way.
  ['2 days', 'Something that you recorded can no longer be sent. Please tell your administrator what it was.', 0],
])('hands in what an officer recorded who was removed %s ago, and says what became of it', async (ago, end, sent) => {
  const app = await openSignedIn('officer')
  await settle()
  const { id, organizationId } = await findPerson('officer')
  const shiftId = await addShift({ id, organizationId }, Date.now() - 3 * 86_400_000)
  interceptRequests(({ url }) => (url.pathname.includes('log_entries') ? 'cut' : undefined))
  const entryId = offlineService.enqueueChat(id, null, 'Safe found open', null, { shiftId })
  await backend.sql('update profiles set is_active = false, deactivated_at = now() - $2::interval where id = $1', [
    id,
    ago,
  ])
  await waitFor(() => expect(app.current.error).toBe(`${DEACTIVATED} ${BEING_SENT}`))
  interceptRequests(null)
  await waitFor(() => expect(app.current.error).toBe(`${DEACTIVATED} ${end}`), { timeout: 30_000 })
  expect(await backend.sql('select from log_entries where id = $1 and shift_id = $2', [entryId, shiftId])).toHaveLength(
    sent,
  )
  await waitFor(async () => expect(await readSession()).toBeNull())
  await backend.sql('update profiles set is_active = true, deactivated_at = null where id = $1', [id])
  offlineService.clearDeadLetterQueue()
})

it.each([
  ['a removed person', 'update profiles set is_active = false where id = $1'],
  ['somebody of a suspended agency', "select suspend_organization(organization_id, '') from profiles where id = $1"],
])('lets %s in at the invitation of another agency, once they sign in there', async (_, lockOut) => {
  const { id, organizationId } = await findPerson('otherOfficer')
  const target = (await findPerson('admin')).organizationId
  await backend.sql(lockOut, [id])
  const { token } = await readRow<{ token: string }>(
    "insert into invitations (organization_id, email, name) values ($1, $2, 'New') returning token",
    [target, DEMO_PEOPLE.otherOfficer],
  )
  window.history.replaceState(null, '', `/auth/accept-invite?token=${token}`)
  const app = openApp()
  await signIn(app, 'otherOfficer')
  await waitFor(() => expect(app.current.currentUser?.organizationId).toBe(target))
  window.history.replaceState(null, '', '/')
  await backend.sql('update organizations set is_suspended = false where id = $1', [organizationId])
  await backend.sql('update profiles set organization_id = $1 where id = $2', [organizationId, id])
})

it('follows a person into another agency, even without a connection at that moment, and out when removed there', async () => {
  const { id, organizationId } = await findPerson('officer')
  const target = (await findPerson('otherAdmin')).organizationId
  const app = openApp()
  await signIn(app, 'officer')
  await waitFor(() => expect(app.current.organizationName).not.toBeNull())
  await settle()
  // As phones do with an app in the background.
  await liveClient?.disconnect()
  await backend.sql('update profiles set organization_id = $1 where id = $2', [target, id])
  liveClient?.connect()
  await waitFor(() => expect(app.current.currentUser?.organizationId).toBe(target))
  await settle()
  await backend.sql('update profiles set is_active = false where id = $1', [id])
  await waitFor(() => expect(app.current).toMatchObject({ currentUser: null, error: DEACTIVATED }))
  await backend.sql('update profiles set is_active = true, organization_id = $1 where id = $2', [organizationId, id])
})

it('learns of a removal at its heartbeat when no live message came', async () => {
  const { id } = await findPerson('officer')
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const app = openApp()
  await signIn(app, 'officer')
  await settle()
  await changeUnheard('profiles', 'update profiles set is_active = false where id = $1', [id])
  act(() => void vi.advanceTimersByTime(300_000))
  await vi.waitFor(() => expect(app.current).toMatchObject({ currentUser: null, error: DEACTIVATED }), 10_000)
  await backend.sql('update profiles set is_active = true where id = $1', [id])
})

it('tells the people of an agency at once that it was deleted', async () => {
  const email = 'leaver@demo.test'
  const { id } = await readRow<{ id: string }>("insert into organizations (name) values ('Closing') returning id")
  await (await signedInClient(null)).auth.signUp({ email, password: DEMO_PASSWORD })
  const join = () => backend.sql('update profiles set organization_id = $1 where email = $2', [id, email])
  await join()
  const app = openApp()
  await act(() => app.current.login(email, DEMO_PASSWORD))
  await waitFor(() => expect(app.current.organizationName).toBe('Closing'))
  await settle()
  // Whoever keeps the account is left without an agency.
  await backend.sql('update profiles set organization_id = null where email = $1', [email])
  await waitFor(() => expect(app.current.needsOrganization).toBe(true))
  await join()
  await waitFor(() => expect(app.current.needsOrganization).toBe(false))
  await settle()
  interceptRequests(({ url }) => (url.pathname.endsWith('/log_entries') ? 'cut' : undefined))
  const call = { category: 'FIRE', severity: 'HIGH' }
  offlineService.enqueueIncident(String(app.current.currentUser?.id), null, 'Fire', null, call)
  await backend.sql('select delete_organization($1)', [id])
  await waitFor(() => expect(app.current.error).toMatch(/^Your agency has been deleted.*support/))
  expect(app.current.currentUser).toBeNull()
  expect(offlineService.getStatus().pendingCalls, 'what nobody can ever send').toBe(0)
})

it('ends the session of a person who closed the app while signing out, and not the next one', async () => {
  const app = await openSignedIn('officer')
  const release = holdAnswers('/rpc/log_audit_event')
  const leaving = app.current.logout()
  await settle()
  cleanup()
  const reopened = openApp()
  await settle()
  expect(reopened.current.currentUser).toBeNull()
  await signIn(reopened, 'admin')
  release()
  await leaving
  await settle()
  await expectUser(reopened, 'admin')
})

it('takes the operator mark from the backend, not from the copy on the device', async () => {
  const app = await openSignedIn('officer')
  act(() => app.current.updateCurrentUser({ ...(app.current.currentUser as User), isSuperAdmin: true }))
  cleanup()
  const reloaded = openApp()
  expect(reloaded.current.currentUser?.isSuperAdmin).toBe(true)
  await waitFor(() => expect(reloaded.current.currentUser?.isSuperAdmin).toBe(false))
})

it.each([
  [429, 'over_request_rate_limit', 'Too many attempts. Please wait'],
  [400, 'email_not_confirmed', 'sign up again to get a new one'],
])('says what to do next when a sign-in is refused with %i %s', async (status, code, advice) => {
  interceptRequests(({ url }) =>
    url.pathname.endsWith('/token') ? Response.json({ error_code: code, msg: code }, { status }) : undefined,
  )
  const app = openApp()
  await signIn(app, 'officer')
  expect(app.current.error).toContain(advice)
})

it('points people who have only ever used Google to its button', async () => {
  const { id } = await findPerson('otherAdmin')
  await backend.sql("update auth.identities set provider = 'google' where user_id = $1", [id])
  const app = openApp()
  await act(() => app.current.login(` ${DEMO_PEOPLE.otherAdmin.toUpperCase()}`, 'wrong-Password-1'))
  expect(app.current).toMatchObject({
    error: "This account uses Google sign-in. Please use the 'Sign in with Google' button below.",
    isLoading: false,
  })
})

it.each([
  ['GUARD', { message: 'Query timed out' }, { currentUser: { role: 'GUARD', isSuperAdmin: false }, error: null }],
  ['ADMIN', { message: 'Query timed out' }, 'Connection timed out. Please check your internet connection.'],
  ['ADMIN', { code: '42P01' }, 'Database schema not configured. Please contact support.'],
  ['GUARD', { code: 'PGRST301' }, 'Unable to access user data. Please try logging in again.'],
  ['GUARD', { code: '42501' }, 'Access denied. Please contact your administrator.'],
  ['GUARD', { code: 'XX000' }, 'Failed to load user profile.'],
])('lets a %s whose profile fails with %o in, or says why not', async (role, failure, outcome) => {
  const metadata = JSON.stringify({ role })
  await backend.sql('update auth.users set raw_user_meta_data = $2 where email = $1', [DEMO_PEOPLE.officer, metadata])
  interceptRequests(({ url }) =>
    url.pathname.endsWith('/profiles') ? Response.json({ message: '', ...failure }, { status: 400 }) : undefined,
  )
  const app = openApp()
  await signIn(app, 'officer')
  const expected = typeof outcome === 'string' ? { currentUser: null, error: outcome } : outcome
  await waitFor(() => expect(app.current).toMatchObject({ ...expected, isLoading: false }), { timeout: 3000 })
})

it('records the sign-in of a person whose profile came late', async () => {
  await backend.sql(`update auth.users set raw_user_meta_data = '{"role": "GUARD"}' where email = $1`, [
    DEMO_PEOPLE.officer,
  ])
  let isSlow = true
  interceptRequests(({ url }) =>
    isSlow && url.pathname.endsWith('/profiles') ? Response.json({ message: 'Timed out' }, { status: 400 }) : undefined,
  )
  const app = await openSignedIn('officer')
  expect(app.current.currentUser?.organizationId).toBeUndefined()
  isSlow = false
  await waitFor(() => expect(app.current.currentUser?.organizationId).toBeDefined(), { timeout: 4000 })
  await waitFor(() => expect(localStorage.getItem('tq_session_id')).not.toBeNull())
})

it('renews the session in time, and warns an officer on patrol when that fails', async () => {
  await openSignedIn('officer')
  await settle()
  cleanup()
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'], now: Date.now() })
  openApp()
  localStorage.setItem('tq_active_site', '{}')
  vi.setSystemTime(Date.now() - 2 * 60 * 60_000)
  const afterClockChange = await trackRequests(async () => {
    act(() => void vi.advanceTimersByTime(300_000))
    await settle()
  })
  expect(afterClockChange).toContain('POST /auth/v1/token')

  interceptRequests(({ url }) =>
    url.search.includes('refresh_token') ? Response.json({ msg: 'No such token' }, { status: 400 }) : undefined,
  )
  vi.setSystemTime(Date.now() + 46 * 60_000)
  act(() => void vi.advanceTimersByTime(300_000))
  await settle()
  expect(screen.getByRole('alert').textContent).toBe('Session expiring soon. Data will be saved locally.')

  interceptRequests(null)
  const requests = await trackRequests(async () => {
    act(() => void vi.advanceTimersByTime(300_000))
    await settle()
  })
  expect(screen.queryByRole('alert')).toBeNull()
  expect(requests).toContain('POST /auth/v1/token')
})

it('records no sign-in of somebody who has left before that in the name of the next person', async () => {
  const app = openApp()
  localStorage.setItem('tq_session_id', crypto.randomUUID())
  const release = holdAnswers('force_logout_at=is.null')
  await signIn(app, 'officer')
  await expectUser(app, 'officer')
  await settle()
  await act(() => app.current.logout())
  await signIn(app, 'admin')
  await expectUser(app, 'admin')
  const actors: unknown[] = []
  interceptRequests(({ url, body }) => {
    if (url.pathname.endsWith('/log_audit_event')) actors.push(JSON.parse(String(body)).p_metadata.email)
    return undefined
  })
  release()
  await settle()
  expect(actors).not.toContain(DEMO_PEOPLE.officer)
})

it('learns of a sign-in ended by an administrator also when its row could not be recorded', async () => {
  interceptRequests(({ url }) => (url.pathname.endsWith('/user_sessions') ? 'cut' : undefined))
  await openSignedIn('officer')
  cleanup()
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const reloaded = openApp()
  await settle()
  await backend.sql('delete from auth.sessions where user_id = $1', [reloaded.current.currentUser?.id])
  act(() => void vi.advanceTimersByTime(300_000))
  const signedOut = { currentUser: null, error: expect.stringContaining('by an administrator') }
  await vi.waitFor(() => expect(reloaded.current).toMatchObject(signedOut), 5000)
})

it('records a new password once, however many tabs are open', async () => {
  await openSignedIn('admin')
  await openOtherTab().updateUser({ password: 'Another-Password-2' })
  await settle()
  await updatePassword(DEMO_PASSWORD)
  await settle()
  const changes = await backend.sql(
    "select from audit_logs where action = 'password_changed' and created_at > now() - interval '1 minute'",
  )
  expect(changes).toHaveLength(1)
})
