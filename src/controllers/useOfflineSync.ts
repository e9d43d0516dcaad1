import { useCallback, useEffect, useState } from 'react'
import { createLogger } from '../config/logger'
import { forwardOfflineLogs, queueLogOffline } from '../services/offlineLogService'
import { offlineService } from '../services/offlineService'
import type { SyncResult } from '../types/offline'
import { useIsOnline } from './useIsOnline'

const logger = createLogger('OfflineSync')

/** What waits on this device to be sent, and the way to send it now. Also sends it when the network returns. */
export function useOfflineSync() {
  const isOnline = useIsOnline()
  const [isSyncing, setIsSyncing] = useState(false)
  const [offlineStatus, setOfflineStatus] = useState(() => offlineService.getStatus())
  const [lastSyncResult, setLastSyncResult] = useState<SyncResult | null>(null)

  const triggerSync = useCallback(async (): Promise<SyncResult> => {
    if (!navigator.onLine) return createFailedResult(0)
    setIsSyncing(true)
    const result = await syncEverything()
    setLastSyncResult(result)
    setIsSyncing(false)
    return result
  }, [])

  useEffect(() => {
    const sync = () => void triggerSync()
    window.addEventListener('online', sync)
    return () => window.removeEventListener('online', sync)
  }, [triggerSync])

  useEffect(() => {
    void forwardOfflineLogs()
    setOfflineStatus(offlineService.getStatus())
    return offlineService.onStatusChange(setOfflineStatus)
  }, [])

  const pendingCount = offlineStatus.queueSize
  return { isOnline, isSyncing, offlineStatus, lastSyncResult, queueLogOffline, triggerSync, pendingCount }
}

async function syncEverything(): Promise<SyncResult> {
  try {
    await forwardOfflineLogs()
    return await offlineService.syncAll()
  } catch (error) {
    logger.error('[useOfflineSync] Sync failed:', error)
    return createFailedResult(1)
  }
}

function createFailedResult(failed: number): SyncResult {
  const remaining = offlineService.getStatus().queueSize
  return { success: false, synced: 0, failed, remaining, storageWarning: null }
}
