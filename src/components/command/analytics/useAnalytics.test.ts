import { act, renderHook, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { HOUR_MS } from '../../../config/constants'
import { fetchAnalyticsSummary } from '../../../services/analyticsService'
import type { AnalyticsSummary } from '../../../types/analytics'
import { useAnalytics } from './useAnalytics'

vi.mock('../../../services/analyticsService')

it('keeps up with what happens while the page stands open', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true })
  const tell = (totalIncidents: number) =>
    vi.mocked(fetchAnalyticsSummary).mockResolvedValue({ totalIncidents } as AnalyticsSummary)
  tell(0)
  const { result } = renderHook(() => useAnalytics('agency'))
  await waitFor(() => expect(result.current.figures?.summary.totalIncidents).toBe(0))

  tell(3)
  await act(() => vi.advanceTimersByTimeAsync(HOUR_MS))
  expect(result.current.figures?.summary.totalIncidents).toBe(3)
  vi.mocked(fetchAnalyticsSummary).mockClear()
  await act(async () => void document.dispatchEvent(new Event('visibilitychange')))
  expect(fetchAnalyticsSummary, 'on each return to the page').not.toHaveBeenCalled()
})
