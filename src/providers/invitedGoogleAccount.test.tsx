import { cleanup, configure, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { requireBackendClient } from '../services/backendClient'
import { backend, DEMO_PEOPLE } from '../testing/backend'
import { openSignIn } from '../testing/openSignIn'
import { findPerson } from '../testing/rows'

// The backend's functions have to start first.
configure({ asyncUtilTimeout: 10_000 })
afterEach(cleanup)

it('lets invited people who have only ever used Google sign in with it, and leads them back to the invitation', async () => {
  const { id } = await findPerson('otherOfficer')
  const { organizationId } = await findPerson('admin')
  await backend.sql("update auth.identities set provider = 'google' where user_id = $1", [id])
  await backend.sql("insert into invitations (organization_id, email, name, token) values ($1, $2, 'Ann', 'ann')", [
    organizationId,
    DEMO_PEOPLE.otherOfficer,
  ])
  const leave = vi.spyOn(requireBackendClient().auth, 'signInWithOAuth')
  leave.mockResolvedValue({ data: { provider: 'google', url: '' }, error: null })
  window.history.replaceState(null, '', '/auth/accept-invite?token=ann')
  await openSignIn()
  fireEvent.click(await screen.findByText('Already have an account? Sign In'))
  fireEvent.change(await screen.findByLabelText('Password'), { target: { value: 'some-Password-1' } })
  fireEvent.click(screen.getByRole('button', { name: 'Sign In' }))
  await screen.findByText(/This account uses Google sign-in/)
  fireEvent.click(screen.getByRole('button', { name: 'Continue with Google' }))
  await vi.waitFor(() => expect(leave).toHaveBeenCalled())
  expect(leave.mock.lastCall?.[0].options?.redirectTo).toMatch(/\/auth\/accept-invite\?token=ann$/)
})
