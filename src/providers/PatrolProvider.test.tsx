import { act, cleanup, renderHook, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { pathStorageKey, SESSION_ID_KEY, STORAGE_KEYS } from '../config/storageKeys'
import { readCheckpoints } from '../services/checkpointService'
import { fetchShiftPath } from '../services/guardPathService'
import { startPatrol as startBackendPatrol } from '../services/guardService'
import { playCheckpointWarningCue } from '../services/haptics'
import { offlineService } from '../services/offlineService'
import { saveShiftReport } from '../services/reportService'
import { sendPendingShiftReports } from '../services/reports/pendingReportWatch'
import { enqueuePendingShiftReport } from '../services/reports/pendingShiftReports'
import { createShiftEvent } from '../services/shiftService'
import { fetchSitesById } from '../services/siteService'
import { backend, type DemoPerson, holdAnswers, interceptRequests, signedInClient, signIn } from '../testing/backend'
import { changeUnheard, findPerson, readRow } from '../testing/rows'
import type { AuthContextValue } from '../types/auth'
import { ShiftEventType } from '../types/shift'
import type { Site } from '../types/site'
import { UserRole } from '../types/user'
import { forgetOnDevice } from '../utils/forgetPerson'
import { DAY_AND_TIME } from '../utils/timeOfDay'
import { wait } from '../utils/wait'
import { AuthContext } from './AuthProvider'
import { DataContext, type DataContextValue } from './DataProvider'
import { NavigationProvider, useNavigation } from './NavigationProvider'
import { PatrolProvider, usePatrol } from './PatrolProvider'
import { keepBegunStart } from './patrol/begunStart'
import { keepPatrolHere } from './patrol/patrolStore'
import { ToastProvider, useToast } from './ToastProvider'

vi.mock('../services/haptics')

const CARD = { number: 'G1', type: 'UNARMED', frontImage: 'front.jpg', backImage: '', validationStatus: 'validated' }

let auth: AuthContextValue
let site: Site
let sites: Site[]

function Providers({ children }: { children: ReactNode }) {
  const data = { sites, refreshData: async () => {}, setUsers: () => {} } as unknown as DataContextValue
  return (
    <ToastProvider>
      <AuthContext value={auth}>
        <DataContext value={data}>
          <NavigationProvider>
            <PatrolProvider>{children}</PatrolProvider>
          </NavigationProvider>
        </DataContext>
      </AuthContext>
    </ToastProvider>
  )
}

function useApp() {
  const { guardViewMode, adminViewMode, setGuardViewMode } = useNavigation()
  return { patrol: usePatrol(), view: guardViewMode, setGuardViewMode, adminView: adminViewMode, toast: useToast() }
}

/** The app on one phone, once it knows whether a patrol is running. */
async function open() {
  const app = renderHook(useApp, { wrapper: Providers })
  await waitFor(() => expect(app.result.current.patrol.isSessionRestored).toBe(true), { timeout: 15_000 })
  return {
    ...app,
    start: () => act(() => app.result.current.patrol.startPatrol(site)),
    end: () => act(() => app.result.current.patrol.endShift()),
    toasts: () => app.result.current.toast.toasts.map(({ title }) => title),
    readToast: (wanted: string) => app.result.current.toast.toasts.find(({ title }) => title === wanted)?.message,
  }
}

const readRecords = async () => ({
  shifts: await backend.sql('select status from shifts'),
  hours: await backend.sql('select status from time_logs'),
  events: (await backend.sql<{ event_type: string }>('select event_type from shift_events order by 1')).map(
    (row) => row.event_type,
  ),
  entries: (
    await backend.sql<{ action: string }>(`select metadata ->> 'action' as action from log_entries order by 1`)
  ).map((row) => row.action),
})
const WHOLE_PATROL = {
  shifts: [{ status: 'COMPLETED' }],
  hours: [{ status: 'PENDING' }],
  events: ['SHIFT_END', 'SHIFT_START'],
  entries: ['PATROL_END', 'PATROL_START'],
}
/** Hours of less than a minute are none. */
const letTimePass = async () => {
  for (const [table, column] of [
    ['guards', 'shift_start_time'],
    ['shifts', 'start_time'],
  ]) {
    await backend.sql(`alter table ${table} disable trigger user`)
    await backend.sql(`update ${table} set ${column} = ${column} - interval '8 hours'`)
    await backend.sql(`alter table ${table} enable trigger user`)
  }
}

beforeEach(async () => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  for (const table of ['guards', 'shifts', 'time_logs', 'log_entries']) await backend.sql(`delete from ${table}`)
  await enter('officer')
  const row = await readRow<Site>('select id, name from sites where organization_id = $1 limit 1', [
    auth.currentUser?.organizationId,
  ])
  site = { ...row, location: { lat: 40, lng: -70, timestamp: 0 }, checkpoints: await readCheckpoints(row.id) } as Site
  sites = [site]
})
afterEach(() => {
  cleanup()
  interceptRequests(null)
  localStorage.clear()
})

