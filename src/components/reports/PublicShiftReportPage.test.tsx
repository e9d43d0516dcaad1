import { act, render, screen } from '@testing-library/react'
import { MemoryRouter, Route, Routes } from 'react-router'
import { it, vi } from 'vitest'
import { HOUR_MS } from '../../config/constants'
import { ThemeProvider } from '../../providers/ThemeProvider'
import { ToastProvider } from '../../providers/ToastProvider'
import { fetchPublicShiftReport, type PublicShiftReportPayload } from '../../services/reportShareService'
import { PublicShiftReportPage } from './PublicShiftReportPage'

vi.mock('../../services/reportShareService')

it('tells readers of an open page what has reached the agency since', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true })
  window.matchMedia ??= () => new EventTarget() as MediaQueryList
  const tell = (summary: string) => {
    const report = { id: 'night', guardName: 'Ola', date: 0, summary, status: 'COMPLETED', complianceScore: 100 }
    vi.mocked(fetchPublicShiftReport).mockResolvedValue({
      report,
      pathPoints: [],
      media: [],
    } as unknown as PublicShiftReportPayload)
  }
  tell('A quiet night.')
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
  await screen.findByText('A quiet night.')

  tell('The back door was forced.')
  await act(() => vi.advanceTimersByTimeAsync(HOUR_MS))
  await screen.findByText('The back door was forced.')
})
