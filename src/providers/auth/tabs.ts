import { createLogger } from '../../config/logger'
import { STORAGE_KEYS } from '../../config/storageKeys'
import { readSession } from '../../services/authService'
import type { User } from '../../types/user'
import { deobfuscateValue, parseStoredUser } from '../../utils/obfuscatedStorage'
import type { AuthStore } from './authStore'

const logger = createLogger('Auth')

/** Follows what other tabs of the app do to the signed-in user, until the returned operation is called. */
export function watchOtherTabs(store: AuthStore): () => void {
  const onStorage = async ({ key, newValue }: StorageEvent) => {
    const { currentUser } = store
    if (key !== STORAGE_KEYS.USER || !currentUser) return
    if (newValue === null) {
      logger.info('Another tab signed out')
      store.reset()
      return
    }
    const user = parseStoredUser(deobfuscateValue(newValue))
    if (!user) logger.warn('Another tab stored an unreadable user')
    else if (user.id !== currentUser.id && (await isInSession(store, user))) store.set({ currentUser: user })
  }
  window.addEventListener('storage', onStorage)
  return () => window.removeEventListener('storage', onStorage)
}

/** A tab that lags behind may still store the person whom this one has followed the session away from. */
async function isInSession({ dbConnected }: AuthStore, { id }: User): Promise<boolean> {
  if (!dbConnected) return true
  const session = await readSession().catch(() => null)
  return session?.user.id === id
}