async function enter(person: DemoPerson) {
  await signIn(person)
  const guardCard = { ...CARD, expiration: Date.now() + 1e10 }
  const currentUser = { ...(await findPerson(person)), name: 'Ruben Castillo', role: 'GUARD', guardCard }
  auth = { currentUser, dbConnected: true } as unknown as AuthContextValue
}

it('begins and ends a patrol once, however often the officer taps', async () => {
  const app = await open()
  const started = await act(async () => {
    const { startPatrol } = app.result.current.patrol
    return Promise.all([startPatrol(site), startPatrol(site)])
  })
  expect(started).toEqual([true, false])
  expect(app.result.current.view).toBe('ACTIVE_PATROL')
  expect(await app.start()).toBe(false)
  expect(app.toasts()).toContain('Already on Patrol')

  await letTimePass()
  await act(() => app.result.current.patrol.restoreSession())
  const ended = await act(async () => {
    const { endShift } = app.result.current.patrol
    return Promise.all([endShift(), endShift()])
  })
  expect(ended).toEqual([true, true])
  expect(app.result.current).toMatchObject({ view: 'DASHBOARD', patrol: { activeSite: null, shiftId: null } })
  expect(
    Object.keys(localStorage).filter((key) => /^tq_(active_site|start_time|shift_id|path_|logs_)/.test(key)),
  ).toEqual([])
  expect(await readRecords()).toEqual(WHOLE_PATROL)
})

it('leaves an officer in the set-up of a patrol who was quicker than the backend', async () => {
  const release = holdAnswers('/guards')
  const { result } = renderHook(useApp, { wrapper: Providers })
  act(() => result.current.setGuardViewMode('PATROL_SETUP'))
  release()
  await waitFor(() => expect(result.current.patrol.isSessionRestored).toBe(true), { timeout: 15_000 })
  expect(result.current.view).toBe('PATROL_SETUP')
})

it('marks its device as on patrol at once, so that the next one does not sign it out', async () => {
  const { id: userId, organizationId } = await findPerson('officer')
  const row = { user_id: userId, organization_id: organizationId }
  const { data } = await (await signedInClient('officer')).from('user_sessions').insert(row).select('id').single()
  localStorage.setItem(SESSION_ID_KEY, data?.id)
  const app = await open()
  await app.start()
  const readMark = () => readRow('select is_on_patrol from user_sessions where id = $1', [data?.id])
  await vi.waitFor(async () => expect(await readMark()).toEqual({ is_on_patrol: true }), 5000)
})

it.each([
  ['cut off', () => 'cut' as const],
  ['refused', () => Response.json({ success: false, error: 'Not now' })],
])('closes the shift from the phone when the server is %s', async (_, answer) => {
  const app = await open()
  await app.start()
  await letTimePass()
  await act(() => app.result.current.patrol.restoreSession())
  interceptRequests(({ url }) => (url.pathname.endsWith('/end-shift') ? answer() : undefined))
  expect(await app.end()).toBe(true)
  await waitFor(async () => expect(await readRecords()).toEqual(WHOLE_PATROL))
})

