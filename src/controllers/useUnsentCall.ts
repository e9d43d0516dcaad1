import { useSyncExternalStore } from 'react'
import { offlineService } from '../services/offlineService'
import { useDebounced } from './useDebounced'

/** Most are through before anybody has read a warning. */
const SENDING_MS = 2000

const subscribe = (onChange: () => void) => offlineService.onStatusChange(onChange)
const hasCall = () => offlineService.getStatus().pendingCalls > 0

/** True while a severe incident waits on this device, of which nobody knows yet. */
export function useUnsentCall(): boolean {
  const isWaiting = useSyncExternalStore(subscribe, hasCall)
  return useDebounced(isWaiting, SENDING_MS) && isWaiting
}
