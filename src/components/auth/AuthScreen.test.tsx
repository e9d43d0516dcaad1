import { render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { expect, test } from 'vitest'
import { AuthScreen } from './AuthScreen'

test('a mailed link waits for a press', () => {
  render(
    <MemoryRouter initialEntries={['/login?token_hash=pkce_1&type=recovery&redirect_to=https://app.test/login']}>
      <AuthScreen />
    </MemoryRouter>,
  )
  expect(screen.getByRole('heading').textContent).toBe('Reset Your Password')
  expect(screen.getByRole('button', { name: 'Continue' })).toBeTruthy()
})
