/*
 * Exercises starting, reading and ending a patrol through the service, while rows are prepared and
 * checked with SQL directly in the backend. The officer signs in once; status rows and shifts are
 * emptied before each test, as a leftover patrol would block the next start. interceptRequests
 * breaks chosen requests to show what a start reports when its answer is lost.
 */
import { beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { backend, interceptRequests, signIn } from '../testing/backend'
import { addSite, findPerson } from '../testing/rows'
import { GuardStatus } from '../types/guard'
import { UserRole } from '../types/user'
import { endPatrol, getActivePatrol, startPatrol } from './guardService'

const SHIFT_ID = crypto.randomUUID()
let officerId: string
let organizationId: string
let siteId: string

beforeAll(async () => {
  await signIn('officer')
  ;({ id: officerId, organizationId } = await findPerson('officer'))
})

beforeEach(async () => {
  await backend.sql('delete from guards')
  await backend.sql('delete from shifts')
  siteId = await addSite(organizationId, 'Harbour')
})

const start = (role: UserRole = UserRole.GUARD, shiftId = crypto.randomUUID()) =>
  startPatrol(officerId, siteId, 'Harbour', role, organizationId, shiftId)
const setStatus = (status: GuardStatus) =>
  backend.sql('update guards set status = $2 where user_id = $1', [officerId, status])
const readStatus = async () => (await backend.sql('select status, site_id, shift_start_time from guards'))[0]

describe('startPatrol', () => {
  it('refuses a second patrol by name of the site, except to an administrator in person', async () => {
    const first = await start()
    expect(first).toMatchObject({ success: true, startTime: expect.any(Number) })
    expect(await start()).toEqual({
      success: false,
      isOnPatrol: true,
      error: 'Active patrol already exists at Harbour. Please end that patrol first.',
    })
    expect(await start(UserRole.ADMIN)).toMatchObject({ success: true })

    // Only ON_PATROL blocks an ordinary start; a patrol with status INCIDENT passes both the check
    // and the guarded update, and is replaced.
    await setStatus(GuardStatus.INCIDENT)
    expect(await start()).toMatchObject({ success: true })
    expect(await readStatus()).toMatchObject({ status: 'ON_PATROL', site_id: siteId })
    // startPatrol inserts only into guards, so the shifts come from the database itself. Three of
    // the four starts succeeded, hence three rows: the refused one left none.
    const shifts = await backend.sql('select status, is_auto_ended from shifts order by start_time')
    const replaced = { status: 'COMPLETED', is_auto_ended: true }
    expect(shifts).toMatchObject([replaced, replaced, { status: 'ACTIVE' }])
  })

  it.each([
    ['the first patrol ever', false],
    ['a later patrol', true],
  ])('lets exactly one of two simultaneous starts win: %s', async (_, hasEarlierPatrol) => {
    // Without an earlier patrol there is no status row, and both starts may insert, where the
    // second meets a duplicate. With one, both may update the existing row, and the second finds
    // none left that is not ON_PATROL. A loser that reads the status late is refused before
    // writing, hence the two messages.
    if (hasEarlierPatrol) {
      await start()
      await endPatrol(officerId)
    }
    const results = await Promise.all([start(), start()])
    expect(results.filter((result) => result.success)).toHaveLength(1)
    expect(results.find((result) => !result.success)?.error).toMatch(/^(Another patrol was|Active patrol already)/)
  })

  it.each([
    ['cut', false],
    ['cut-after', true],
    ['twice', true],
  ] as const)('reports what became of a start whose connection broke: %s', async (fault, isStarted) => {
    // Only the insert is a POST here, so the later look for the own shift id still gets an answer.
    // That look turns a stored start with a lost answer into a success.
    interceptRequests(({ method }) => (method === 'POST' ? fault : undefined))
    const result = await start()
    expect(result.success).toBe(isStarted)
    expect(result.authError ?? false).toBe(false)
    expect(result.error).toBe(isStarted ? undefined : 'Unable to connect. Please check your internet.')
    expect((await readStatus())?.status).toBe(isStarted ? 'ON_PATROL' : undefined)
    expect(await backend.sql('select id from shifts')).toHaveLength(isStarted ? 1 : 0)
  })

  it('can be repeated when the first start arrived, but no answer for a while', async () => {
    // In turn: the status read passes, the insert is stored but its answer lost, and the look for
    // the own shift fails with 502. Later requests find the list empty and pass.
    const faults = [undefined, 'cut-after' as const, Response.json({}, { status: 502 })]
    interceptRequests(() => faults.shift())
    expect(await start()).toMatchObject({ success: false })
    expect(await readStatus()).toMatchObject({ status: 'ON_PATROL' })
    // The service remembers the shift of the failed start and deletes it first; otherwise this
    // start would be refused as a second patrol.
    expect(await start(UserRole.GUARD, SHIFT_ID)).toMatchObject({ success: true })
    expect(await backend.sql('select id from shifts')).toEqual([{ id: SHIFT_ID }])
  })
})

describe('getActivePatrol', () => {
  it('restores the site with its checkpoints, and where that is gone, what the phone or the shift knows of it', async () => {
    expect(await getActivePatrol(officerId, organizationId)).toBeNull()

    await backend.sql(`insert into checkpoints (id, site_id, name) values (gen_random_uuid(), $1, 'Gate')`, [siteId])
    const { startTime } = await start(UserRole.GUARD, SHIFT_ID)
    const patrol = await getActivePatrol(officerId, organizationId)
    expect(patrol).toMatchObject({
      startTime,
      shiftId: SHIFT_ID,
      site: { id: siteId, isIndoorSite: true, geofenceRadius: 150 },
    })
    expect(patrol?.site.checkpoints.map((checkpoint) => checkpoint.name)).toEqual(['Gate'])

    await backend.sql('delete from sites where id = $1', [siteId])
    // The site passed in comes back unchanged, hence the full equality; without it the name and
    // checkpoints come from the copy kept in the shift.
    expect(await getActivePatrol(officerId, organizationId, patrol?.site)).toEqual(patrol)
    expect(await getActivePatrol(officerId, organizationId)).toMatchObject({
      startTime,
      shiftId: SHIFT_ID,
      site: { name: 'Harbour', checkpoints: [{ name: 'Gate' }] },
    })
  })
})

describe('endPatrol', () => {
  it('ends a patrol, and leaves an officer who is off duty as he is', async () => {
    await start()
    await endPatrol(officerId, organizationId)
    expect(await readStatus()).toEqual({ status: 'OFF_DUTY', site_id: null, shift_start_time: null })
    // The update matches no row with an active status now, which is not an error.
    await expect(endPatrol(officerId, organizationId)).resolves.toBeUndefined()
  })
})

// Last, for the officer stays signed out.
it('asks to sign in again when the server has dropped the session', async () => {
  // Done in SQL and not by signing out, so that the refusal has to come from the server.
  await backend.sql('delete from auth.sessions where user_id = $1', [officerId])
  expect(await start()).toMatchObject({ success: false, authError: true })
})
