import { act, renderHook, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { ToastProvider } from '../../../providers/ToastProvider'
import { watchTable } from '../../../services/backend/tableChanges'
import { fetchMyShiftReports } from '../../../services/reportService'
import type { ShiftReport } from '../../../types/shiftReport'
import type { User } from '../../../types/user'
import { useMyReports } from './useMyReports'

vi.mock('../../../services/reportService')
vi.mock('../../../services/backend/tableChanges', () => ({ watchTable: vi.fn(() => () => {}) }))
vi.mock(import('../../../services/backendClient'), async (original) => ({
  ...(await original()),
  isBackendConfigured: () => true,
}))

it('lists a report that reaches the backend while the page is open', async () => {
  vi.mocked(fetchMyShiftReports).mockResolvedValue([])
  const { result } = renderHook(() => useMyReports({ id: 'officer' } as User), { wrapper: ToastProvider })
  await waitFor(() => expect(result.current.found).toEqual([]))

  const report = { id: 'night', guardName: 'Ola', date: 0 } as ShiftReport
  vi.mocked(fetchMyShiftReports).mockResolvedValue([report])
  const news = { eventType: 'INSERT', table: 'shift_reports', new: report, old: {} }
  act(() => {
    for (const [{ onChange }] of vi.mocked(watchTable).mock.calls) onChange(news as never)
  })
  await waitFor(() => expect(result.current.found).toEqual([report]))
})
