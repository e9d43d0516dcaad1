import { type GuardCard, GuardCardValidationStatus } from '../../../types/user'
import { countDaysUntilExpiry, normalizeGuardCardValidationStatus } from '../../../utils/guardCard'

const { VALIDATED, REJECTED, PENDING, SCANNING, PENDING_REVIEW } = GuardCardValidationStatus
const RENEWAL_DAYS = 30

export type ProfileCardStatus = 'ACTIVE' | 'EXPIRING' | 'EXPIRED' | 'PENDING' | 'MISSING'
export type ProfileCardBody = 'verified' | 'rejected' | 'pending' | 'none'
export type ExpiryState = 'valid' | 'expiring' | 'expired'

/** A day of expiry counts to its end, by the officer's own clock. */
export function getExpiryState(expiration: number): ExpiryState {
  const daysLeft = countDaysUntilExpiry(expiration)
  if (daysLeft < 0) return 'expired'
  return daysLeft < RENEWAL_DAYS ? 'expiring' : 'valid'
}

const EXPIRY_STATUSES = { valid: 'ACTIVE', expiring: 'EXPIRING', expired: 'EXPIRED' } as const

export function getProfileCardStatus(card: GuardCard | undefined): ProfileCardStatus {
  const isValidated = normalizeGuardCardValidationStatus(card?.validationStatus) === VALIDATED
  if (card && isValidated && card.expiration > 0) return EXPIRY_STATUSES[getExpiryState(card.expiration)]
  return card?.frontImage ? 'PENDING' : 'MISSING'
}

/** What the profile says about the card below its badge. */
export function getProfileCardBody(card: GuardCard | undefined): ProfileCardBody {
  const status = normalizeGuardCardValidationStatus(card?.validationStatus)
  if (status === VALIDATED && card?.number) return 'verified'
  if (status === REJECTED) return 'rejected'
  const isWaiting = status === PENDING || status === SCANNING || status === PENDING_REVIEW
  return isWaiting && card?.frontImage ? 'pending' : 'none'
}
