import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn, trackRequests } from '../testing/backend'
import { getGuardPathPoints, saveGuardPathPoints } from './guardPathService'

const start = Date.parse('2026-01-05T22:00:00Z')
const points = Array.from({ length: 120 }, (_, index) => ({ lat: index, lng: 0, timestamp: start + index * 1000 }))
let officerId: string

beforeAll(async () => {
  officerId = (await signIn('officer')).id
})

beforeEach(async () => {
  await backend.sql('delete from guards where user_id = $1', [officerId])
  await backend.sql('delete from shifts where user_id = $1', [officerId])
  await backend.sql(`insert into guards (user_id, status) values ($1, 'ON_PATROL')`, [officerId])
})

afterEach(() => vi.useRealTimers())

const readPath = () => getGuardPathPoints(officerId, start, start + 3_600_000)
const goOffDuty = () => backend.sql(`update guards set status = 'OFF_DUTY' where user_id = $1`, [officerId])

it('saves in batches of 50, and a buffer that comes twice once', async () => {
  const requests = await trackRequests(async () => {
    expect(await saveGuardPathPoints(officerId, points)).toEqual({ success: true, savedCount: 120, failedCount: 0 })
  })
  expect(requests).toEqual(['GET /rest/v1/guards', ...Array(3).fill('POST /rest/v1/guard_paths')])
  expect(await saveGuardPathPoints(officerId, points)).toMatchObject({ success: true })
  expect(await readPath()).toEqual(points)
})

it('gives back the batch that failed three times', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  let posts = 0
  interceptRequests(({ method }) => (method === 'POST' && [2, 3, 4].includes(++posts) ? 'cut' : undefined))
  const save = saveGuardPathPoints(officerId, points)
  let isDone = false
  void save.then(() => {
    isDone = true
  })
  while (!isDone) await vi.advanceTimersByTimeAsync(100)
  expect(await save).toMatchObject({ savedCount: 70, failedCount: 50, failedPoints: points.slice(50, 100) })
})

it('stops at a refused session with everything not yet saved', async () => {
  let posts = 0
  interceptRequests(({ method }) =>
    method === 'POST' && ++posts > 1 ? Response.json({ message: 'JWT expired' }, { status: 401 }) : undefined,
  )
  expect(await saveGuardPathPoints(officerId, points)).toMatchObject({
    success: false,
    savedCount: 50,
    failedPoints: points.slice(50),
    authError: true,
  })
  expect(posts).toBe(2)
})

it('takes late points of a shift that has ended, and no others', async () => {
  await goOffDuty()
  expect(await saveGuardPathPoints(officerId, points)).toMatchObject({ failedCount: 120, authError: false })

  await backend.sql(`insert into shifts (user_id, status, start_time, end_time) values ($1, 'COMPLETED', $2, $3)`, [
    officerId,
    // A fix may be a minute older than the shift in which it was handed over, or younger.
    new Date(start + 70_000).toISOString(),
    new Date(start + 79_000).toISOString(),
  ])
  const beforeShift = points.slice(30, 40)
  expect(await saveGuardPathPoints(officerId, beforeShift)).toMatchObject({ savedCount: 10, failedCount: 0 })
  expect(await saveGuardPathPoints(officerId, points)).toMatchObject({ savedCount: 110, failedCount: 10 })
  expect(await readPath()).toEqual(points.slice(10))
})