it('ends a patrol without a network at once, and on the backend with its report', async () => {
  const app = await open()
  await app.start()
  await letTimePass()
  await act(() => app.result.current.patrol.restoreSession())
  const { shiftId, shiftStartTime } = app.result.current.patrol
  const at = Date.now() - 3_600_000
  // A page that ended too early has left it.
  const position = { lat: 40, lng: -70, timestamp: at }
  localStorage.setItem(pathStorageKey(String(auth.currentUser?.id)), JSON.stringify([{ ...position, shiftId }]))
  interceptRequests(() => 'cut')
  const report = { shiftId, shiftStartTime, shiftEndTime: at, guardId: auth.currentUser?.id, guardName: 'Ruben' }
  const saving = saveShiftReport({ ...report, summary: 'Quiet', durationHours: 7, status: 'COMPLETED' } as never)
  await expect(saving).rejects.toMatchObject({ savedLocally: true })
  expect(await act(() => app.result.current.patrol.endShift({ at, isReportWaiting: true }))).toBe(true)
  expect(app.result.current.patrol.activeSite).toBeNull()
  expect(app.readToast('Shift Ended'), 'a closed app sends nothing').toContain('once this app is open')
  interceptRequests(({ url }) => (url.pathname.endsWith('/shift_reports') ? 'cut' : undefined))
  expect(await app.start(), 'while the end does not get through').toBe(false)
  expect(app.readToast('Cannot Start Patrol')).toMatch('still being sent')

  const isAsked = vi.fn()
  interceptRequests(({ url }) => void (url.searchParams.get('select')?.includes('shift_id,sites') && isAsked()))
  const release = holdAnswers('sites%3Asite_id')
  const checked = act(() => app.result.current.patrol.restoreSession())
  await vi.waitFor(() => expect(isAsked).toHaveBeenCalled())
  expect(await sendPendingShiftReports()).toBe(true)
  release()
  await checked
  expect(app.result.current.patrol.activeSite, 'was still running when the backend was asked').toBeNull()
  expect(await app.start(), 'the next one').toBe(true)
  expect(await readRow('select status, end_time from shifts where id = $1', [shiftId])).toEqual({
    status: 'COMPLETED',
    end_time: new Date(at).toISOString(),
  })
  await waitFor(async () => expect(await fetchShiftPath(String(shiftId))).toEqual([position]), { timeout: 15_000 })
})

it('keeps the patrol for an officer who has to sign in again', async () => {
  const app = await open()
  await app.start()
  interceptRequests(({ url }) =>
    url.pathname.endsWith('/end-shift')
      ? Response.json({ error: 'Please sign in again.' }, { status: 401 })
      : undefined,
  )
  expect(await app.end()).toBe(false)
  expect(app.toasts()).toContain('Session Expired')
  expect(app.result.current.patrol.activeSite?.id).toBe(site.id)
  interceptRequests(null)
  expect(await app.end()).toBe(true)
})

it('leads to the patrol that was begun on another phone', async () => {
  const app = await open()
  const shiftId = crypto.randomUUID()
  const begun = { user_id: auth.currentUser?.id, status: 'ON_PATROL', site_id: site.id, shift_id: shiftId }
  const phone = await signedInClient('officer')
  await phone
    .from('guards')
    .upsert({ ...begun, shift_start_time: new Date().toISOString() }, { onConflict: 'user_id' })
    .throwOnError()
  expect(await app.start()).toBe(false)
  act(() => app.result.current.toast.toasts[0]?.onResume?.())
  const known = { shiftId, activeSite: { id: site.id } }
  await waitFor(() => expect(app.result.current.patrol).toMatchObject({ ...known, isHere: false }))
  expect(app.toasts(), 'which has nothing left to say').not.toContain('Cannot Start Patrol')
  act(() => app.result.current.patrol.takeUpPatrol(app.result.current.patrol.shiftId ?? ''))
  expect(app.result.current.patrol.isHere, 'once it is worked with').toBe(true)
  expect(app.toasts()).toContain('Another Phone Was on This Patrol')
})

