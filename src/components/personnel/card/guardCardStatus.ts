import type { GuardCardGateStatus } from '../../../types/patrol'
import { type GuardCard, GuardCardValidationStatus } from '../../../types/user'
import { countDaysUntilExpiry, RENEWAL_DAYS } from '../../../utils/guardCard'
import type { BadgeVariant } from '../../ui/Badge'

export interface GuardCardDisplayStatus {
  status: GuardCardGateStatus | 'PENDING_REVIEW'
  variant: BadgeVariant
  label: string
  /** Negative after the day of expiry. */
  daysUntilExpiry?: number
}

/** How the review of a card grades it. */
export function getGuardCardStatus(card: GuardCard | null | undefined): GuardCardDisplayStatus {
  const missing = { status: 'MISSING', variant: 'danger', label: 'No Card on File' } as const
  if (!card) return missing
  switch (card.validationStatus) {
    case GuardCardValidationStatus.REJECTED:
      return { status: 'REJECTED', variant: 'danger', label: 'Rejected' }
    case GuardCardValidationStatus.PENDING_REVIEW:
      return { status: 'PENDING_REVIEW', variant: 'warning', label: 'Awaiting Review' }
    case GuardCardValidationStatus.PENDING:
    case GuardCardValidationStatus.SCANNING:
      return { status: 'PENDING', variant: 'info', label: 'Verifying' }
  }
  if (!card.frontImage) return missing
  if (!card.expiration) return { status: 'PENDING', variant: 'info', label: 'Expiration Not Set' }
  const daysUntilExpiry = countDaysUntilExpiry(card.expiration)
  if (daysUntilExpiry < 0) return { status: 'EXPIRED', variant: 'danger', label: 'Expired', daysUntilExpiry }
  if (daysUntilExpiry > RENEWAL_DAYS) return { status: 'ACTIVE', variant: 'success', label: 'Active', daysUntilExpiry }
  return { status: 'EXPIRING', variant: 'warning', label: `Expires in ${daysUntilExpiry}d`, daysUntilExpiry }
}

export type PersonnelCardStatus = Omit<GuardCardDisplayStatus, 'daysUntilExpiry'>

/** How lists and profiles sum the card up: as the start of a patrol judges it. */
export function getPersonnelCardStatus(card: GuardCard | null | undefined): PersonnelCardStatus {
  const { daysUntilExpiry, ...graded } = getGuardCardStatus(card)
  if (!card?.validationStatus || graded.status === 'MISSING') {
    return { status: 'MISSING', label: 'Not on File', variant: 'danger' }
  }
  if (graded.status === 'EXPIRING') return { ...graded, label: `Expires in ${daysUntilExpiry} days` }
  const isUndated = card.validationStatus === GuardCardValidationStatus.VALIDATED && !card.expiration
  return isUndated ? { status: 'EXPIRED', label: 'Expired', variant: 'danger' } : graded
}
