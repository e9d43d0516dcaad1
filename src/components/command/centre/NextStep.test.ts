import { expect, it } from 'vitest'
import type { Site } from '../../../types/site'
import { GuardCardValidationStatus, type User, UserRole } from '../../../types/user'
import { findNextStep } from './NextStep'

const SITES = [{ id: 'pier' }] as Site[]
const OWNER = { name: 'Ana', role: UserRole.ADMIN } as User
const officer = (name: string, validationStatus?: GuardCardValidationStatus) =>
  ({ name, role: UserRole.GUARD, guardCard: { validationStatus } }) as User
const WAITING = GuardCardValidationStatus.PENDING_REVIEW

it.each([
  ['a new agency', [], [OWNER], false, 'Add your first site'],
  ['nobody to patrol', SITES, [OWNER], false, 'No officer has joined yet'],
  ['an owner who patrols alone', SITES, [OWNER], true, undefined],
  ['a card in review', SITES, [OWNER, officer('Ben', WAITING)], false, "Ben's guard card awaits your review"],
  ['two of them', SITES, [officer('Ben', WAITING), officer('Eve', WAITING)], true, '2 guard cards await your review'],
  ['all in order', SITES, [OWNER, officer('Ben', GuardCardValidationStatus.VALIDATED)], false, undefined],
])('names the next step: %s', (_, sites, users, hasPatrols, title) => {
  expect(findNextStep(sites, users, hasPatrols)?.title).toBe(title)
})