it('ends the watch that its officer has confirmed, not the next one, of which this phone has just learnt', async () => {
  const app = await open()
  await app.start()
  await letTimePass()
  const { activeSite, shiftId, shiftStartTime } = app.result.current.patrol
  const officer = auth.currentUser?.id
  await backend.sql('select close_shift($1)', [officer])
  const next = crypto.randomUUID()
  const begun = { user_id: officer, status: 'ON_PATROL', site_id: site.id, shift_id: next }
  const phone = await signedInClient('officer')
  await phone
    .from('guards')
    .upsert({ ...begun, shift_start_time: new Date().toISOString() }, { onConflict: 'user_id' })
    .throwOnError()
  await act(() => app.result.current.patrol.restoreSession())
  expect(app.result.current.patrol.shiftId).toBe(next)
  const watch = { site: activeSite as Site, shiftId: String(shiftId), shiftStartTime: Number(shiftStartTime) }
  expect(await act(() => app.result.current.patrol.endShift({ at: Date.now(), watch }))).toBe(true)
  expect(app.result.current.patrol.shiftId).toBe(next)
  expect(await readRow('select status from shifts where id = $1', [next])).toEqual({ status: 'ACTIVE' })
  const told = await readRow("select metadata ->> 'action' as action from log_entries where id = $1", [shiftId])
  expect(told, 'by which the office learns of a later end').toEqual({ action: 'PATROL_END' })
})

it('begins no patrol with an expired licence', async () => {
  Object.assign(auth.currentUser?.guardCard ?? {}, { expiration: Date.now() - 1e10 })
  const app = await open()
  expect(await app.start()).toBe(false)
  expect(app.toasts()).toEqual(['Cannot Start Patrol'])
  expect(await readRecords()).toMatchObject({ shifts: [], entries: [] })
})

it('tells the administrators of a start away from the site', async () => {
  await backend.sql('delete from admin_alerts')
  const app = await open()
  const place = { guardLocation: { lat: 40.01, lng: -70 }, distanceToSite: 1100, accuracy: 10 }
  const options = { ...place, overrideUsed: true, reason: 'OFF_SITE' } as const
  expect(await act(() => app.result.current.patrol.startPatrol(site, options))).toBe(true)
  const { shiftId, shiftStartTime } = app.result.current.patrol
  const readPath = () => fetchShiftPath(String(shiftId))
  // The position that was judged is the first of the path.
  const first = { ...place.guardLocation, timestamp: shiftStartTime }
  await waitFor(async () => expect(await readPath()).toEqual([first]), { timeout: 10_000 })
  const readAlerts = () => backend.sql('select type from admin_alerts order by type')
  await waitFor(async () =>
    expect(await readAlerts()).toEqual([{ type: 'GPS_OVERRIDE' }, { type: 'LOCATION_MISMATCH' }]),
  )
  const readTold = () => backend.sql("select from shift_events where shift_id = $1 and event_type = 'ALERT'", [shiftId])
  await waitFor(async () => expect(await readTold()).toHaveLength(1))
})

it('tells nobody of a start within the radius of a large site', async () => {
  await backend.sql('delete from admin_alerts')
  const app = await open()
  const place = { guardLocation: { lat: 40.0063, lng: -70 }, distanceToSite: 700, accuracy: 10 }
  const options = { ...place, overrideUsed: false, reason: null }
  const port = { ...site, geofenceRadius: 800 }
  expect(await act(() => app.result.current.patrol.startPatrol(port, options))).toBe(true)
  await wait(1000)
  expect(await backend.sql('select type, details from admin_alerts')).toEqual([])
})

