import { act, fireEvent, renderHook, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { ToastProvider } from '../../providers/ToastProvider'
import { checkGuardCardExpirations } from '../../services/credentialAlertService'
import { useGuardCardCheck } from './useGuardCardCheck'

vi.mock('../../services/credentialAlertService', () => ({
  checkGuardCardExpirations: vi.fn(async () => ({ expired: 0, expiring: 1, mostUrgent: 'Ben', isUrgent: true })),
}))

afterEach(() => vi.useRealTimers())

it('tells a desk that stays open once a day, and wakes nobody', async () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 1, 9) })
  const open = async () => {
    const page = renderHook(() => useGuardCardCheck('agency'), { wrapper: ToastProvider })
    await vi.advanceTimersByTimeAsync(2000)
    await vi.dynamicImportSettled()
    return page
  }
  const page = await open()
  window.dispatchEvent(new Event('pagehide'))
  page.unmount()
  await open()
  fireEvent.click(screen.getByRole('button', { name: 'Dismiss' }))
  await vi.advanceTimersByTimeAsync(21 * 3_600_000)
  expect(checkGuardCardExpirations, 'again after a reload, not once it was closed').toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(5 * 3_600_000)
  expect(screen.getAllByText(/Most urgent: Ben/), 'for whoever comes to the desk').toHaveLength(1)
  vi.mocked(checkGuardCardExpirations).mockResolvedValue({ expired: 0, expiring: 0, isUrgent: false })
  await act(() => vi.advanceTimersByTimeAsync(3_600_000))
  expect(screen.queryByText(/Most urgent/), 'once all are renewed').toBeNull()

  const certificates = 'Certificates: Ben, First Aid (expires in 5 days).'
  vi.mocked(checkGuardCardExpirations).mockResolvedValue({ expired: 0, expiring: 0, certificates, isUrgent: true })
  await act(() => vi.advanceTimersByTimeAsync(24 * 3_600_000))
  expect(screen.getAllByText(certificates)).toHaveLength(1)
})
