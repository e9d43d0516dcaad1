import { useEffect, useState } from 'react'
import { MINUTE_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import {
  DEFAULT_HARD_LIMIT_MIN,
  DEFAULT_SOFT_LIMIT_MIN,
  fetchShiftLimits,
  watchShiftLock,
} from '../../services/shiftLimitsService'
import type { ShiftLimits } from '../../types/patrol'
import { readTime } from '../../utils/clock'

const logger = createLogger('ShiftLimits')

const EVALUATION_INTERVAL_MS = 30_000
/** The backend locks a shift so long after its hard limit, or the end of its extension. */
const LOCK_DELAY_MIN = 15

const UNKNOWN_LIMITS = {
  softLimitMinutes: DEFAULT_SOFT_LIMIT_MIN,
  hardLimitMinutes: DEFAULT_HARD_LIMIT_MIN,
  isLocked: false,
  lockedAt: null as number | null,
  lockedReason: null as string | null,
  overrideUntil: null as number | null,
}

/** How long the shift has run against its limits. */
export function useShiftLimits(userId: string, shiftStartTime: number, shiftId: string) {
  const [limits, setLimits] = useState(UNKNOWN_LIMITS)
  const [areLimitsKnown, setAreLimitsKnown] = useState(false)
  const [now, setNow] = useState(readTime)

  useEffect(() => {
    const load = () =>
      void fetchShiftLimits(shiftId)
        .then((loaded) => loaded && setLimits(loaded))
        .catch((error) => logger.error('Error fetching shift limits:', error))
        .finally(() => setAreLimitsKnown(true))
    load()
    return watchShiftLock(userId, (lock) => {
      if (lock) setLimits((known) => ({ ...known, ...lock }))
      else load()
    })
  }, [userId, shiftId])

  useEffect(() => {
    if (readTime() < shiftStartTime) {
      logger.warn(
        'Detected clock skew: device clock is behind server. Shift duration may be inaccurate. Please sync your device clock.',
      )
    }
    const timer = setInterval(() => setNow(readTime()), EVALUATION_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [shiftStartTime])

  /** Lifts the limits at once; the backend hears of it from `requestShiftExtension`. */
  function applyOverride(minutes: number): void {
    setLimits((known) => ({ ...known, overrideUntil: readTime() + minutes * MINUTE_MS }))
    setNow(readTime())
  }

  const elapsedMinutes = Math.max(0, Math.floor((now - shiftStartTime) / MINUTE_MS))
  // The backend's word may not come through for days.
  const limit = Math.max(shiftStartTime + limits.hardLimitMinutes * MINUTE_MS, limits.overrideUntil ?? 0)
  const expectedLock = limit + LOCK_DELAY_MIN * MINUTE_MS
  const isExtended = limits.overrideUntil !== null && now < limits.overrideUntil
  const shiftLimits: ShiftLimits = {
    ...limits,
    lockedAt: limits.lockedAt ?? (now >= expectedLock ? expectedLock : null),
    elapsedMinutes,
    isWarning: !isExtended && elapsedMinutes >= limits.softLimitMinutes,
    isOvertime: !isExtended && elapsedMinutes >= limits.hardLimitMinutes,
  }
  return { shiftLimits, areLimitsKnown, applyOverride }
}
