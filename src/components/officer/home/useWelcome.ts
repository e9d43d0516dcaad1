import { useState } from 'react'
import { STORAGE_KEYS } from '../../../config/storageKeys'
import { GuardCardValidationStatus, type User } from '../../../types/user'
import { isNativeApp } from '../../../utils/deviceDetection'
import { normalizeGuardCardValidationStatus } from '../../../utils/guardCard'

const { VALIDATED, PENDING_REVIEW } = GuardCardValidationStatus
const welcomeDismissedKey = (userId: string) => `tq_welcome_dismissed:${userId}`

/** What a new officer is greeted with. `totalShifts` is null while it is not known. */
export function useWelcome(user: User, totalShifts: number | null) {
  const [hasBegun, setHasBegun] = useState(false)
  const [isCardDismissed, setIsCardDismissed] = useState(
    () => sessionStorage.getItem(welcomeDismissedKey(user.id)) !== null,
  )
  const [hasDownloadBanner, setHasDownloadBanner] = useState(
    () => !isNativeApp() && localStorage.getItem(STORAGE_KEYS.DOWNLOAD_BANNER_DISMISSED) !== '1',
  )

  const cardStatus = normalizeGuardCardValidationStatus(user.guardCard?.validationStatus)
  const hasCard = cardStatus === VALIDATED || cardStatus === PENDING_REVIEW
  const isProfileComplete = Boolean(user.phone) && hasCard
  const isNew = totalShifts === 0 && !isProfileComplete
  const isScreenShown = isNew && !hasBegun && user.onboardingStatus?.guardWelcomeSeen !== true

  return {
    isScreenShown,
    isCardShown: isNew && !isScreenShown && !isCardDismissed,
    hasCard,
    hasDownloadBanner,
    closeScreen: () => setHasBegun(true),
    dismissCard() {
      sessionStorage.setItem(welcomeDismissedKey(user.id), '1')
      setIsCardDismissed(true)
    },
    dismissDownloadBanner() {
      localStorage.setItem(STORAGE_KEYS.DOWNLOAD_BANNER_DISMISSED, '1')
      setHasDownloadBanner(false)
    },
  }
}
