import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { ToastProvider } from '../../../providers/ToastProvider'
import type { UserSession } from '../../../types/session'
import { SessionUserGroup } from './SessionUserGroup'

afterEach(cleanup)

it('ends a second session while the first one is still being ended', () => {
  const sessions = ['phone', 'tablet'].map((id) => ({ id, userId: 'u1', lastActiveAt: 0 }) as UserSession)
  const end = vi.fn(() => new Promise<void>(() => {}))
  render(
    <ToastProvider>
      <SessionUserGroup group={{ userId: 'u1', sessions }} isOwn={false} onLogout={end} />
    </ToastProvider>,
  )
  const buttons = screen.getAllByRole('button', { name: /^Force Logout .* on / })
  for (const button of [...buttons, ...buttons]) fireEvent.click(button)
  expect(end.mock.calls).toEqual(sessions.map((session) => [session]))
})
