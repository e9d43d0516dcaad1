import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, expect, it } from 'vitest'
import { ToastProvider } from '../../../providers/ToastProvider'
import { fetchUsers, saveUser } from '../../../services/userService'
import { backend, signIn } from '../../../testing/backend'
import { findPerson, readRow } from '../../../testing/rows'
import type { User } from '../../../types/user'
import { GuardCardViewModal } from './GuardCardViewModal'

afterEach(cleanup)

function Review({ start }: { start: User }) {
  const [user, setUser] = useState(start)
  const [isOpen, setIsOpen] = useState(true)
  return (
    <ToastProvider>
      <button type="button" onClick={() => setIsOpen(true)}>
        Guard License
      </button>
      <GuardCardViewModal
        isAdmin
        isOpen={isOpen}
        onClose={() => setIsOpen(false)}
        user={user}
        onUpdateUser={async (changed, original) => {
          const saved = await saveUser(changed, undefined, original)
          setUser(saved)
          return saved
        }}
      />
    </ToastProvider>
  )
}

it('lets an administrator approve a card after all that was rejected by a slip', async () => {
  await signIn('admin')
  const { id } = await findPerson('officer')
  await backend.sql('delete from guard_cards where user_id = $1', [id])
  await backend.sql(
    `insert into guard_cards (user_id, number, validation_status, validation_reason, front_image_url, expiration)
     values ($1, 'G1', 'pending_review', 'The back is blurred.', 'front.jpg', now() + interval '1 year')`,
    [id],
  )
  const [officer] = await fetchUsers({ ids: [id], includeTimeLogs: false })
  render(<Review start={officer as User} />)
  const press = (name: string) => fireEvent.click(screen.getByRole('button', { name, hidden: true }))
  screen.getByText('The back is blurred.')
  press('Reject')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  press('Guard License')
  press('Review Again')
  await screen.findByText('Admin Override')
  press('Approve')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect(await readRow('select validation_status from guard_cards where user_id = $1', [id])).toEqual({
    validation_status: 'validated',
  })
})
