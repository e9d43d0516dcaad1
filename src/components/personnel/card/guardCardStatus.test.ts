import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { GuardCard } from '../../../types/user'
import { checkGuardCardEligibility, getHomeCardStatus, judgeExpiry } from '../../../utils/guardCard'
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

/** Each place asks another question of the same card, so that their answers may differ. */
it.each<[string, Partial<GuardCard> | null, string, string, string, string, string | null]>([
  // The start of a patrol, the officer's home, the review, the list, the alert of licences that run out.
  ['no card', null, 'MISSING', 'MISSING', 'No Card on File', 'Not on File', null],
  [
    'a rejected one',
    { validationStatus: 'rejected', frontImage: '' },
    'REJECTED',
    'REJECTED',
    'Rejected',
    'Rejected',
    null,
  ],
  [
    'one to review',
    { validationStatus: 'pending_review', expiration: 0 },
    'PENDING',
    'PENDING',
    'Awaiting Review',
    'Awaiting Review',
    null,
  ],
  ['one being read', { validationStatus: 'scanning' }, 'PENDING', 'PENDING', 'Verifying', 'Verifying', null],
  ['one that nobody has judged', { validationStatus: undefined }, 'MISSING', 'MISSING', 'Active', 'Not on File', null],
  ['no front picture', { frontImage: '' }, 'MISSING', 'ACTIVE', 'No Card on File', 'Not on File', null],
  ['no last day', { expiration: 0 }, 'MISSING', 'PENDING', 'Expiration Not Set', 'Expired', null],
  ['one that ended yesterday', { expiration: inDays(-1) }, 'EXPIRED', 'EXPIRED', 'Expired', 'Expired', 'expired'],
  [
    'one that ends today',
    { expiration: inDays(0) },
    'EXPIRING',
    'EXPIRING',
    'Expires in 0d',
    'Expires in 0 days',
    'expiring',
  ],
  [
    '30 days left',
    { expiration: inDays(30) },
    'EXPIRING',
    'ACTIVE',
    'Expires in 30d',
    'Expires in 30 days',
    'expiring',
  ],
  ['31 days left', { expiration: inDays(31) }, 'ACTIVE', 'ACTIVE', 'Active', 'Active', null],
])('grades %s', (_, values, gate, home, review, list, alert) => {
  const card = values && { ...CARD, ...values }
  expect([
    checkGuardCardEligibility(card).status,
    getHomeCardStatus(card),
    getGuardCardStatus(card).label,
    getPersonnelCardStatus(card).label,
    judgeExpiry(card),
  ]).toEqual([gate, home, review, list, alert])
})
