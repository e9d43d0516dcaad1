import { useConnectivity } from '../../controllers/useConnectivity'

export interface PlatformHealth {
  status: 'unknown' | 'degraded' | 'unhealthy'
  dbLatencyMs?: number
}

/** What the heartbeat says about the backend; nothing while the device itself has no network. */
export function usePlatformHealth(enabled: boolean): PlatformHealth {
  const { isOnline, quality, latencyMs } = useConnectivity()
  if (!enabled) return { status: 'unknown' }
  if (!isOnline) return { status: 'unhealthy' }
  return quality === 'poor' ? { status: 'degraded', dbLatencyMs: latencyMs ?? undefined } : { status: 'unknown' }
}
