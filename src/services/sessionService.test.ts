/*
 * Runs the session functions against the test backend, first as an officer's device and then as an
 * administrator, and checks the outcome with direct SQL. The shared client is signed in as the
 * person under test, while further devices get clients of their own through signedInClient. Each
 * test begins without sessions and without a stored policy, so counts over the whole table are
 * exact and the default limits apply unless a test stores others.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signedInClient, signIn } from '../testing/backend'
import { findPerson, readRow } from '../testing/rows'
import { requireBackendClient } from './backendClient'
import {
  forceLogoutSession,
  forceLogoutUser,
  getOrganizationSessions,
  getSessionStats,
  getUserSessions,
} from './people/sessionOversight'
import { checkSessionValid, createSession, endSession, resumeSession, updateSessionActivity } from './sessionService'

type Person = Awaited<ReturnType<typeof findPerson>>

let officer: Person
let admin: Person

beforeAll(async () => {
  ;[officer, admin] = await Promise.all([findPerson('officer'), findPerson('admin')])
})

beforeEach(async () => {
  await backend.sql('delete from user_sessions')
  await backend.sql('update organizations set session_settings = null')
})

/**
 * createSession gives null when no backend is configured; throwing here spares the tests a null
 * check.
 */
const open = async () => {
  const session = await createSession(officer.id, officer.organizationId)
  if (!session) throw new Error('No session')
  return session
}
/**
 * Row n was created n hours ago, but all rows of one call share the same last activity. The
 * creation time therefore decides which of them are retired first.
 */
const addSessions = (count: number, person = officer, idle = '0 minutes') =>
  backend.sql(
    `insert into user_sessions (user_id, organization_id, device_type, created_at, last_active_at)
     select $1, $2, 'mobile', now() - n * interval '1 hour', now() - $4::interval from generate_series(1, $3) n`,
    [person.id, person.organizationId, count, idle],
  )
const countActive = async () =>
  (await readRow<{ count: number }>('select count(*)::int as count from user_sessions where is_active')).count

describe('a signed-in device', () => {
  // Repeated before each test, because some of them end the officer's sign-in.
  beforeEach(async () => {
    await signIn('officer')
  })

  // The numbers are the active sessions before and after one more sign-in. Six and the new one
  // make seven, of which five stay; four and the new one just fit. The last case stores the limit
  // under its older camelCase key, which createSession still reads.
  it.each([
    ['6 sessions, by default', null, 6, 5],
    ['4 sessions, by default', null, 4, 5],
    ['an older record of the policy', { maxSessionsPerUser: 2 }, 6, 2],
  ])('retires the oldest beyond the limit: %s', async (_, settings, before, after) => {
    // Null has to reach the column as an SQL null, not as the JSON text "null".
    await backend.sql('update organizations set session_settings = $1', [settings && JSON.stringify(settings)])
    await addSessions(before)
    const session = await open()
    expect(await countActive()).toBe(after)
    expect((await getUserSessions(officer.id))[0]?.id).toBe(session.id)
    // A precision of -4 allows a difference of just under five seconds from the default of 480
    // minutes.
    expect(session.expiresAt).toBeCloseTo(Date.now() + 480 * 60_000, -4)
  })

  it('is signed out when it is one too many, and counts no more once its sign-in has ended', async () => {
    await backend.sql('update organizations set session_settings = $1', ['{"max_sessions_per_user": 2}'])
    const readSites = async (device: SupabaseClient) => (await device.from('sites').select('id')).data?.length
    const [patrolling, first, second] = await Promise.all([1, 2, 3].map(() => signedInClient('officer')))
    if (!patrolling || !first || !second) throw new Error('Three devices are needed')
    // Inserted one after another, so that the first ordinary device is the one used least
    // recently.
    for (const device of [patrolling, first, second]) {
      const is_on_patrol = device === patrolling
      const row = { user_id: officer.id, organization_id: officer.organizationId, is_on_patrol }
      await device.from('user_sessions').insert(row).throwOnError()
    }
    // The limit of 2 does not count the patrol. The first device, the second and this one make
    // three, so the first is retired.
    await open()
    // A reload that has lost the row's id opens a new one in its place.
    await open()
    // The patrol, the second device and this one's latest row. Had the earlier row of this device
    // still counted, the second device would have been retired too.
    expect(await countActive()).toBe(3)
    expect(await readSites(first)).toBe(0)
    expect(await readSites(patrolling)).toBeGreaterThan(0)
    expect(await readSites(second)).toBeGreaterThan(0)
    await patrolling.auth.signOut({ scope: 'local' })
    // Without a scope, signOut ends all sign-ins of the officer, including that of the shared
    // client, which is why no row stays active.
    await second.auth.signOut()
    expect(await countActive()).toBe(0)
  })

  it('keeps its new session when the others cannot be counted', async () => {
    // Only reading the table fails. The insert is a POST and gets through, so the error arises in
    // retireSessions, after the row exists.
    interceptRequests(({ method, url }) =>
      method === 'GET' && url.pathname.endsWith('/user_sessions')
        ? Response.json({ message: 'Out of memory' }, { status: 500 })
        : undefined,
    )
    expect((await open()).isActive).toBe(true)
  })

  it('carries its session on after a reload, but not an ended or foreign one', async () => {
    const session = await open()
    const resume = () => resumeSession(session.id, officer.id, officer.organizationId)
    expect((await resume())?.id).toBe(session.id)
    expect(await resumeSession(session.id, admin.id, officer.organizationId)).toBeNull()
    // Not a UUID, so null comes back without a request.
    expect(await resumeSession('broken', officer.id, officer.organizationId)).toBeNull()

    await backend.sql('update user_sessions set expires_at = now()')
    // Resuming ignores expires_at, but checkSessionValid does not: a session past that time can be
    // carried on and still count as invalid.
    expect([(await resume())?.id, await checkSessionValid(session.id)]).toEqual([session.id, false])
    await backend.sql('update user_sessions set expires_at = null')
    expect([(await resume())?.id, await checkSessionValid(session.id)]).toEqual([session.id, true])
    await endSession(session.id)
    expect([await resume(), await checkSessionValid(session.id)]).toEqual([null, false])
    // A heartbeat for an ended session matches no row, which must not be an error.
    await expect(updateSessionActivity(session.id)).resolves.toBeUndefined()
  })

  it('does not count as idle because its clock runs behind', async () => {
    const session = await open()
    // Only Date is faked, so that timers and requests keep running. Two hours exceed the default
    // idle limit of 60 minutes, so the session would be ended if the device's own time were taken
    // for its last activity.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 2 * 3_600_000 })
    await updateSessionActivity(session.id)
    vi.useRealTimers()
    await backend.sql("update organizations set session_settings = '{}'")
    await backend.sql('select run_jobs()')
    expect(await countActive()).toBe(1)
  })

  it('is signed out at its next heartbeat after an administrator ended its sign-in', async () => {
    const session = await open()
    const events: string[] = []
    const { data } = requireBackendClient().auth.onAuthStateChange((event) => void events.push(event))
    await updateSessionActivity(session.id)
    expect(events).not.toContain('SIGNED_OUT')

    // A client of its own for the administrator, since the shared one has to stay the officer's
    // device.
    const client = await signedInClient('admin')
    await client.rpc('force_logout_user', { p_user_id: officer.id, p_admin_id: admin.id, p_reason: '' })
    // The update itself does not sign the device out; the getUser call after it makes the client
    // library notice that the sign-in is gone.
    await updateSessionActivity(session.id)
    expect(events).toContain('SIGNED_OUT')
    data.subscription.unsubscribe()
  })
})

