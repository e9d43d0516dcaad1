import { useEffect, useState } from 'react'
import { offlineService } from '../services/offlineService'
import { useDebounced } from './useDebounced'

/** Most are through before anybody has read a warning. */
const SENDING_MS = 2000

/** True while a severe incident waits on this device, of which nobody knows yet. */
export function useUnsentCall(): boolean {
  const [isWaiting, setIsWaiting] = useState(() => offlineService.getStatus().pendingCalls > 0)
  useEffect(() => offlineService.onStatusChange(({ pendingCalls }) => setIsWaiting(pendingCalls > 0)), [])
  return useDebounced(isWaiting, SENDING_MS) && isWaiting
}
