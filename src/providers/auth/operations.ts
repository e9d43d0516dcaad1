import { createLogger } from '../../config/logger'
import { answerSoon } from '../../services/backend/backendAnswers'
import type { AuthContextValue } from '../../types/auth'
import { preserveCachedGuardCard } from '../../utils/guardCard'
import type { AuthStore } from './authStore'
import { describeAuthFailure, googleLogin, login, logout } from './signIn'

const logger = createLogger('Auth')

/** What screens may do with the sign-in. The operations stay the same for the provider's life. */
export function createAuthOperations(store: AuthStore) {
  return {
    login: (...credentials) => login(store, ...credentials),
    googleLogin: (...choice) => googleLogin(store, ...choice),
    logout: () => logout(store),
    async signUp(request) {
      store.set({ isLoading: true, error: null })
      try {
        const { signUp } = await import('./signUp')
        await signUp(store, request)
      } catch (error) {
        logger.warn('Sign-up failed', error)
        store.set({ isLoading: false, error: describeAuthFailure(error, 'Sign up failed') })
      }
    },
    updateCurrentUser(user) {
      // A save may end after the sign-out: it must not bring the person back.
      if (user.id !== store.currentUser?.id) return
      store.savedRecords++
      store.set({ currentUser: preserveCachedGuardCard(user, store.currentUser) })
    },
    async reloadTimeLogs() {
      const { readCurrentUserTimeLogs } = await import('./signedIn')
      if (store.currentUser) await answerSoon(readCurrentUserTimeLogs(store, store.currentUser.id))
    },
    setAuthView: (authView) => store.set({ authView }),
    setError: (error) => store.set({ error }),
    setOrganizationName: (organizationName) => store.set({ organizationName }),
    clearPasswordRecovery: () => store.setPasswordRecovery(false),
  } satisfies Partial<AuthContextValue>
}
