import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { AuthContext } from '../../providers/AuthProvider'
import type { AuthContextValue } from '../../types/auth'
import type { User } from '../../types/user'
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
