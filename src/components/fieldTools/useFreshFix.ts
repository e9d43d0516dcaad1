import { useState } from 'react'
import { MINUTE_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { useLoad } from '../../controllers/useLoad'
import { useRenewal } from '../../controllers/useRenewal'
import { type DeviceFix, getBestPosition } from '../../services/positionService'
import type { GeoPoint } from '../../types/site'
import { readTime } from '../../utils/clock'

const logger = createLogger('FieldTools')

/** A phone that was put away with its sheet open may be elsewhere when it is taken out again. */
const MAX_AGE_MS = 2 * MINUTE_MS

export type FreshFix = ReturnType<typeof useFreshFix>

/**
 * Where the officer stands now: a fix of the sheet's own, sought as it opens and each minute from then on. Nobody waits for it.
 * Until it has come the place is unknown, for the patrol's last position may be hours old.
 */
export function useFreshFix(takeFix: () => Promise<DeviceFix> = getBestPosition) {
  const [attempt, setAttempt] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt forgets the fix of the one before.
  const { status, data, error, isReloading, reload } = useLoad(async (): Promise<{
    fix: GeoPoint
    takenAt: number
  }> => {
    try {
      const { latitude: lat, longitude: lng, accuracy, timestamp } = await takeFix()
      return { fix: { lat, lng, accuracy, timestamp }, takenAt: readTime() }
    } catch (failure) {
      logger.warn('No position for this sheet:', failure)
      throw failure
    }
  }, [attempt])

  useRenewal(reload)
  const fix = data && readTime() - data.takenAt < MAX_AGE_MS ? data.fix : null
  return {
    fix,
    isAcquiring: status === 'loading' || (isReloading && !fix),
    error,
    retake: () => setAttempt((last) => last + 1),
    /** For whoever walks with the sheet open. */
    follow: () => void (status === 'loaded' && !isReloading && reload()),
  }
}
