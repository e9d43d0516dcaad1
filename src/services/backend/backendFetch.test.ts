import { afterEach, expect, it, vi } from 'vitest'
import { signIn } from '../../testing/backend'
import { readSession } from '../authService'
import { fetchFromBackend, LINE_BACK_EVENT } from './backendFetch'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

it.each([-2, 2])('lets a session last an hour on a phone whose clock is %s hours off', async (hours) => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + hours * 3_600_000 })
  await signIn('officer')
  const { expires_at = 0 } = (await readSession()) ?? {}
  expect(expires_at - Date.now() / 1000).toBeCloseTo(3600, -1)
})

it('counts a session from its request when the phone slept before the answer', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: 0 })
  const answer = new Response('{"expires_in":3600}', { headers: { 'Content-Type': 'application/json' } })
  Object.defineProperty(answer, 'url', { value: 'http://backend/auth/v1/token' })
  vi.stubGlobal('fetch', async () => {
    vi.setSystemTime(7_200_000)
    return answer
  })
  const session = await fetchFromBackend('http://backend/auth/v1/token')
  expect(await session.json()).toEqual({ expires_in: 3600, expires_at: 3600 })
})

it.each([
  { path: '/rest/v1/sites', status: 200, type: 'text/html; charset=utf-8', isForeign: true },
  { path: '/auth/v1/user', status: 511, type: 'text/html', isForeign: true },
  { path: '/functions/v1/delete-account', status: 200, type: 'text/html', isForeign: true },
  { path: '/rest/v1/sites', status: 404, type: '', isForeign: true },
  { path: '/rest/v1/sites', status: 404, type: 'application/json', isForeign: false },
  { path: '/rest/v1/sites', status: 201, type: '', isForeign: false },
  { path: '/storage/v1/object/incidents/photo.jpg', status: 200, type: 'text/html', isForeign: true },
])('$status "$type" for $path is a page in the way: $isForeign', async ({ path, status, type, isForeign }) => {
  const answer = new Response(null, { status, headers: type ? { 'Content-Type': type } : {} })
  Object.defineProperty(answer, 'url', { value: `http://backend${path}` })
  vi.stubGlobal('fetch', () => Promise.resolve(answer))
  const request = fetchFromBackend(`http://backend${path}`)
  if (isForeign) await expect(request).rejects.toThrow('Failed to fetch')
  else expect(await request).toBe(answer)
})

it.each([
  ['logout', 10_000],
  ['token?grant_type=refresh_token', 20_000],
])('waits for no late answer to %s', async (path, limitMs) => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  const request = expect(fetchFromBackend(`http://backend/auth/v1/${path}`)).rejects.toThrow('Failed to fetch')
  await vi.advanceTimersByTimeAsync(limitMs)
  await request
})

it('tells of the line when the backend answers again after a maintenance', async () => {
  const tellBack = vi.fn()
  window.addEventListener(LINE_BACK_EVENT, tellBack, { once: true })
  for (const status of [503, 200]) {
    expect(tellBack).not.toHaveBeenCalled()
    vi.stubGlobal('fetch', async () => new Response(null, { status }))
    await fetchFromBackend('http://backend/rest/v1/sites')
  }
  expect(tellBack).toHaveBeenCalledOnce()
})
