import { useState } from 'react'
import { createLogger } from '../../config/logger'
import { useLoad } from '../../controllers/useLoad'
import { type DeviceFix, getBestPosition } from '../../services/positionService'
import type { GeoPoint } from '../../types/site'

const logger = createLogger('FieldTools')

export type FreshFix = ReturnType<typeof useFreshFix>

/**
 * Where the officer stands now: a fix of the sheet's own, sought as it opens. Nobody waits for it. Until it has come the
 * place is unknown, for the patrol's last position may be hours old.
 */
export function useFreshFix(takeFix: () => Promise<DeviceFix> = getBestPosition) {
  const [attempt, setAttempt] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt forgets the fix of the one before.
  const { status, data, error } = useLoad(async (): Promise<GeoPoint> => {
    try {
      const { latitude: lat, longitude: lng, accuracy, timestamp } = await takeFix()
      return { lat, lng, accuracy, timestamp }
    } catch (failure) {
      logger.warn('No position for this sheet:', failure)
      throw failure
    }
  }, [attempt])
  return {
    fix: data ?? null,
    isAcquiring: status === 'loading',
    error,
    retake: () => setAttempt((last) => last + 1),
  }
}
