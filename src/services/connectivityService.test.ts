import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { interceptRequests, trackRequests } from '../testing/backend'
import { ConnectivityService } from './connectivityService'

let service: ConnectivityService

beforeEach(() => {
  service = new ConnectivityService()
})

afterEach(() => {
  service.destroy()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

async function probe(answer?: Response | 'cut') {
  interceptRequests(() => answer)
  return service.forceCheck()
}

it.each([
  [99, 'excellent'],
  [100, 'good'],
  [299, 'good'],
  [300, 'fair'],
  [999, 'fair'],
  [1000, 'poor'],
])('grades an answer after %i ms as %s', (latencyMs, quality) => {
  expect(service.getQualityFromLatency(latencyMs)).toBe(quality)
})

it('calls the backend lost after three failures in a row, and back at the first answer', async () => {
  const requests = await trackRequests(() => probe())
  expect(requests).toEqual(['HEAD /rest/v1/'])
  const online = service.getStatus()
  expect(online).toMatchObject({ isOnline: true, consecutiveFailures: 0, latencyMs: expect.any(Number) })

  const poor = { isOnline: true, quality: 'poor', latencyMs: online.latencyMs }
  expect(await probe('cut')).toMatchObject({ ...poor, consecutiveFailures: 1 })
  expect(await probe('cut')).toMatchObject({ ...poor, consecutiveFailures: 2 })
  const lost = { isOnline: false, quality: 'offline', latencyMs: null, consecutiveFailures: 3 }
  expect(await probe('cut')).toMatchObject(lost)

  // A backend in trouble is still a backend within reach; a hotel's sign-in page is not.
  expect(await probe(new Response('{}', { status: 503 }))).toMatchObject({ isOnline: true, consecutiveFailures: 0 })
})

it('believes the browser that the network is gone, not that it is back', async () => {
  const heard = vi.fn()
  vi.spyOn(console, 'error').mockReturnValue()
  service.subscribe(() => {
    throw new Error('A broken screen')
  })
  window.dispatchEvent(new Event('offline'))
  const unsubscribe = service.subscribe(heard)
  expect(heard).toHaveBeenLastCalledWith(
    expect.objectContaining({ isOnline: false, quality: 'offline', consecutiveFailures: 1 }),
  )

  interceptRequests(() => 'cut')
  window.dispatchEvent(new Event('online'))
  await vi.waitFor(() =>
    expect(heard).toHaveBeenLastCalledWith(
      expect.objectContaining({ isOnline: false, quality: 'poor', consecutiveFailures: 2 }),
    ),
  )
  interceptRequests(null)
  document.dispatchEvent(new Event('visibilitychange'))
  await vi.waitFor(() => expect(heard).toHaveBeenLastCalledWith(expect.objectContaining({ isOnline: true })))

  unsubscribe()
  heard.mockClear()
  await service.forceCheck()
  expect(heard).not.toHaveBeenCalled()
})

describe('with a backend that never answers', () => {
  beforeEach(() => {
    vi.useFakeTimers()
    vi.spyOn(globalThis, 'fetch').mockImplementation(
      (_, init) => new Promise((_, fail) => init?.signal?.addEventListener('abort', () => fail(init.signal?.reason))),
    )
  })

  it('gives a probe up after eight seconds and sends no second one meanwhile', async () => {
    service.start()
    service.start()
    expect((await service.forceCheck()).consecutiveFailures).toBe(0)
    await vi.advanceTimersByTimeAsync(7999)
    expect(service.getStatus().consecutiveFailures).toBe(0)
    await vi.advanceTimersByTimeAsync(1)
    expect(service.getStatus()).toMatchObject({ quality: 'poor', consecutiveFailures: 1 })
    expect(fetch).toHaveBeenCalledTimes(1)

    await vi.advanceTimersByTimeAsync(2000)
    expect(fetch).toHaveBeenCalledTimes(2)
    service.stop()
    await vi.advanceTimersByTimeAsync(30_000)
    expect(fetch).toHaveBeenCalledTimes(2)
  })

  it('can test the network by another address', async () => {
    const check = service.checkFallbackEndpoint()
    await vi.advanceTimersByTimeAsync(8000)
    await check
    expect(service.getStatus()).toMatchObject({ isOnline: false, consecutiveFailures: 1 })
    vi.mocked(fetch).mockResolvedValue(Response.error())
    await service.checkFallbackEndpoint()
    expect(service.getStatus()).toMatchObject({ isOnline: true, consecutiveFailures: 0 })
  })
})
