import { useEffect, useRef, useState } from 'react'
import { createLogger } from '../../config/logger'
import { adminOnboardingSeenKey } from '../../config/storageKeys'
import { useToast } from '../../providers/ToastProvider'
import type { UpdateUser, User } from '../../types/user'

const logger = createLogger('AdminDashboard')
const TOUR_DELAY_MS = 1000

/** Shows a new administrator around, once. */
export function useAdminOnboarding(user: User, onUpdateUser: UpdateUser) {
  const toast = useToast()
  const [isTourRunning, setIsTourRunning] = useState(false)
  const shownTo = useRef<string | null>(null)
  const hasSeenTour = user.onboardingStatus?.admin === true

  useEffect(() => {
    const key = adminOnboardingSeenKey(user.id)
    if (hasSeenTour) localStorage.setItem(key, 'true')
    if (localStorage.getItem(key) === 'true' || shownTo.current === user.id) return
    const timer = setTimeout(() => {
      shownTo.current = user.id
      setIsTourRunning(true)
    }, TOUR_DELAY_MS)
    return () => clearTimeout(timer)
  }, [user.id, hasSeenTour])

  async function completeTour() {
    setIsTourRunning(false)
    localStorage.setItem(adminOnboardingSeenKey(user.id), 'true')
    try {
      await onUpdateUser({ ...user, onboardingStatus: { ...user.onboardingStatus, admin: true } }, user)
    } catch (error) {
      logger.error('Failed to save onboarding status:', error)
      toast.error('Save Failed', 'Failed to save onboarding status. Your progress is saved locally.')
    }
  }

  return { isTourRunning, completeTour: () => void completeTour() }
}
