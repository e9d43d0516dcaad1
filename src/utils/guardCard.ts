import type { GuardCard, User } from '../types/user'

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
