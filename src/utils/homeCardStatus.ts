import type { GuardCardGateStatus } from '../types/patrol'
import { type GuardCard, GuardCardValidationStatus } from '../types/user'
import { getExpiryState, normalizeGuardCardValidationStatus } from './guardCard'

/** How the officer's own screens speak of the card. Whether a patrol may start is decided when it starts. */
export function getHomeCardStatus(card: GuardCard | null | undefined): GuardCardGateStatus {
  const status = normalizeGuardCardValidationStatus(card?.validationStatus)
  if (!card || !status) return 'MISSING'
  if (status === GuardCardValidationStatus.VALIDATED && card.expiration) return getExpiryState(card.expiration)
  if (status === GuardCardValidationStatus.REJECTED) return 'REJECTED'
  return card.frontImage ? 'PENDING' : 'MISSING'
}