it.each([
  [200, 250, false, true],
  [200, 250, true, null],
  [900, 250, false, null],
  [900, 5000, false, null],
])('knows whether an officer indoors began on site: %d m away, ±%d m, old: %s', async (...start) => {
  const [distanceToSite, accuracy, isPlaceOld, isOnSite] = start
  const app = await open()
  const guardLocation = { lat: 40 + distanceToSite / 111_195, lng: -70 }
  const options = { guardLocation, distanceToSite, accuracy, overrideUsed: true, reason: null, isPlaceOld }
  expect(await act(() => app.result.current.patrol.startPatrol(site, options))).toBe(true)
  const query = "select metadata -> 'isOnSite' as told from log_entries where metadata ->> 'action' = 'PATROL_START'"
  await waitFor(async () => expect(await backend.sql(query)).toEqual([{ told: isOnSite }]))
})

it('tells them also when the phone finds its place after the start only', async () => {
  await backend.sql('delete from admin_alerts')
  const coords = { latitude: Number(site.location.lat) + 0.02, longitude: site.location.lng, accuracy: 10 }
  const getCurrentPosition = (found: (fix: object) => void) => found({ coords, timestamp: Date.now() })
  const getGeolocation = vi.spyOn(navigator, 'geolocation', 'get')
  getGeolocation.mockReturnValue({ getCurrentPosition } as unknown as Geolocation)
  const app = await open()
  const options = { guardLocation: null, overrideUsed: false, reason: null }
  expect(await act(() => app.result.current.patrol.startPatrol(site, options))).toBe(true)
  const readAlerts = () => backend.sql('select type from admin_alerts')
  await waitFor(async () => expect(await readAlerts()).toEqual([{ type: 'LOCATION_MISMATCH' }]))
  getGeolocation.mockRestore()
})

it('finds the patrol again after a reload, and keeps it while the backend is out of reach', async () => {
  const first = await open()
  await first.start()
  const { shiftId, shiftStartTime } = first.result.current.patrol
  first.unmount()

  interceptRequests(() => Response.json({ message: 'The database is restarting' }, { status: 500 }))
  const offline = await open()
  expect(offline.toasts()).toEqual(['Connectivity Issue'])
  await act(() => offline.result.current.patrol.restoreSession())
  expect(offline.toasts(), 'said once').toEqual(['Connectivity Issue'])
  expect(offline.result.current.patrol).toMatchObject({ shiftId, shiftStartTime, activeSite: { id: site.id } })
  offline.unmount()

  interceptRequests(null)
  localStorage.clear()
  await signIn('officer')
  const other = await open()
  expect(other.result.current).toMatchObject({ view: 'ACTIVE_PATROL', patrol: { shiftId, shiftStartTime } })
  expect(await other.start(), 'one patrol for all phones').toBe(false)
})

it('goes on to the next site with another window of the same phone, also without a network', async () => {
  const app = await open()
  await app.start()
  const userId = auth.currentUser?.id
  interceptRequests(() => 'cut')
  const clinic = { ...site, id: crypto.randomUUID(), name: 'Clinic' }
  localStorage.setItem(STORAGE_KEYS.ACTIVE_SITE, JSON.stringify(clinic))
  localStorage.setItem(STORAGE_KEYS.SHIFT_ID, 'next')
  const hear = () => act(() => window.dispatchEvent(new Event('storage')))
  hear()
  expect(app.result.current.patrol.activeSite?.name, 'a patrol of somebody else').toBe(site.name)
  keepPatrolHere(userId, 'next')
  hear()
  expect(app.result.current.patrol).toMatchObject({ shiftId: 'next', isHere: true, activeSite: { name: 'Clinic' } })
})

