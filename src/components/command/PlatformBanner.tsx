import { useOfflineSync } from '../../controllers/useOfflineSync'
import { Notice } from '../ui/Notice'
import { usePlatformHealth } from './usePlatformHealth'

/** Says when this screen or the backend is cut off: what it shows is then older than it looks, and no call reaches it. */
export function PlatformBanner() {
  const { isOnline } = useOfflineSync()
  const { status, dbLatencyMs } = usePlatformHealth(isOnline)
  if (!isOnline || status === 'unhealthy') {
    return (
      <Notice tone="destructive" title="No calls for help arrive here" className="mx-4 mt-3 shrink-0 sm:mx-6">
        {isOnline ? 'Platform services unavailable — guard tracking may be affected' : 'This device has no connection.'}
      </Notice>
    )
  }
  if (status === 'unknown') return null
  const latency = dbLatencyMs === undefined ? '' : ` (${Math.round(dbLatencyMs)}ms latency)`
  return (
    <Notice tone="warning" className="mx-4 mt-3 shrink-0 sm:mx-6">
      Platform connectivity degraded{latency}
    </Notice>
  )
}
