import type { GuardCardGateStatus } from '../types/patrol'
import { type GuardCard, GuardCardValidationStatus } from '../types/user'
import { countDaysUntilExpiry, normalizeGuardCardValidationStatus } from './guardCard'

const RENEWAL_DAYS = 30

/** How the officer's own screens speak of the card. Whether a patrol may start is decided when it starts. */
export function getHomeCardStatus(card: GuardCard | null | undefined): GuardCardGateStatus {
  const status = normalizeGuardCardValidationStatus(card?.validationStatus)
  if (!card || !status) return 'MISSING'
  if (status === GuardCardValidationStatus.VALIDATED && card.expiration) {
    const daysLeft = countDaysUntilExpiry(card.expiration)
    if (daysLeft < 0) return 'EXPIRED'
    return daysLeft < RENEWAL_DAYS ? 'EXPIRING' : 'ACTIVE'
  }
  if (status === GuardCardValidationStatus.REJECTED) return 'REJECTED'
  return card.frontImage ? 'PENDING' : 'MISSING'
}
