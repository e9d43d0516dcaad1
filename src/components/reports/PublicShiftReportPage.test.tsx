import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter, Route, Routes } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { HOUR_MS } from '../../config/constants'
import { ThemeProvider } from '../../providers/ThemeProvider'
import { ToastProvider } from '../../providers/ToastProvider'
import { fetchPublicShiftReport, type PublicShiftReportPayload } from '../../services/reportShareService'
import { PublicShiftReportPage } from './PublicShiftReportPage'

vi.mock('../../services/reportShareService')
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

it('tells readers of an open page what has reached the agency since', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true })
  tell('A quiet night.')
  open()
  await screen.findByText('A quiet night.')

  tell('The back door was forced.')
  await act(() => vi.advanceTimersByTimeAsync(HOUR_MS))
  await screen.findByText('The back door was forced.')
})

it('asks again where a reader had no line', async () => {
  vi.mocked(fetchPublicShiftReport).mockRejectedValue(new TypeError('Failed to fetch'))
  open()
  const retry = await screen.findByRole('button', { name: 'Retry' })
  expect(screen.queryByText(/unavailable/i)).toBeNull()

  tell('A quiet night.')
  fireEvent.click(retry)
  await screen.findByText('A quiet night.')
})

function tell(summary: string): void {
  const report = { id: 'night', guardName: 'Ola', date: 0, summary, status: 'COMPLETED', complianceScore: 100 }
  vi.mocked(fetchPublicShiftReport).mockResolvedValue({
    report,
    pathPoints: [],
    media: [],
  } as unknown as PublicShiftReportPayload)
}

function open(): void {
  window.matchMedia ??= () => new EventTarget() as MediaQueryList
  render(
    <MemoryRouter initialEntries={['/report/share/token']}>
      <ThemeProvider>
        <ToastProvider>
          <Routes>
            <Route path="/report/share/:token" element={<PublicShiftReportPage />} />
          </Routes>
        </ToastProvider>
      </ThemeProvider>
    </MemoryRouter>,
  )
}