it('leaves a patrol whose end was confirmed before the app was closed, also without a network', async () => {
  const first = await open()
  await first.start()
  const { shiftId, shiftStartTime } = first.result.current.patrol
  interceptRequests(() => 'cut')
  const shiftEndTime = Number(shiftStartTime) + 1000
  await enqueuePendingShiftReport({
    ...{ shiftId, shiftStartTime, shiftEndTime, guardId: auth.currentUser?.id, guardName: 'Ruben Castillo' },
    ...{ siteId: site.id, siteName: site.name, summary: 'Quiet.', durationHours: 0, status: 'COMPLETED' },
  } as never)
  const stored = { ...localStorage }
  act(() => void window.dispatchEvent(new StorageEvent('storage', { key: STORAGE_KEYS.SHIFT_ID })))
  await waitFor(() => expect(first.result.current.patrol.activeSite, 'in a second window').toBeNull())
  first.unmount()
  Object.assign(localStorage, stored)
  const next = await open()
  expect(next.result.current.patrol.activeSite).toBeNull()
  expect(next.readToast('Shift Ended')).toBe(
    `Your patrol at ${site.name} has ended: ${DAY_AND_TIME.format(shiftEndTime)}.`,
  )

  let isDead = true
  interceptRequests(({ url }) => {
    if (url.pathname.endsWith('/guards')) isDead = false
    return isDead ? 'cut' : undefined
  })
  expect(await next.start(), 'though the line comes back only while it begins').toBe(true)
})

it('goes on with a start whose answer came after the page had ended', async () => {
  const [shiftId, entryId] = [crypto.randomUUID(), crypto.randomUUID()]
  const { id = '', organizationId } = auth.currentUser ?? {}
  const options = { guardLocation: { lat: 40, lng: -70 }, accuracy: 9, overrideUsed: false, reason: null }
  keepBegunStart({ shiftId, entryId, options })
  keepBegunStart({ shiftId: 'refused', entryId: '' })
  await startBackendPatrol(id, site.id, site.name, UserRole.GUARD, organizationId, shiftId)
  // The page may have come as far as this.
  await createShiftEvent(shiftId, organizationId ?? '', ShiftEventType.SHIFT_START, 'Patrol started')
  const app = await open()
  await waitFor(() => expect(app.toasts()).toEqual(['Patrol Started']))
  expect(app.result.current.patrol).toMatchObject({ shiftId, isHere: true })
  const start = await readRow('select id, location_lat as lat from log_entries where shift_id = $1', [shiftId])
  expect(start).toEqual({ id: entryId, lat: 40 })
  app.unmount()
  await open()
  expect((await readRecords()).events).toEqual(['SHIFT_START'])
})

it('opens the patrol of an administrator on the device that began it alone', async () => {
  auth = { ...auth, currentUser: { ...auth.currentUser, role: 'ADMIN' } } as AuthContextValue
  const office = await open()
  const phone = await open()
  await phone.start()
  await waitFor(() => expect(office.result.current.patrol.activeSite?.id).toBe(site.id), { timeout: 10_000 })
  expect(office.result.current.adminView).toBe('DASHBOARD')
  expect((await open()).result.current.adminView, 'after a reload').toBe('PATROL')
  interceptRequests(() => 'cut')
  expect((await open()).result.current.adminView, 'also without a line').toBe('PATROL')
  interceptRequests(null)
  window.history.replaceState(null, '', '/dashboard/personnel/1')
  expect((await open()).result.current.adminView, 'by the link of an alert').toBe('DASHBOARD')
  window.history.replaceState(null, '', '/dashboard')
  localStorage.clear()
  await signIn('officer')
  for (const visit of ['on another device', 'and after a reload there']) {
    expect((await open()).result.current.adminView, visit).toBe('DASHBOARD')
  }
})

it('ends the patrol that an administrator has ended, and says so', async () => {
  vi.mocked(playCheckpointWarningCue).mockClear()
  const app = await open()
  await app.start()
  const admin = await signedInClient('admin')
  await admin.functions.invoke('end-shift', { body: { targetUserId: auth.currentUser?.id } })
  await waitFor(() => expect(app.result.current.patrol.activeSite).toBeNull(), { timeout: 10_000 })
  expect(app.readToast('Shift Ended')).toMatch(/^Your office or another phone ended your patrol/)
  expect(playCheckpointWarningCue, 'the phone may be in a pocket').toHaveBeenCalledTimes(1)
  const ended = 'select actor_email from audit_logs where action = $1 and resource_id = $2'
  expect(await backend.sql(ended, ['patrol_ended', auth.currentUser?.id])).toEqual([{ actor_email: 'admin@demo.test' }])
  expect(localStorage.getItem(STORAGE_KEYS.ACTIVE_SITE)).toBeNull()
  await (await open()).start()
  await act(() => app.result.current.patrol.restoreSession())
  expect(app.readToast('Shift Ended'), 'over the next patrol, begun on another phone').toBeUndefined()
})

