import { useOfflineSync } from '../../controllers/useOfflineSync'
import { Notice } from '../ui/Notice'
import { usePlatformHealth } from './usePlatformHealth'

/** Says when the backend is slow or gone, since what the screens show is then older than it looks. */
export function PlatformBanner() {
  const { isOnline } = useOfflineSync()
  const { status, dbLatencyMs } = usePlatformHealth(isOnline)
  if (status === 'unknown') return null
  const latency = dbLatencyMs === undefined ? '' : ` (${Math.round(dbLatencyMs)}ms latency)`
  return (
    <Notice tone={status === 'degraded' ? 'warning' : 'destructive'} className="mx-4 mt-3 shrink-0 sm:mx-6">
      {status === 'degraded'
        ? `Platform connectivity degraded${latency}`
        : 'Platform services unavailable — guard tracking may be affected'}
    </Notice>
  )
}
