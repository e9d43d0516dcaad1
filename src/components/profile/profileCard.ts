import { type GuardCard, GuardCardValidationStatus } from '../../types/user'
import { type ExpiryState, getExpiryState, normalizeGuardCardValidationStatus } from '../../utils/guardCard'

const { VALIDATED, REJECTED, PENDING, SCANNING, PENDING_REVIEW } = GuardCardValidationStatus

export type ProfileCardStatus = ExpiryState | 'REJECTED' | 'PENDING' | 'MISSING'
export type ProfileCardBody = 'verified' | 'rejected' | 'pending' | 'none'

export function getProfileCardStatus(card: GuardCard | undefined): ProfileCardStatus {
  const validation = normalizeGuardCardValidationStatus(card?.validationStatus)
  if (validation === REJECTED) return 'REJECTED'
  if (card && validation === VALIDATED && card.expiration > 0) return getExpiryState(card.expiration)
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
