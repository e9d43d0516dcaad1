import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { AuthContext } from '../../providers/AuthProvider'
import type { AuthContextValue } from '../../types/auth'
import type { TimeLog, User } from '../../types/user'
import { parseDateKey } from '../../utils/reports/reportDateTime'
import { ShiftLogTab } from './ShiftLogTab'

afterEach(cleanup)

it('says that there are no shifts only after the backend has said so', async () => {
  const reloadTimeLogs = vi.fn<() => Promise<void>>().mockRejectedValueOnce(new Error('out of order'))
  render(
    <AuthContext value={{ dbConnected: true, reloadTimeLogs } as unknown as AuthContextValue}>
      <ShiftLogTab user={{ id: 'u1' } as User} />
    </AuthContext>,
  )
  const retry = await screen.findByRole('button', { name: 'Retry' })
  expect(document.body.textContent).not.toMatch(/No shifts|0/)

  fireEvent.click(retry)
  await screen.findByText('No shifts found')
  expect(document.body.textContent).toContain('0.0h')
})

it('tells a shift by the clock of its site', () => {
  const [startTime, endTime] = [Date.parse('2026-03-02T12:30Z'), Date.parse('2026-03-02T20:00Z')]
  const date = parseDateKey('2026-03-03').getTime()
  const log: TimeLog = { id: 'a', date, startTime, endTime, timeZone: 'Pacific/Auckland', status: 'PENDING' }
  render(
    <AuthContext value={{ dbConnected: true } as AuthContextValue}>
      <ShiftLogTab user={{ id: 'u1', timeLogs: [log] } as User} />
    </AuthContext>,
  )
  expect(screen.getByRole('listitem').textContent).toMatch(/^3Mar.*1:30 AM — 9:00 AM/)
})
