import { useConnectivity } from '../../controllers/useConnectivity'

/** A phone's slow line answers within this time. */
const SLOW_ANSWER_MS = 3000

export interface PlatformHealth {
  status: 'unknown' | 'degraded' | 'unhealthy'
  dbLatencyMs?: number
}

/** What the heartbeat says about the backend; nothing while the device itself has no network. */
export function usePlatformHealth(enabled: boolean): PlatformHealth {
  const { isOnline, latencyMs } = useConnectivity()
  if (!enabled) return { status: 'unknown' }
  if (!isOnline) return { status: 'unhealthy' }
  const isSlow = latencyMs !== null && latencyMs > SLOW_ANSWER_MS
  return isSlow ? { status: 'degraded', dbLatencyMs: latencyMs } : { status: 'unknown' }
}