it('tells of an end by the office after the sign-in, when the phone was signed out before it could', async () => {
  const app = await open()
  const enterApp = async (person: DemoPerson) => {
    await enter(person)
    app.rerender()
    await waitFor(() => expect(app.result.current.patrol.isSessionRestored).toBe(true), { timeout: 10_000 })
    return app.readToast('Shift Ended')
  }
  await app.start()
  await letTimePass()
  const shiftId = String(app.result.current.patrol.shiftId)
  // The line is too bad for it.
  interceptRequests(({ body }) => (JSON.stringify(body ?? '').includes('Still here') ? 'cut' : undefined))
  offlineService.enqueueObservation(String(auth.currentUser?.id), null, 'Still here', null, { shiftId })
  auth = { ...auth, currentUser: null }
  app.rerender()
  forgetOnDevice()
  const admin = await signedInClient('admin')
  await admin.functions.invoke('end-shift', { body: { targetUserId: (await findPerson('officer')).id } })
  await backend.sql("update time_logs set end_time = start_time + interval '5 hours'")
  const hours = await readRow<{ end_time: string }>('select end_time from time_logs')
  expect(await enterApp('admin'), 'to whoever else uses the phone').toBeUndefined()
  await backend.sql(
    `insert into guard_cards select (jsonb_populate_record(g, jsonb_build_object('id', gen_random_uuid(), 'user_id', $1::uuid))).*
     from guard_cards g join profiles p on p.id = g.user_id where p.email = 'officer@demo.test'`,
    [auth.currentUser?.id],
  )
  for (const move of [app.start, app.end]) expect(await move()).toBe(true)
  act(() => app.result.current.toast.clearAll())
  auth = { ...auth, currentUser: null }
  app.rerender()
  forgetOnDevice()
  await backend.sql("update guards set updated_at = now() - interval '1 hour'")
  // One report each half minute, and earlier tests have sent theirs.
  const readClock = Date.now
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => readClock() + 60_000)
  expect(await enterApp('officer')).toBe(
    `Your office or another phone ended your patrol at ${site.name}: ${DAY_AND_TIME.format(Date.parse(hours.end_time))}. What this phone has yet to send may add to that.`,
  )
  offlineService.clearQueue()
  // The office may be looking for the officer.
  const heard = "select from guards where updated_at > now() - interval '1 minute'"
  await waitFor(async () => expect(await backend.sql(heard)).toHaveLength(1), { timeout: 10_000 })
  clock.mockRestore()
  app.unmount()
  expect((await open()).toasts(), 'said once').toEqual([])
})

it('leaves a patrol that was ended elsewhere on the screen until the officer has written down what happened', async () => {
  const app = await open()
  await app.start()
  act(() => app.result.current.patrol.setWriting(true))
  const admin = await signedInClient('admin')
  await admin.functions.invoke('end-shift', { body: { targetUserId: auth.currentUser?.id } })
  await act(() => app.result.current.patrol.restoreSession())
  expect(app.result.current.patrol.activeSite?.id).toBe(site.id)

  // The sheet was forgotten.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 15 * 60_000)
  await act(() => app.result.current.patrol.restoreSession())
  clock.mockRestore()
  expect(app.result.current.patrol.activeSite).toBeNull()
})

