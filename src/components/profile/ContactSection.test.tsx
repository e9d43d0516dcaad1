import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { AuthContext } from '../../providers/AuthProvider'
import { ToastProvider } from '../../providers/ToastProvider'
import type { AuthContextValue } from '../../types/auth'
import type { User } from '../../types/user'
import { UserProfile } from './UserProfile'

vi.mock('../../services/people/guardCardLookup', () => ({ fetchLatestGuardCard: async () => undefined }))

afterEach(cleanup)

function open(user: User) {
  const save = vi.fn(async (changed: User) => changed)
  const { unmount } = render(
    <ToastProvider>
      <AuthContext value={{ dbConnected: true } as AuthContextValue}>
        <UserProfile user={user} onUpdateUser={save} />
      </AuthContext>
    </ToastProvider>,
  )
  return { save, unmount }
}

it('keeps the phone number until another one is whole', async () => {
  const { save, unmount } = open({ id: 'me', name: 'Maria Lopez', phone: '(510) 555-0177' } as User)
  const field = screen.getByLabelText<HTMLInputElement>('Phone Number')
  const type = (value: string) => {
    fireEvent.focus(field)
    fireEvent.change(field, { target: { value } })
    fireEvent.blur(field)
  }
  type('(510) 555-019')
  screen.getByText('Digits are missing.')
  type('(510) 555-0199')
  expect(screen.queryByText('Digits are missing.')).toBeNull()
  unmount()
  await waitFor(() => expect(save.mock.calls.map(([{ phone }]) => phone)).toEqual(['(510) 555-0199']))
})

it('asks before a certificate is removed, whose picture the officer would need again', async () => {
  const certifications = ['CPR', 'Baton'].map((title) => ({ id: title, title, imageUrl: '', dateAdded: 1 }))
  const { save, unmount } = open({ id: 'me', name: 'Maria Lopez', certifications } as User)
  const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
  press('Remove CPR certification')
  press('Cancel')
  expect(screen.getByText('CPR')).toBeTruthy()
  press('Remove CPR certification')
  press('Remove')
  await waitFor(() => expect(save).toHaveBeenCalledOnce())
  expect(save.mock.calls[0]?.[0].certifications?.map(({ title }) => title)).toEqual(['Baton'])
  unmount()
})

it('stores a name only when its field is left, and asks first where the licence hangs on it', async () => {
  const guardCard = { validationStatus: 'validated', number: 'G1' }
  const { save, unmount } = open({ id: 'me', name: 'Maria Lopez', guardCard } as User)
  const field = screen.getByLabelText<HTMLInputElement>('Full Name')
  const type = (value: string) => {
    field.focus()
    fireEvent.change(field, { target: { value } })
  }
  type('Maria ')
  // As a phone that is locked tells it: the field keeps the focus.
  fireEvent.blur(field)
  expect(field.value).toBe('Maria ')
  type('Maria Lopez ')
  field.blur()
  expect(screen.queryByRole('dialog')).toBeNull()

  type('Maria Diaz')
  field.blur()
  fireEvent.click(await screen.findByRole('button', { name: 'Change Name' }))
  await waitFor(() => expect(save.mock.calls.map(([{ name }]) => name)).toEqual(['Maria Diaz']))
  type('Mar')
  unmount()
  expect(save).toHaveBeenCalledTimes(1)
})

it('takes nobody for renamed whose name was stored with the blank that phones put after it', () => {
  const guardCard = { validationStatus: 'validated', number: 'G1' }
  const { save } = open({ id: 'me', name: 'Maria Lopez ', guardCard } as User)
  const field = screen.getByLabelText<HTMLInputElement>('Full Name')
  act(() => field.focus())
  act(() => field.blur())
  expect(screen.queryByRole('dialog')).toBeNull()
  expect(save).not.toHaveBeenCalled()
})
