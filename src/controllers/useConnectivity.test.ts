import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { connectivityService } from '../services/connectivityService'
import { useConnectivity } from './useConnectivity'

afterEach(() => {
  connectivityService.stop()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('feeds all screens from one row of probes, which outlives them', async () => {
  vi.useFakeTimers()
  const probe = vi.spyOn(connectivityService, 'checkConnectivity').mockResolvedValue()
  const first = renderHook(() => useConnectivity())
  const second = renderHook(() => useConnectivity())
  expect(probe).toHaveBeenCalledTimes(1)
  act(() => void window.dispatchEvent(new Event('offline')))
  for (const { result } of [first, second])
    expect(result.current).toMatchObject({ isOnline: false, quality: 'offline' })

  first.unmount()
  second.unmount()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(probe).toHaveBeenCalledTimes(2)
})
