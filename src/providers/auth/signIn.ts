import { createLogger } from '../../config/logger'
import { PENDING_AGENCY_NAME_KEY } from '../../config/storageKeys'
import { isGoogleAccount, signInWithPassword, startGoogleSignIn } from '../../services/authService'
import { type User, UserRole } from '../../types/user'
import { markBrowserOpen } from '../../utils/browserSession'
import { readFailureMessage } from '../../utils/describeFailure'
import { isNativeApp } from '../../utils/deviceDetection'
import { toErrorObject } from '../../utils/errors'
import { isValidEmail, sanitizeText, validatePassword } from '../../utils/validation'
import type { AuthStore } from './authStore'
import { describeRunningWatch, endSignIn, finishDeparture } from './departure'

const logger = createLogger('Auth')

const MOCK_DELAY_MS = 800
const MAX_AGENCY_NAME_LENGTH = 200
const TOO_MANY = 'Too many attempts. Please wait a few minutes, then try again.'
/** Where the auth server's own words leave the person without a next step. */
const ADVICE = new Map<unknown, string>([
  [
    'email_not_confirmed',
    'Email not confirmed. Open the link in the email that we sent you, or sign up again to get a new one.',
  ],
  ['over_request_rate_limit', TOO_MANY],
  ['over_email_send_rate_limit', TOO_MANY],
])

/** What is wrong with what was typed, before anybody is asked. */
export function findCredentialFault(email: string, password: string): string | null {
  return isValidEmail(email) ? validatePassword(password) : 'Please enter a valid email address'
}

/** Asks for a session. Success stays "loading": the client's event brings the person in. */
export async function login(store: AuthStore, email: string, password: string, users: User[] = []): Promise<void> {
  const fault = findCredentialFault(email, password)
  store.set({ isLoading: !fault, error: fault })
  if (fault) return
  if (!store.dbConnected) {
    store.later(MOCK_DELAY_MS, () => {
      const user = users.find((known) => known.email?.toLowerCase() === email.trim().toLowerCase()) ?? null
      store.set({ currentUser: user, isLoading: false, error: user ? null : 'Account not found in mock database.' })
    })
    return
  }
  // What comes after the sign-in is fetched meanwhile; if it does not come, the sign-in will ask again.
  import('./signedIn').catch(() => {})
  try {
    await finishDeparture(store)
    markBrowserOpen()
    await signInWithPassword(email, password)
    // The link has done its part: what it could not open here is open now.
    store.set({ linkFailure: null })
  } catch (error) {
    logger.warn('Sign-in failed', error)
    store.set({ error: await describeRefusal(error, email), isLoading: false })
  }
}

export function describeAuthFailure(error: unknown, fallback: string): string {
  return ADVICE.get(toErrorObject(error).code) ?? readFailureMessage(error, fallback)
}

async function describeRefusal(error: unknown, email: string): Promise<string> {
  const message = describeAuthFailure(error, 'Authentication failed')
  const isRejected = message.toLowerCase().includes('invalid login credentials')
  return isRejected && (await isGoogleAccount(email).catch(() => false))
    ? "This account uses Google sign-in. Please use the 'Sign in with Google' button below."
    : message
}

/** Leaves the page for Google. The agency's name waits here for the return. */
export async function googleLogin(
  store: AuthStore,
  agencyName = '',
  users: User[] = [],
  returnPath?: string,
): Promise<void> {
  if (!store.dbConnected) {
    const administrator = users.find(({ role }) => role === UserRole.ADMIN)
    if (administrator) store.set({ currentUser: administrator, isLoading: false })
    return
  }
  store.set({ isLoading: true, error: null })
  const name = sanitizeText(agencyName, MAX_AGENCY_NAME_LENGTH)
  sessionStorage.removeItem(PENDING_AGENCY_NAME_KEY)
  if (name) keepForSession(PENDING_AGENCY_NAME_KEY, name)
  try {
    await finishDeparture(store)
    markBrowserOpen()
    await startGoogleSignIn(returnPath)
    watchForReturn(store)
  } catch (error) {
    store.set({ error: readFailureMessage(error, 'Failed to sign in with Google'), isLoading: false })
  }
}

/** Whoever comes back without having signed in finds a form that works. */
function watchForReturn(store: AuthStore): void {
  const listeners = new AbortController()
  const { signal } = listeners
  const onVisible = () => {
    if (document.visibilityState !== 'visible') return
    listeners.abort()
    if (!store.presentId) store.set({ isLoading: false })
  }
  document.addEventListener('visibilitychange', onVisible, { signal })
  window.addEventListener('pageshow', onVisible, { signal })
}

/** Signs the screen out at once; the rest follows as far as the network allows. */
export async function logout(store: AuthStore): Promise<void> {
  const { currentUser: user, sessionId } = store
  const watch = describeRunningWatch()
  sessionStorage.removeItem(PENDING_AGENCY_NAME_KEY)
  store.resetAuthState()
  if (!store.dbConnected) return
  store.set({ error: watch })
  await endSignIn(store, async () => {
    if (!user) return
    await Promise.all([
      import('./signedIn').then(({ takeLeave }) => takeLeave(store, user, sessionId, watch)),
      isNativeApp() && leavePush(user.id),
    ])
  })
}

/** Whoever has left a phone must not get its pushes any more; the backend takes that from the signed-in person only. */
async function leavePush(userId: string): Promise<void> {
  const { unregisterPushNotifications } = await import('../../services/push/pushRegistration')
  await unregisterPushNotifications(userId)
}

export function keepForSession(key: string, value: string): void {
  try {
    sessionStorage.setItem(key, value)
  } catch (error) {
    logger.warn('The device cannot keep', key, error)
  }
}
