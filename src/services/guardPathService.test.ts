import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn, trackRequests } from '../testing/backend'
import { addShift, findPerson } from '../testing/rows'
import { fetchShiftPath, saveGuardPathPoints } from './guardPathService'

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

it('saves in batches of 50, and a buffer that comes twice once', async () => {
  const shift = await addShift(await findPerson('officer'), start)
  const requests = await trackRequests(async () => {
    expect(await saveGuardPathPoints(points)).toEqual({ success: true, savedCount: 120, failedCount: 0 })
  })
  expect(requests).toEqual(Array(3).fill('POST /rest/v1/rpc/record_path'))
  expect(await saveGuardPathPoints(points)).toMatchObject({ success: true })
  expect(await fetchShiftPath(shift)).toEqual(points)
})

it('gives back the batch that failed three times', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  let posts = 0
  interceptRequests(({ method }) => (method === 'POST' && [2, 3, 4].includes(++posts) ? 'cut' : undefined))
  const save = saveGuardPathPoints(points)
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
  expect(await saveGuardPathPoints(points)).toMatchObject({
    success: false,
    savedCount: 50,
    failedPoints: points.slice(50),
    authError: true,
  })
  expect(posts).toBe(2)
})

it('keeps the points of two patrols apart that arrive together, hours later', async () => {
  const officer = await findPerson('officer')
  const [first, second] = [await addShift(officer, start), await addShift(officer, start + 60_000)]
  await backend.sql(`update shifts set status = 'COMPLETED', end_time = start_time + interval '1 minute'`)
  await backend.sql(`update guards set status = 'OFF_DUTY' where user_id = $1`, [officerId])
  // Phones hand over a position that is older than the patrol.
  const path = points.map((point, index) => ({ ...point, shiftId: index < 58 ? first : second }))
  // From before positions named their patrol.
  const unnamed = { lat: 1, lng: 1, timestamp: start + 500 }
  expect(await saveGuardPathPoints([...path, unnamed])).toMatchObject({ savedCount: 121 })
  expect(await fetchShiftPath(second)).toEqual(points.slice(58))
  expect(await fetchShiftPath(first)).toHaveLength(59)
})