describe('an administrator', () => {
  // Once is enough here: the tests below sign out only other clients, not the shared one.
  beforeAll(async () => {
    await signIn('admin')
  })

  it.each([
    ['one session', (id: string) => forceLogoutSession(id, admin.id, admin.organizationId), 'session'],
    ['all sessions', () => forceLogoutUser(officer.id, admin.id, admin.organizationId, 'Lost phone'), 'user'],
  ])('ends %s of an officer on the server', async (_, logout, resourceType) => {
    const device = await signedInClient('officer')
    const row = { user_id: officer.id, organization_id: officer.organizationId }
    const { data } = await device.from('user_sessions').insert(row).select('id').single()
    await logout(data?.id)
    expect(await readRow('select is_active, force_logout_by from user_sessions')).toEqual({
      is_active: false,
      force_logout_by: admin.id,
    })
    // The device still holds its access token, so this checks that the backend shows it no
    // colleagues any more; the next line checks that it cannot get a new token.
    expect((await device.from('profiles').select('id').neq('id', officer.id)).data).toEqual([])
    expect((await device.auth.refreshSession()).error).not.toBeNull()
    // The audit entry may arrive after the logout has resolved, hence the repeated reading.
    await vi.waitFor(() =>
      readRow("select id from audit_logs where action = 'session_force_logout' and resource_type = $1", [resourceType]),
    )
  })

  it('sees who is signed in, by page', async () => {
    await addSessions(120)
    await addSessions(1, admin, '20 minutes')
    // Ends the ten sessions created 111 to 120 hours ago; the half hour keeps the limit away from
    // any row. That leaves 110 of the officer and one of the administrator: 111 active, 121 in
    // all.
    await backend.sql(
      'update user_sessions set is_active = false where user_id = $1 and created_at < now() - $2::interval',
      [officer.id, '110.5 hours'],
    )
    const page = await getOrganizationSessions(admin.organizationId, true, 0, 500)
    // Page 0 becomes 1 and a size of 500 is cut to 100.
    expect([page.sessions.length, page.total, page.page, page.pageSize]).toEqual([100, 111, 1, 100])
    expect(page.userInfo.get(officer.id)).toMatchObject({ email: 'officer@demo.test', role: 'GUARD' })
    expect((await getOrganizationSessions(admin.organizationId, false, 1, 0)).total).toBe(121)
    // 111 sessions at 37 a page fill exactly three pages, so page 5 falls back to the last one.
    expect((await getOrganizationSessions(admin.organizationId, true, 5, 37)).page).toBe(3)
    // The administrator's session has been idle for 20 minutes and is not among the recently
    // active.
    expect(await getSessionStats(admin.organizationId)).toEqual({
      totalActive: 111,
      byDevice: { mobile: 111 },
      recentlyActive: 110,
    })
  })

  it('cannot end sessions of another organisation', async () => {
    const stranger = await findPerson('otherOfficer')
    await addSessions(1, stranger)
    const { id } = await readRow<{ id: string }>('select id from user_sessions')
    vi.spyOn(console, 'error').mockImplementation(() => {})
    await expect(forceLogoutSession(id, admin.id, admin.organizationId)).rejects.toThrow('Nothing was changed')
    await expect(forceLogoutUser(stranger.id, admin.id, admin.organizationId)).rejects.toThrow()
    // Here the officer is named as the acting administrator, although the administrator is signed
    // in.
    await expect(forceLogoutUser(officer.id, officer.id, admin.organizationId)).rejects.toThrow()
    expect(await countActive()).toBe(1)
  })
})
