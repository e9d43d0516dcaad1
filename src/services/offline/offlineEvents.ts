import { createLogger } from '../../config/logger'
import { allowSessionRenewal, backendClient } from '../backendClient'

const logger = createLogger('OfflineService')

interface OfflineEvents {
  /** The page may end now: what is not stored yet must be. */
  onLeave(): void
  /** The backend may be in reach again. */
  onConnection(): void
  onSignIn(): void
}

/** Tells the offline queue what happens to the page, until the signal ends it. */
export function watchPage(signal: AbortSignal, { onLeave, onConnection, onSignIn }: OfflineEvents): void {
  window.addEventListener('beforeunload', onLeave, { signal })
  // Phones end a page without the event above, and others may still queue something during it.
  window.addEventListener('pagehide', onLeave, { signal })

  const onOnline = () => {
    logger.info(' Network online - starting sync')
    allowSessionRenewal()
    onConnection()
  }
  window.addEventListener('online', onOnline, { signal })
  const onVisibilityChange = () => {
    if (document.visibilityState === 'visible' && navigator.onLine) onConnection()
  }
  document.addEventListener('visibilitychange', onVisibilityChange, { signal })

  const signIns = backendClient?.auth.onAuthStateChange((event) => {
    if (event === 'SIGNED_IN') onSignIn()
  })
  signal.addEventListener('abort', () => signIns?.data.subscription.unsubscribe())
}
