import { createLogger } from '../../config/logger'
import { STORAGE_KEYS } from '../../config/storageKeys'
import { deobfuscateValue, parseStoredUser } from '../../utils/obfuscatedStorage'
import { type AuthStore, readEndReason, readStoredUser } from './authStore'
import { isLeaving, LEAVING_KEY } from './departure'

const logger = createLogger('Auth')

/** Follows what other tabs of the app do to the signed-in user, until the returned operation is called. */
export function watchOtherTabs(store: AuthStore): () => void {
  const leave = () => {
    logger.info('Another tab signed out')
    store.resetAuthState(readEndReason())
  }
  const onStorage = ({ key, newValue }: StorageEvent) => {
    const { currentUser } = store
    if (!currentUser) return
    // The user's own removal goes unheard where this tab, just reading the profile, has written the person down again.
    if (key === LEAVING_KEY && isLeaving()) return leave()
    if (key !== STORAGE_KEYS.USER) return
    if (newValue === null) {
      // A tab that slept hears of it when the next person may be in.
      if (!readStoredUser(currentUser.id)) leave()
      return
    }
    // The backend's client tells every tab whose session the device holds.
    if (store.dbConnected) return
    const user = parseStoredUser(deobfuscateValue(newValue))
    if (!user) logger.warn('Another tab stored an unreadable user')
    else if (user.id !== currentUser.id) store.set({ currentUser: user })
  }
  window.addEventListener('storage', onStorage)
  return () => window.removeEventListener('storage', onStorage)
}
