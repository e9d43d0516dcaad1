/*
 * Runs SyncSchedule on a fake clock and notes when each sync starts, in milliseconds since the
 * set-up. Those times come from performance.now(), which setSystemTime leaves alone, so setting
 * the clock back does not shift them. Math.random gives 0, so the pauses have no random share and
 * can be compared exactly.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fetchFromBackend } from '../backend/backendFetch'
import { SyncSchedule } from './offlineSchedule'

let syncs: number[]
let schedule: SyncSchedule

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 15) })
  vi.spyOn(Math, 'random').mockReturnValue(0)
  const start = performance.now()
  syncs = []
  schedule = new SyncSchedule(() => syncs.push(performance.now() - start))
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

it('drops a request within five seconds of the last one', () => {
  expect(schedule.request()).toBe(true)
  vi.advanceTimersByTime(3000)
  expect(schedule.request()).toBe(false)
  vi.advanceTimersByTime(3000)
  expect(schedule.request()).toBe(true)
  vi.advanceTimersByTime(60_000)
  // The request at 3000 ms is dropped and the one at 6000 ms accepted; each accepted one fires
  // 1000 ms later.
  expect(syncs).toEqual([1000, 7000])
})

it('goes on by itself, in pauses that grow to five minutes while nothing gets through', () => {
  const pauses: number[] = []
  for (let round = 0; round < 8; round++) {
    const before = Date.now()
    schedule.continueLater()
    schedule.continueLater()
    vi.advanceTimersToNextTimer()
    pauses.push((Date.now() - before) / 1000)
    schedule.slowDown()
  }
  // The seventh pause would be 5 × 64 = 320 s, so the limit of 300 s takes over.
  expect(pauses).toEqual([5, 10, 20, 40, 80, 160, 300, 300])
  expect(syncs).toHaveLength(8)
  schedule.continueLater()
  schedule.speedUp()
  // The sync planned 300 s ahead gives way to one in 5 s.
  schedule.continueLater()
  vi.advanceTimersByTime(5000)
  expect(syncs).toHaveLength(9)
})

it.each([
  ['Thu, 15 Jan 2026 00:01:00 GMT', 60_000],
  ['120', 120_000],
])('never sends before the backend wants it: Retry-After %s', async (retryAfter, expected) => {
  // Later than the pause of an earlier case.
  const answer = new Response(null, { status: 429, headers: { 'Retry-After': retryAfter } })
  vi.stubGlobal('fetch', () => Promise.resolve(answer))
  await fetchFromBackend('http://backend/rest/v1/log_entries')
  // Nor hours later, once somebody has set the phone's clock back.
  vi.setSystemTime(Date.now() - 3 * 3_600_000)
  schedule.request()
  vi.advanceTimersByTime(600_000)
  expect(syncs).toEqual([expected])
})
