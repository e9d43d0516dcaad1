import { useEffect, useRef, useState } from 'react'
import { RECONNECT_BANNER_DURATION_MS, SYNC_RESULT_BANNER_DURATION_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { useConnectivity } from '../../controllers/useConnectivity'
import { useOfflineSync } from '../../controllers/useOfflineSync'
import { usePageVisibility } from '../../controllers/usePageVisibility'
import { useToast } from '../../providers/ToastProvider'

const logger = createLogger('GuardView')

const PATROL_CONNECTIVITY_CHECK_MS = 15_000

/** The link to the backend during a patrol: looks after it, sends what waits, and tells the officer how it stands. */
export function usePatrolLink(gpsSignalLost: boolean) {
  const { isOnline: hasNetwork, isSyncing, pendingCount, lastSyncResult, offlineStatus, triggerSync } = useOfflineSync()
  const { isOnline: isReachable, quality, forceCheck } = useConnectivity()
  const isOnline = hasNetwork && isReachable
  const isReconnected = useReconnect(isOnline, () => {
    if (pendingCount === 0 || isSyncing) return
    triggerSync().catch((error) => logger.error('Reconnect sync failed:', error))
  })
  const toast = useToast()

  useLinkChecks(forceCheck)

  const [syncedCount, setSyncedCount] = useState<number | null>(null)
  useEffect(() => {
    if (!lastSyncResult?.success || lastSyncResult.synced === 0) return
    setSyncedCount(lastSyncResult.synced)
    const timer = setTimeout(() => setSyncedCount(null), SYNC_RESULT_BANNER_DURATION_MS)
    return () => clearTimeout(timer)
  }, [lastSyncResult])

  const { storageWarning } = offlineStatus
  // biome-ignore lint/correctness/useExhaustiveDependencies: a warning is told once, when it appears.
  useEffect(() => {
    if (storageWarning) toast.error('Storage Warning', storageWarning)
  }, [storageWarning])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a lost signal is told once, when it is lost.
  useEffect(() => {
    if (!gpsSignalLost) return
    toast.warning('GPS Signal Lost', 'Location tracking is unavailable. Move to an open area for better signal.')
  }, [gpsSignalLost])

  const link = isOnline ? quality : hasNetwork ? 'degraded' : 'offline'
  return { isOnline, isSyncing, pendingCount, isReconnected, syncedCount, link }
}

function useLinkChecks(forceCheck: () => Promise<unknown>): void {
  const isPageVisible = usePageVisibility()
  useEffect(() => {
    const check = () => void forceCheck().catch((error) => logger.debug('Connectivity check failed:', error))
    check()
    if (!isPageVisible) return
    const timer = setInterval(check, PATROL_CONNECTIVITY_CHECK_MS)
    window.addEventListener('online', check)
    return () => {
      clearInterval(timer)
      window.removeEventListener('online', check)
    }
  }, [isPageVisible, forceCheck])
}

/** True for some seconds after the link came back. */
function useReconnect(isOnline: boolean, onReconnect: () => void): boolean {
  const [isReconnected, setIsReconnected] = useState(false)
  const wasOnline = useRef(isOnline)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the change of the link counts.
  useEffect(() => {
    const hasReturned = isOnline && !wasOnline.current
    wasOnline.current = isOnline
    if (!hasReturned) return
    setIsReconnected(true)
    onReconnect()
  }, [isOnline])
  useEffect(() => {
    if (!isReconnected) return
    const timer = setTimeout(() => setIsReconnected(false), RECONNECT_BANNER_DURATION_MS)
    return () => clearTimeout(timer)
  }, [isReconnected])
  return isReconnected
}
