import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { GuardCard } from '../../types/user'
import { getHomeCardStatus } from '../../utils/guardCard'
import { getProfileCardBody, getProfileCardStatus } from './profileCard'

// An evening on which it is already the next day in UTC.
beforeEach(() => vi.useFakeTimers({ now: new Date(2026, 2, 10, 21) }))
afterEach(() => vi.useRealTimers())

const LATER = Date.UTC(2030, 0, 1)
const card = (changes: Partial<GuardCard>): GuardCard => ({
  number: 'G1',
  type: 'UNARMED',
  expiration: LATER,
  frontImage: 'officer/front.jpg',
  backImage: 'officer/back.jpg',
  validationStatus: 'validated',
  ...changes,
})

test.each([
  ['no card', undefined, 'MISSING', 'MISSING', 'none'],
  ['valid for years', card({}), 'ACTIVE', 'ACTIVE', 'verified'],
  ['valid for 30 days', card({ expiration: Date.UTC(2026, 3, 9) }), 'ACTIVE', 'ACTIVE', 'verified'],
  ['valid for 29 days', card({ expiration: Date.UTC(2026, 3, 8) }), 'EXPIRING', 'EXPIRING', 'verified'],
  ['its last day', card({ expiration: Date.UTC(2026, 2, 10) }), 'EXPIRING', 'EXPIRING', 'verified'],
  ['the day after', card({ expiration: Date.UTC(2026, 2, 9) }), 'EXPIRED', 'EXPIRED', 'verified'],
  ['validated without a date', card({ expiration: 0 }), 'PENDING', 'PENDING', 'verified'],
  ['validated without a number', card({ number: '' }), 'ACTIVE', 'ACTIVE', 'none'],
  ['under review', card({ validationStatus: 'pending_review' }), 'PENDING', 'PENDING', 'pending'],
  ['under review, no picture', card({ validationStatus: 'pending', frontImage: '' }), 'MISSING', 'MISSING', 'none'],
  ['rejected', card({ validationStatus: 'rejected' }), 'REJECTED', 'REJECTED', 'rejected'],
] as const)('%s', (_, given, home, badge, body) => {
  expect([getHomeCardStatus(given), getProfileCardStatus(given), getProfileCardBody(given)]).toEqual([
    home,
    badge,
    body,
  ])
})
