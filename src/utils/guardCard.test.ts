/*
 * Judges guard cards at fixed moments under fake timers. The first table changes the card and
 * keeps the day, the second keeps the card and moves the clock around its expiry. The time zone
 * and the replaced readTime make both independent of the machine.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { GuardCard } from '../types/user'
import { checkGuardCardEligibility } from './guardCard'

// There the stored midnight, which is that of UTC, still belongs to the day before.
vi.stubEnv('TZ', 'America/Los_Angeles')
// The corrected clock does not go back as the cases do.
vi.mock('./clock', () => ({ readTime: () => Date.now() }))
// Otherwise a frozen clock would carry over into the next case.
afterEach(() => void vi.useRealTimers())

/**
 * Months count from 0, so this is 30 June.
 */
const CARD = { frontImage: 'front.jpg', validationStatus: 'validated', expiration: Date.UTC(2026, 5, 30) }

it.each([
  ['no card', null, 'MISSING', false],
  ['a refused card', { validationStatus: 'rejected' }, 'REJECTED', false],
  ['a card under review', { validationStatus: 'pending_review' }, 'PENDING', false],
  ['an older word for "validated"', { validationStatus: 'approved' }, 'EXPIRING', true],
  ['no picture', { frontImage: '' }, 'MISSING', false],
  ['no date', { expiration: 0 }, 'MISSING', false],
])('judges %s', (_, changes, status, canStartPatrol) => {
  // Ten days before expiry, which is why the accepted card is EXPIRING and not ACTIVE.
  vi.useFakeTimers({ now: new Date(2026, 5, 20, 12) })
  const card = changes && ({ ...CARD, ...changes } as GuardCard)
  expect(checkGuardCardEligibility(card)).toMatchObject({ status, canStartPatrol })
})

// The edges lie one minute around local midnight: exactly 30 days still warn, 31 do not, and 1
// July gives -1.
it.each([
  ['until the last minute of its day', new Date(2026, 5, 30, 23, 59), 'EXPIRING', 0],
  ['no minute longer', new Date(2026, 6, 1, 0, 0), 'EXPIRED', -1],
  ['with a warning from 30 days before', new Date(2026, 4, 31, 0, 1), 'EXPIRING', 30],
  ['without one earlier', new Date(2026, 4, 30, 23, 59), 'ACTIVE', 31],
])('lets a licence count %s, by the clock on the wall', (_, now, status, daysUntilExpiry) => {
  vi.useFakeTimers({ now })
  expect(checkGuardCardEligibility(CARD as GuardCard)).toMatchObject({ status, daysUntilExpiry })
})
