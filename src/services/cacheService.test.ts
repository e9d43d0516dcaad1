import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { signIn } from '../testing/backend'
import { CACHE_KEYS, CacheService, cacheService } from './cacheService'

const TTL_MS = 10_000
const DASHBOARD_KEY = CACHE_KEYS.scanCompliance('org')

let cache: CacheService
let version = 0
const fetchVersion = vi.fn(async () => ++version)
const read = (key = 'sites:org', fetchValue: () => Promise<unknown> = fetchVersion) =>
  cache.getOrFetch(key, fetchValue, TTL_MS)

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2026-03-01T23:30:00Z') })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  sessionStorage.clear()
  fetchVersion.mockClear()
  version = 0
  cache = new CacheService()
})

afterEach(() => {
  cache.destroy()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('lets callers of one key share a fetch, its value and its failure', async () => {
  expect(await Promise.all([read(), read(), read('clients:org')])).toEqual([1, 1, 2])

  const failing = vi.fn(() => Promise.reject(new Error('offline')))
  const answers = await Promise.allSettled([read('profiles:org', failing), read('profiles:org', failing)])
  expect(answers.map((answer) => answer.status)).toEqual(['rejected', 'rejected'])
  expect(failing).toHaveBeenCalledOnce()
  expect(await read('profiles:org')).toBe(3)
})

it('serves an expired value while one refresh runs, and waits once it is too old', async () => {
  await read()
  vi.advanceTimersByTime(TTL_MS - 1)
  expect(await read()).toBe(1)
  expect(fetchVersion).toHaveBeenCalledTimes(1)

  vi.advanceTimersByTime(3001)
  expect(await Promise.all([read(), read()])).toEqual([1, 1])
  expect(fetchVersion).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(0)
  expect(await read()).toBe(2)

  vi.advanceTimersByTime(TTL_MS + 6000)
  expect(await read()).toBe(3)
})

it('refreshes a value soon when the clock has been set back', async () => {
  await read()
  vi.setSystemTime(Date.now() - 3_600_000)
  expect(await read()).toBe(1)
  await vi.advanceTimersByTimeAsync(0)
  expect(await read()).toBe(2)
})

it('passes the failure of a background refresh to those who wait for it', async () => {
  await read()
  vi.advanceTimersByTime(TTL_MS + 3000)
  let fail = (_: Error) => {}
  const refresh = () => new Promise((_, reject) => (fail = reject))
  expect(await read('sites:org', refresh)).toBe(1)
  vi.advanceTimersByTime(3000)
  const waiting = read()
  await Promise.resolve()
  fail(new Error('offline'))
  await expect(waiting).rejects.toThrow('offline')
})

it('does not keep what was read before a write', async () => {
  let answer = (_: string) => {}
  const early = read('sites:org', () => new Promise((resolve) => (answer = resolve)))
  await Promise.resolve()
  cache.invalidate('sites:org')
  const late = read()
  answer('old sites')
  expect(await early).toBe('old sites')
  expect(await late).toBe(1)
  expect(await read()).toBe(1)
})

it('evicts the least recently used of more than 500 entries', async () => {
  for (let i = 0; i < 500; i++) await read(`key ${i}`)
  await read('key 0')
  await read('key 500')
  expect(['key 0', 'key 1', 'key 2', 'key 500'].map((key) => cache.has(key))).toEqual([true, false, true, true])
  expect(cache.getStats()).toMatchObject({ size: 500, evictions: 1 })
})

it('stops waiting for a fetch that hangs', async () => {
  void read('sites:org', () => new Promise(() => {}))
  vi.advanceTimersByTime(91_000)
  expect(await read()).toBe(1)
})

it('shows dashboard figures again after a reload, for five minutes', async () => {
  await read(DASHBOARD_KEY)
  await read('sites:org')
  cache.destroy()
  vi.advanceTimersByTime(299_000)

  cache = new CacheService()
  expect(await read(DASHBOARD_KEY)).toBe(1)
  expect(cache.getStats()).toMatchObject({ hits: 1, misses: 1, pendingRequests: 1 })
  expect(await read('sites:org')).toBe(4)
  cache.destroy()

  vi.advanceTimersByTime(301_000)
  cache = new CacheService()
  expect(await read(DASHBOARD_KEY)).toBe(5)
})

it('forgets all keys of a prefix, with their copies', async () => {
  const today = CACHE_KEYS.incidentCount('org')
  expect(today).toBe('dashboard:incidents:org:2026-03-01')
  await read(today)
  await read(CACHE_KEYS.incidentCount('', '2026-02-28'))
  await read(DASHBOARD_KEY)
  cache.invalidatePrefix('dashboard:incidents:')
  expect(cache.getStats().size).toBe(1)
  expect(Object.keys(sessionStorage)).toEqual([`tq_cache:${DASHBOARD_KEY}`])
})

it('keeps nothing for the next person', async () => {
  vi.useRealTimers()
  await signIn('admin')
  await cacheService.getOrFetch(DASHBOARD_KEY, fetchVersion, TTL_MS)
  await signIn('officer')
  expect([cacheService.getStats().size, Object.keys(sessionStorage)]).toEqual([0, []])
})
