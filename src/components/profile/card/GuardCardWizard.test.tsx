import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { DAY_MS } from '../../../config/constants'
import { ToastProvider } from '../../../providers/ToastProvider'
import type { User } from '../../../types/user'
import { GuardCardWizard } from './GuardCardWizard'

vi.mock('./CardCamera', () => ({
  CardCamera: ({ onCapture }: { onCapture: (dataUrl: string) => void }) => (
    <button type="button" onClick={() => onCapture('data:image/jpeg;base64,AAAA')}>
      Take picture
    </button>
  ),
}))
vi.mock('../../../services/storageService', () => ({
  uploadBase64ImageWithProgress: async (_: string, path: string) => ({ path, error: null }),
}))
vi.mock('../../../services/people/guardCardReader', () => ({
  extractGuardCardData: async () => ({
    ...{ number: 'G7', type: 'UNARMED', expiration: 0, nameOnCard: 'Maria Lopez', valid: false },
    reason: 'The card belongs to Maria Lopez.',
  }),
}))

const save = vi.fn(async (user: User) => user)
beforeEach(() => {
  save.mockClear()
})
afterEach(cleanup)

function open(daysLeft: number) {
  const guardCard = {
    ...{ number: 'G1', type: 'UNARMED', validationStatus: 'validated', nameOnCard: 'Ruben' },
    ...{ frontImage: 'me/front.jpg', backImage: 'me/back.jpg', expiration: Date.now() + daysLeft * DAY_MS },
  }
  const user = { id: 'me', name: 'Ruben', role: 'GUARD', guardCard } as User
  render(<GuardCardWizard isOpen user={user} onUpdateUser={save} onClose={() => {}} />, { wrapper: ToastProvider })
}
const press = (name: string) => act(async () => void fireEvent.click(await screen.findByRole('button', { name })))

it.each([
  [-3, 'License Expired', false],
  [10, 'Renewal Due', false],
  [300, 'Credential Verified', true],
])('a card with %i days left reads "%s"', (daysLeft, verdict, canConfirm) => {
  open(daysLeft)
  expect(screen.getByText(verdict)).toBeTruthy()
  expect(screen.queryByRole('button', { name: 'Confirm & Save' }) !== null).toBe(canConfirm)
})

it('asks before a valid card gives way to one that opens no patrol yet', async () => {
  open(10)
  await press('Rescan Card')
  for (const side of ['front', 'back']) {
    await press(`Tap to Scan ${side}`)
    await press('Take picture')
  }
  await press('Verify Card')
  await press('Save for Admin Review')
  expect(save).not.toHaveBeenCalled()
  await press('Save for Review')
  // The administrator reads why a person has to look at it.
  await waitFor(() =>
    expect(save.mock.calls[0]?.[0].guardCard).toMatchObject({
      ...{ validationStatus: 'pending_review', nameOnCard: 'Maria Lopez' },
      validationReason: 'The card belongs to Maria Lopez.',
    }),
  )
})
