import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { ToastProvider } from '../../../providers/ToastProvider'
import { backend, signIn } from '../../../testing/backend'
import { findPerson } from '../../../testing/rows'
import { SessionManagementView } from './SessionManagementView'

it('ends a session at once, but asks first where that cuts off an officer on patrol', async () => {
  const [admin, officer] = [await findPerson('admin'), await findPerson('officer')]
  await signIn('admin')
  await backend.sql('delete from user_sessions')
  await backend.sql(
    `insert into user_sessions (user_id, organization_id, browser, os)
     select $1, $2, 'Chrome', os from unnest(array['Android', 'Windows', 'iOS']) os`,
    [officer.id, officer.organizationId],
  )
  const setStatus = (status: string) =>
    backend.sql(
      "update guards set status = $2, site_name = 'Harbor Gate', shift_start_time = now() where user_id = $1",
      [officer.id, status],
    )
  const click = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
  const countSessions = () => backend.sql('select id from user_sessions where is_active').then(({ length }) => length)

  await setStatus('OFF_DUTY')
  render(<SessionManagementView organizationId={admin.organizationId} currentUserId={admin.id} />, {
    wrapper: ToastProvider,
  })
  await screen.findByText('Chrome on Windows')
  click('Force Logout Chrome on Windows')
  await vi.waitFor(() => expect(screen.queryByText('Chrome on Windows')).toBeNull())
  expect(await countSessions()).toBe(2)

  await setStatus('ON_PATROL')
  for (const [button, remaining] of [
    ['Force Logout Chrome on Android', 1],
    ['Force Logout All (2)', 0],
  ] as const) {
    click(button)
    expect((await screen.findByRole('dialog')).textContent).toMatch(/is on patrol at Harbor Gate since /)
    expect(await countSessions()).toBe(2)
    if (remaining > 0) click('Cancel')
    else click('Confirm Logout')
    await vi.waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  }
  expect(await countSessions()).toBe(0)
})
