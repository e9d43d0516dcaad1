import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { GuardCard } from '../../../types/user'
import { getGuardCardStatus, getPersonnelCardStatus } from './guardCardStatus'

const TODAY = '2026-03-05'
const DAY_MS = 86_400_000
const inDays = (days: number) => Date.parse(TODAY) + days * DAY_MS
const CARD: GuardCard = {
  number: 'G1',
  type: 'UNARMED',
  expiration: inDays(400),
  frontImage: 'front.jpg',
  backImage: '',
  validationStatus: 'validated',
}

beforeEach(() => void vi.useFakeTimers({ now: new Date(`${TODAY}T12:00`) }))
afterEach(() => void vi.useRealTimers())

it.each<[string, Partial<GuardCard> | null, string, string]>([
  ['no card', null, 'No Card on File', 'Not on File'],
  ['a rejected one', { validationStatus: 'rejected', frontImage: '' }, 'Rejected', 'Rejected'],
  ['one to review', { validationStatus: 'pending_review', expiration: 0 }, 'Awaiting Review', 'Awaiting Review'],
  ['one being read', { validationStatus: 'scanning' }, 'Verifying', 'Verifying'],
  ['one that nobody has judged', { validationStatus: undefined }, 'Active', 'Not on File'],
  ['no front picture', { frontImage: '' }, 'No Card on File', 'Not on File'],
  ['no last day', { expiration: 0 }, 'Expiration Not Set', 'Expired'],
  ['one that ended yesterday', { expiration: inDays(-1) }, 'Expired', 'Expired'],
  ['one that ends today', { expiration: inDays(0) }, 'Expires in 0d', 'Expires in 0 days'],
  ['30 days left', { expiration: inDays(30) }, 'Expires in 30d', 'Expires in 30 days'],
  ['31 days left', { expiration: inDays(31) }, 'Active', 'Active'],
])('grades %s', (_, values, reviewLabel, listLabel) => {
  const card = values && { ...CARD, ...values }
  expect([getGuardCardStatus(card).label, getPersonnelCardStatus(card).label]).toEqual([reviewLabel, listLabel])
})
