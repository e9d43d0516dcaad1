import { useEffect, useState } from 'react'
import { createLogger } from '../../config/logger'
import { guardOnboardingSeenKey } from '../../config/storageKeys'
import type { UpdateUser, User } from '../../types/user'

const logger = createLogger('GuardView')
const ONBOARDING_TOUR_DELAY_MS = 1500

/** Shows the officer around on the first patrol. Seen on one device, it is seen on all. */
export function usePatrolTour(user: User, shiftId: string, onUpdateUser: UpdateUser) {
  const [isRunning, setIsRunning] = useState(false)
  const key = guardOnboardingSeenKey(user.id)
  const hasSeenTour = user.onboardingStatus?.guard === true

  useEffect(() => {
    // Who asks for it again on patrol gets it on the next one.
    const isSeenHere = () => ['true', shiftId].includes(localStorage.getItem(key) ?? '')
    if (isSeenHere()) return
    if (hasSeenTour) {
      localStorage.setItem(key, 'true')
      return
    }
    const timer = setTimeout(() => !isSeenHere() && setIsRunning(true), ONBOARDING_TOUR_DELAY_MS)
    return () => clearTimeout(timer)
  }, [key, hasSeenTour, shiftId])

  async function complete() {
    setIsRunning(false)
    localStorage.setItem(key, 'true')
    try {
      await onUpdateUser({ ...user, onboardingStatus: { ...user.onboardingStatus, guard: true } }, user)
    } catch (error) {
      logger.error('Failed to save onboarding status:', error)
    }
  }

  return { isRunning, complete: () => void complete() }
}
