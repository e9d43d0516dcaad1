import { act, renderHook, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { useFreshFix } from './useFreshFix'

it('forgets where the phone was put away, and finds where it is taken out again', async () => {
  const fixes = [34, 35].map((latitude) => ({ latitude, longitude: -118, accuracy: 10, timestamp: Date.now() }))
  const takeFix = vi.fn(async () => fixes.shift() ?? Promise.reject(new Error('No more')))
  const { result } = renderHook(() => useFreshFix(takeFix))
  await waitFor(() => expect(result.current.fix?.lat).toBe(34))

  const later = Date.now() + 25 * 60_000
  vi.spyOn(Date, 'now').mockReturnValue(later)
  act(() => void document.dispatchEvent(new Event('visibilitychange')))
  expect(result.current).toMatchObject({ fix: null, isAcquiring: true })
  await waitFor(() => expect(result.current.fix?.lat).toBe(35))
  vi.restoreAllMocks()
})
