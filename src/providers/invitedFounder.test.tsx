import { render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { expect, it } from 'vitest'
import { PENDING_AGENCY_NAME_KEY } from '../config/storageKeys'
import { backend } from '../testing/backend'
import { returnFromGoogle } from '../testing/returnFromGoogle'
import { findPerson } from '../testing/rows'

it('founds no agency for an invited officer who takes "Create Account" and Google', async () => {
  const email = 'kim@new.test'
  const { organizationId } = await findPerson('admin')
  await backend.sql("insert into invitations (organization_id, email, name, token) values ($1, $2, 'Kim', 'kim')", [
    organizationId,
    email,
  ])
  sessionStorage.setItem(PENDING_AGENCY_NAME_KEY, 'Harborline')
  await returnFromGoogle(email)

  const { AuthGate } = await import('../components/shell/AuthGate')
  const { AuthProvider } = await import('./AuthProvider')
  const { ToastProvider } = await import('./ToastProvider')
  render(
    <MemoryRouter>
      <ToastProvider>
        <AuthProvider>
          <AuthGate>Dashboard</AuthGate>
        </AuthProvider>
      </ToastProvider>
    </MemoryRouter>,
  )
  await screen.findByRole('button', { name: 'Join Harborline Security' }, { timeout: 10_000 })
  expect(await backend.sql("select 1 from organizations where name = 'Harborline'")).toEqual([])
})
