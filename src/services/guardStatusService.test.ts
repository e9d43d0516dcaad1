/*
 * Checks how often updateGuardStatus writes to the backend, when it retries and which failures it
 * reports as a lost session. Every test loads the service anew and then fakes the clock, so that
 * waits of seconds pass by advancing fake time, while requests still need real time.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn, trackRequests } from '../testing/backend'

type Service = typeof import('./guardStatusService')

let updateGuardStatus: Service['updateGuardStatus']
let officerId: string

beforeEach(async () => {
  // The throttle lives as long as the page: a new page for each test.
  vi.resetModules()
  officerId = (await signIn('officer')).id
  await backend.sql(
    'insert into guards (user_id, battery_level) values ($1, 0) on conflict (user_id) do update set battery_level = 0',
    [officerId],
  )
  updateGuardStatus = (await import('./guardStatusService')).updateGuardStatus
  // Faked only after signing in and loading the service; timers not listed here stay real.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
})

afterEach(() => vi.useRealTimers())

const readBattery = async () =>
  (await backend.sql<{ battery_level: number }>('select battery_level from guards where user_id = $1', [officerId]))[0]
    ?.battery_level

it('writes at most once in 30 seconds, and then the newest report', async () => {
  const location = { lat: 1, lng: 2, timestamp: Date.now() }
  expect(await updateGuardStatus(officerId, location, 90)).toEqual({ success: true, retriedCount: 0 })

  // Reports at 10 and 20 seconds are held back; at 30 a single PATCH carries 70, and 80 is never
  // written.
  const requests = await trackRequests(async () => {
    await vi.advanceTimersByTimeAsync(10_000)
    await updateGuardStatus(officerId, null, 80)
    await vi.advanceTimersByTimeAsync(10_000)
    await updateGuardStatus(officerId, null, 70)
  })
  expect(requests).toEqual([])
  expect(await readBattery()).toBe(90)

  const writes = await trackRequests(async () => {
    await vi.advanceTimersByTimeAsync(10_000)
    await vi.waitFor(async () => expect(await readBattery()).toBe(70))
  })
  expect(writes).toEqual(['PATCH /rest/v1/guards'])
})

it('reports whoever comes to the phone right after a colleague', async () => {
  const { id: colleague } = await signIn('admin')
  await backend.sql('insert into guards (user_id) values ($1) on conflict do nothing', [colleague])
  expect(await updateGuardStatus(colleague, null, 90)).toMatchObject({ success: true })
  await signIn('officer')
  // No time has passed since the colleague's write, so the 30 seconds must count per person.
  await updateGuardStatus(officerId, null, 80)
  expect(await readBattery()).toBe(80)
})

it('goes on reporting after the clock of the phone was set back', async () => {
  await updateGuardStatus(officerId, null, 90)
  // The last write now lies an hour ahead; a plain difference of times would be negative and hold
  // reports back for over an hour.
  vi.setSystemTime(Date.now() - 3_600_000)
  await updateGuardStatus(officerId, null, 80)
  expect(await readBattery()).toBe(80)
})

it('tries again after 1 and 2 seconds without an answer', async () => {
  let cuts = 0
  // The method is tested first, so only PATCH requests count: the first two are cut and the third
  // gets through, after waits of 1 + 2 = 3 seconds.
  interceptRequests(({ method }) => (method === 'PATCH' && cuts++ < 2 ? 'cut' : undefined))
  const started = Date.now()
  const update = updateGuardStatus(officerId, null, 60)
  let isDone = false
  void update.then(() => {
    isDone = true
  })
  // Small steps, because each wait is set only once a request has failed in real time.
  while (!isDone) await vi.advanceTimersByTimeAsync(100)
  expect(await update).toEqual({ success: true, retriedCount: 2 })
  expect(Date.now() - started).toBeGreaterThanOrEqual(3000)
  expect(await readBattery()).toBe(60)
})

it('does not ask to sign in again when an old session cannot be renewed without a network', async () => {
  vi.setSystemTime(Date.now() + 2 * 3_600_000)
  interceptRequests(() => 'cut')
  const update = updateGuardStatus(officerId, null, 50)
  await vi.advanceTimersByTimeAsync(60_000)
  // Failing to reach the server says nothing about the session, so authError stays false.
  expect(await update).toMatchObject({ success: false, authError: false })
})

it('gives up at once when the session is refused or nothing could be written', async () => {
  interceptRequests(({ method }) =>
    method === 'PATCH' ? Response.json({ message: 'JWT expired', code: 'PGRST301' }, { status: 401 }) : undefined,
  )
  // Fake time stands still here, so an update that waited for a retry would never settle.
  expect(await updateGuardStatus(officerId, null, 50)).toMatchObject({
    success: false,
    retriedCount: 0,
    authError: true,
  })
  interceptRequests(null)
  await backend.sql('delete from guards where user_id = $1', [officerId])
  expect(await updateGuardStatus(officerId, null, 50)).toMatchObject({ success: false, authError: false })
})