it('follows what administrators change at the site, and keeps the scans that wait on the phone', async () => {
  const app = await open()
  ;[site] = (await fetchSitesById([site.id])) as [Site]
  await app.start()
  const gate = site.checkpoints[0]?.id
  const scannedAt = Date.now()
  act(() => app.result.current.patrol.persistCheckpointLastScanned(site.id, String(gate), scannedAt))
  await backend.sql("insert into checkpoints (site_id, name) values ($1, 'New door')", [site.id])
  await backend.sql("update sites set instructions = 'Mind the dog' where id = $1", [site.id])
  // An officer's list tells when a site was changed, but has no checkpoints.
  sites = (await fetchSitesById([site.id])).map((listed) => ({ ...listed, checkpoints: [] }))
  app.rerender()
  await waitFor(() => expect(app.result.current.patrol.activeSite?.instructions).toBe('Mind the dog'))
  const { checkpoints = [], news } = app.result.current.patrol.activeSite ?? {}
  expect(news).toEqual(['orders', 'checkpoints'])
  expect(checkpoints).toHaveLength(site.checkpoints.length + 1)
  expect(checkpoints.find(({ id }) => id === gate)).toMatchObject({ lastScanned: scannedAt })
  expect(checkpoints.find(({ name }) => name === 'New door')).toMatchObject({ knownSince: expect.any(Number) })
  app.unmount()
  const { result } = await open()
  expect(result.current.patrol.activeSite?.news, 'in an app opened anew').toEqual(news)
  act(() => result.current.patrol.closeSiteNews())
  expect(result.current.patrol.activeSite?.news).toBeUndefined()
})

it.each([false, true])('finds an end of which no live message came (of a locked shift: %s)', async (wasLocked) => {
  const app = await open()
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  await app.start()
  await backend.sql(
    "update shifts set start_time = now() - interval '1 hour', locked_at = case when $1 then now() end where status = 'ACTIVE'",
    [wasLocked],
  )
  await changeUnheard('guards', `select close_shift(user_id, now(), null, true) from guards where status = 'ON_PATROL'`)
  const readHeard = () => readRow<{ at: string }>('select updated_at as at from guards')
  const { at: heardBefore } = await readHeard()
  // One report each half minute, and earlier tests have sent theirs.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + (wasLocked ? 180_000 : 60_000))
  vi.advanceTimersByTime(60_000)
  await vi.waitFor(() => expect(app.result.current.patrol.activeSite).toBeNull(), 10_000)
  vi.useRealTimers()
  expect(app.readToast('Shift Auto-Ended')).toMatch(/^Your phone was not heard of for long/)
  if (wasLocked) {
    await wait(500)
    expect((await readHeard()).at, 'a tablet that lies there').toEqual(heardBefore)
    const { is_unheard } = await readRow('select is_unheard from shifts order by created_at desc limit 1')
    expect(is_unheard, 'but has nothing left to send').toBe(false)
    window.dispatchEvent(new Event('pointerdown'))
  }
  await vi.waitFor(async () => expect((await readHeard()).at).not.toEqual(heardBefore), 10_000)
  clock.mockRestore()
})

it('does not take a new patrol for ended because of what was read before it', async () => {
  const app = await open()
  const release = holdAnswers('/rest/v1/guards')
  const checked = act(() => app.result.current.patrol.restoreSession())
  release()
  await app.start()
  await checked
  expect(app.result.current.patrol.activeSite?.id).toBe(site.id)
})

it('finds the patrol of an officer who signs in again while a check from before that hangs', async () => {
  const app = await open()
  await app.start()
  const release = holdAnswers('/rest/v1/guards')
  const checked = app.result.current.patrol.restoreSession()
  // It has asked by then.
  await new Promise((done) => setTimeout(done, 100))
  const signedIn = auth
  for (const next of [{ ...auth, currentUser: null }, signedIn]) {
    auth = next
    app.rerender()
  }
  expect(app.result.current.patrol.activeSite).toBeNull()
  release()
  await act(() => checked)
  await waitFor(() => expect(app.result.current.patrol.activeSite?.id).toBe(site.id))
})
