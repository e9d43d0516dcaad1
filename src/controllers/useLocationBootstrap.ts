import { useEffect } from 'react'
import { createLogger } from '../config/logger'
import { isNativeApp } from '../utils/deviceDetection'
import { ensureLocationPermission } from './useGPSLocation'

const logger = createLogger('GuardDashboard')

const FIRST_REQUEST_MS = 1200
const RETRY_MS = 2200
const RETRIED_STATUSES = ['prompt', 'prompt-with-rationale', 'denied']

/** Asks for the position on a phone before the first patrol needs it: once more soon after a refusal, then whenever the app returns. */
export function useLocationBootstrap(): void {
  useEffect(() => {
    if (!isNativeApp()) return
    let isCancelled = false
    let isRetryArmed = false
    let isUndecided = false
    let hasLeft = false
    let retryTimer: ReturnType<typeof setTimeout> | undefined

    async function request(reason: 'initial_delay' | 'retry_delay' | 'app_active') {
      if (isCancelled) return
      logger.info('Requesting location permission during native bootstrap', reason)
      const { granted, status, message } = await ensureLocationPermission()
      if (isCancelled) return
      // Another question of the phone was still open.
      isUndecided = status === 'prompt'
      if (granted) {
        logger.info('GPS permissions granted:', reason, status)
        isRetryArmed = false
        return
      }
      logger.warn('GPS permissions not granted during bootstrap:', reason, status, message)
      if (reason !== 'initial_delay' || isRetryArmed || !RETRIED_STATUSES.includes(status)) return
      isRetryArmed = true
      retryTimer = setTimeout(() => void request('retry_delay'), RETRY_MS)
    }

    const firstTimer = setTimeout(() => void request('initial_delay'), FIRST_REQUEST_MS)
    const listening = import('@capacitor/app')
      .then(({ App }) =>
        App.addListener('appStateChange', ({ isActive }) => {
          // Android calls the end of each question a return, also of those that it refuses by itself: without an end.
          if (isActive && isRetryArmed && (hasLeft || isUndecided)) void request('app_active')
          hasLeft = !isActive
        }),
      )
      .catch((error) => logger.warn('The app cannot be heard returning', error))
    return () => {
      isCancelled = true
      clearTimeout(firstTimer)
      clearTimeout(retryTimer)
      void listening.then((listener) => listener?.remove())
    }
  }, [])
}
