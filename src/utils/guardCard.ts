import { DAY_MS } from '../config/constants'
import type { GuardCardEligibility, GuardCardGateStatus } from '../types/patrol'
import { type GuardCard, GuardCardValidationStatus, type User } from '../types/user'
import { readTime } from './clock'

/** So long before its last day a licence is due for renewal. */
export const RENEWAL_DAYS = 30
const UNDER_REVIEW: unknown[] = [
  GuardCardValidationStatus.PENDING,
  GuardCardValidationStatus.SCANNING,
  GuardCardValidationStatus.PENDING_REVIEW,
]

/** Whether anything has been entered on the card. */
export function hasGuardCardData(card: GuardCard | null | undefined): card is GuardCard {
  return Boolean(
    card &&
      (card.number ||
        card.frontImage ||
        card.backImage ||
        card.nameOnCard ||
        card.expiration > 0 ||
        card.validationStatus),
  )
}

/** A record that arrives without the guard card does not take away the one that is known. */
export function preserveCachedGuardCard(user: User, previous: User | null): User {
  const isKept = previous?.id === user.id && !hasGuardCardData(user.guardCard) && hasGuardCardData(previous.guardCard)
  return isKept ? { ...user, guardCard: previous.guardCard } : user
}

/** Older cards carry other words for "validated". */
export function normalizeGuardCardValidationStatus(
  value: string | null | undefined,
): GuardCardValidationStatus | undefined {
  const status = value?.trim().toLowerCase()
  if (status === 'verified' || status === 'approved') return GuardCardValidationStatus.VALIDATED
  return Object.values(GuardCardValidationStatus).find((known) => known === status)
}

/**
 * The days until the day on which a licence expires, 0 on that day and negative after it. The day is a date without a
 * zone, stored as midnight UTC; it ends by the officer's own clock.
 */
export function countDaysUntilExpiry(expiration: number, now = readTime()): number {
  const expiry = new Date(expiration)
  const expiryDay = new Date(expiry.getUTCFullYear(), expiry.getUTCMonth(), expiry.getUTCDate()).getTime()
  // Rounded, for days with a change of the clock have 23 or 25 hours.
  return Math.round((expiryDay - new Date(now).setHours(0, 0, 0, 0)) / DAY_MS)
}

export type ExpiryState = 'ACTIVE' | 'EXPIRING' | 'EXPIRED'

/** What screens call a licence or certificate with this day of expiry. */
export function getExpiryState(expiration: number): ExpiryState {
  const daysLeft = countDaysUntilExpiry(expiration)
  if (daysLeft < 0) return 'EXPIRED'
  return daysLeft < RENEWAL_DAYS ? 'EXPIRING' : 'ACTIVE'
}

/** Whether the officer may go on patrol with this licence, and what to tell them about it. */
export function checkGuardCardEligibility(card: GuardCard | null | undefined): GuardCardEligibility {
  const refuse = (status: GuardCardEligibility['status'], message: string) => ({
    status,
    canStartPatrol: false,
    message,
  })
  if (!card) return refuse('MISSING', 'You must upload and verify your Guard Card before starting a patrol.')
  const status = normalizeGuardCardValidationStatus(card.validationStatus)
  if (status === GuardCardValidationStatus.REJECTED) {
    return refuse('REJECTED', 'Your Guard Card was rejected. Please upload a new one.')
  }
  if (UNDER_REVIEW.includes(status)) {
    return refuse('PENDING', 'Your Guard Card is still under review. You cannot start a patrol until it is validated.')
  }
  if (status !== GuardCardValidationStatus.VALIDATED) {
    return refuse('MISSING', 'Your Guard Card must be validated before starting a patrol.')
  }
  if (!card.frontImage) return refuse('MISSING', 'You must upload your Guard Card before starting a patrol.')
  if (!(card.expiration > 0)) {
    return refuse(
      'MISSING',
      'Your validated Guard Card is missing an expiration date. Update your credentials before starting a patrol.',
    )
  }
  const daysUntilExpiry = countDaysUntilExpiry(card.expiration)
  if (daysUntilExpiry < 0) {
    const message = `Your Guard Card expired ${-daysUntilExpiry} days ago. You cannot start a patrol with an expired license.`
    return { ...refuse('EXPIRED', message), daysUntilExpiry }
  }
  if (daysUntilExpiry > RENEWAL_DAYS) return { status: 'ACTIVE', canStartPatrol: true, daysUntilExpiry }
  const message = `Your Guard Card expires in ${daysUntilExpiry} days. Please renew soon.`
  return { status: 'EXPIRING', canStartPatrol: true, daysUntilExpiry, message }
}

/** How the officer's own screens speak of the card. Whether a patrol may start is decided when it starts. */
export function getHomeCardStatus(card: GuardCard | null | undefined): GuardCardGateStatus {
  const status = normalizeGuardCardValidationStatus(card?.validationStatus)
  if (!card || !status) return 'MISSING'
  if (status === GuardCardValidationStatus.VALIDATED && card.expiration) return getExpiryState(card.expiration)
  if (status === GuardCardValidationStatus.REJECTED) return 'REJECTED'
  return card.frontImage ? 'PENDING' : 'MISSING'
}

/** A licence has expired when its officer may not start a patrol any more, not on its last day. */
export function judgeExpiry(
  card: Pick<GuardCard, 'expiration'> | null | undefined,
  daysAhead = RENEWAL_DAYS,
  now = readTime(),
): 'expiring' | 'expired' | null {
  if (!card?.expiration) return null
  const days = countDaysUntilExpiry(card.expiration, now)
  if (days < 0) return 'expired'
  return days <= daysAhead ? 'expiring' : null
}
