import { createLogger } from '../../config/logger'
import { DESERTED_SINCE_KEY, STORAGE_KEYS } from '../../config/storageKeys'
import {
  type AuthChangeEvent,
  isChangingPassword,
  readLinkParameters,
  readSession,
  refreshSession,
  type Session,
  signOut,
  wasOpenedByLink,
  watchAuthEvents,
} from '../../services/authService'
import { readFailureMessage } from '../../utils/describeFailure'
import { isNetworkError, isPassingFailure } from '../../utils/networkErrors'
import { isAdministrator } from '../../utils/roles'
import { wait } from '../../utils/wait'
import { type AuthStore, readEndReason, readStoredUser, STORAGE_DELAY_MS } from './authStore'
import { describeRunningWatch, endSignIn, isLeaving } from './departure'

const logger = createLogger('Auth')

const SESSION_HEARTBEAT_INTERVAL_MS = 300_000
const TOKEN_REFRESH_CHECK_INTERVAL_MS = 300_000
const TOKEN_REFRESH_MARGIN_S = 600

/** So long the new-password card says that all went well. */
const RECOVERY_ENDS_AFTER_MS = 2000

/** As in the backend's rule, `void_early_password`. */
const EARLY_SIGN_UP_MS = 30_000
/** So soon after the confirmation its link is followed. */
const FIRST_VISIT_MS = 600_000

/** Where the account itself is in order, nothing tells which of these it was. */
const SIGN_IN_ENDED =
  'You have been signed out: by an administrator, after a long pause, or because you signed in or changed your password on another device, or joined another agency. Please sign in again.'

const loadSignedIn = () => import('./signedIn')

/** Follows the device's session, in this tab and in others, until the returned operation is called. */
export function watchSession(store: AuthStore): () => void {
  if (!store.dbConnected) return () => {}
  // The client waits for its listeners, and its own calls wait for it: the work starts after the event, in order.
  let lastWork: Promise<void> = Promise.resolve()
  const stopEvents = watchAuthEvents((event, session) => {
    // Known before the profile is, so that the dashboard does not flash up.
    if (event === 'PASSWORD_RECOVERY') store.setPasswordRecovery(true)
    if (event === 'INITIAL_SESSION' && wasOpenedByLink) endLink(store, session)
    // A session that is being given up again is nobody's to follow.
    if (session && (store.isAnsweringInvitation || store.departure)) return
    const isOwnPassword = event === 'USER_UPDATED' && isChangingPassword()
    lastWork = lastWork
      .then(() => new Promise<void>((next) => setTimeout(next, 0)))
      .then(() => followEvent(store, event, session, isOwnPassword))
      .catch((error) => logger.error(`Following ${event} failed:`, error))
  })
  const heartbeat = setInterval(() => void beat(store), SESSION_HEARTBEAT_INTERVAL_MS)
  const tokenCheck = setInterval(() => void checkToken(store), TOKEN_REFRESH_CHECK_INTERVAL_MS)
  return () => {
    stopEvents()
    clearInterval(heartbeat)
    clearInterval(tokenCheck)
  }
}

async function followEvent(
  store: AuthStore,
  event: AuthChangeEvent,
  session: Session | null,
  isOwnPassword: boolean,
): Promise<void> {
  // The tab in which the person signed out may be closed: this one ends the session, and lets nobody in by it.
  if (event !== 'SIGNED_OUT' && isLeaving()) return endSignIn(store)
  if (session && (await isOvertaken(store, session))) return
  if (session) store.lastSession = session
  switch (event) {
    case 'INITIAL_SESSION':
      return session ? enter(store, session) : confirmSignedOut(store)
    case 'SIGNED_IN':
    case 'TOKEN_REFRESHED':
      if (session && !isComplete(store, session)) enter(store, session)
      return
    case 'PASSWORD_RECOVERY':
      if (session && !isComplete(store, session)) enter(store, session)
      store.setPasswordRecovery(true)
      return
    case 'USER_UPDATED':
      // Here rather than at the card: the tab that asked for the link shows one too.
      store.later(RECOVERY_ENDS_AFTER_MS, () => store.setPasswordRecovery(false))
      return isOwnPassword ? secureAccount(store) : undefined
    case 'SIGNED_OUT':
      return confirmSignedOut(store)
  }
}

function endLink(store: AuthStore, session: Session | null): void {
  const left = readLinkParameters()
  const failure = left.has('error_code') ? 'expired' : left.has('code') ? 'elsewhere' : null
  store.set({ isFollowingLink: false, linkFailure: failure })
  if (!failure && session && hasLostPassword(session)) store.setPasswordRecovery(true)
}

/**
 * Whoever confirms an address that had been signed up before has no password: the backend has voided the first one. Those
 * who came by Google need none.
 */
function hasLostPassword({ user }: Session): boolean {
  const passed = (from = '', to = '') => Date.parse(to) - Date.parse(from)
  return (
    !user.identities?.some(({ provider }) => provider === 'google') &&
    passed(user.created_at, user.confirmation_sent_at) > EARLY_SIGN_UP_MS &&
    passed(user.email_confirmed_at, user.last_sign_in_at) < FIRST_VISIT_MS
  )
}

/**
 * Two tabs that let in two people at once hear of each other's afterwards, but the device holds only one of the sessions.
 * Renewing that one tells every tab, and each one's channels, whose it is.
 */
async function isOvertaken({ presentId }: AuthStore, { user }: Session): Promise<boolean> {
  if (!presentId || presentId === user.id) return false
  await wait(STORAGE_DELAY_MS)
  const held = await readSession().catch(() => null)
  if (held?.user.id !== presentId) return false
  void refreshSession().catch((error) => logger.warn('Session refresh failed', error))
  return true
}

/** Whether this person is already here with everything that the profile gives. */
function isComplete({ currentUser }: AuthStore, { user }: Session): boolean {
  return currentUser?.id === user.id && currentUser.organizationId !== undefined
}

/** Nobody waits for the profile: the next event, such as a sign-out, must not stand behind a slow one. */
function enter(store: AuthStore, session: Session): void {
  const userId = session.user.id
  if ((store.presentId ?? userId) !== userId) {
    logger.warn('Another person has signed in on this device')
    store.resetAuthState()
  }
  const { presence } = store
  store.enteringId = userId
  if (!store.currentUser) store.set({ isLoading: true })
  loadSignedIn()
    .then(({ fetchProfileForSession }) => (presence.aborted ? undefined : fetchProfileForSession(store, session)))
    .catch((error) => {
      logger.error('The person could not be brought in:', error)
      const text = readFailureMessage(error, 'Failed to load user profile.')
      if (!presence.aborted) store.set({ isLoading: false, error: store.currentUser ? null : text })
    })
    .finally(() => {
      if (!presence.aborted) store.enteringId = null
    })
}

/** Signs the screen out unless the client still holds the person's session, or cannot tell without a network. */
async function confirmSignedOut(store: AuthStore): Promise<void> {
  if (!store.presentId) return store.setPasswordRecovery(false)
  try {
    if (await isSessionHeld(store)) return
  } catch (error) {
    logger.warn('The session could not be read:', error)
    // An officer who opens the app in a cellar stays who they are; the session is renewed later.
    if (isNetworkError(error) || isPassingFailure(error)) return
  }
  const { presence, lastSession, presentId, currentUser } = store
  // The person signed out in another tab, which has told this one in vain: nobody else ended the session.
  if (isLeaving() || (currentUser && !readStoredUser(currentUser.id))) return store.resetAuthState(readEndReason())
  logger.warn('The session has ended')
  const signedIn = await loadSignedIn().catch(() => null)
  const reason = lastSession && signedIn ? await signedIn.explainSignInEnd(lastSession) : null
  const unsent = presentId && (await signedIn?.describeUnsentWork(presentId).catch(() => null))
  // Whoever else noticed it may have told the person meanwhile.
  if (presence.aborted) return
  if (!reason && store.currentUser && isAdministrator(store.currentUser)) {
    localStorage.setItem(DESERTED_SINCE_KEY, String(Date.now()))
  }
  store.resetAuthState(reason ?? [SIGN_IN_ENDED, unsent, describeRunningWatch(true)].filter(Boolean).join(' '))
}

async function isSessionHeld(store: AuthStore): Promise<boolean> {
  // What another tab has removed may still stand here.
  await wait(STORAGE_DELAY_MS)
  return (await readSession())?.user.id === store.presentId
}

/** A new password ends every other sign-in of the person. */
async function secureAccount(store: AuthStore): Promise<void> {
  await signOut('others').catch((error) => logger.warn('Other sessions could not be ended', error))
  if (store.currentUser) (await loadSignedIn()).recordPasswordChange(store.currentUser)
}

async function beat(store: AuthStore): Promise<void> {
  const { currentUser } = store
  if (currentUser) await (await loadSignedIn()).beatSession(store, currentUser.id)
}

/** Renews the session in time, and warns an officer on patrol when that fails. */
async function checkToken(store: AuthStore): Promise<void> {
  try {
    const session = await readSession()
    if (!session?.expires_at) return
    const remainingS = session.expires_at - Math.floor(Date.now() / 1000)
    // More than there was at first: the clock has been set back, and the session ends sooner than it seems.
    const isMisjudged = remainingS > session.expires_in
    if (remainingS < TOKEN_REFRESH_MARGIN_S || isMisjudged) await refreshSession()
    if (store.getState().authWarning) store.set({ authWarning: null })
  } catch (error) {
    logger.warn('Session refresh failed', error)
    if (localStorage.getItem(STORAGE_KEYS.ACTIVE_SITE)) {
      store.set({ authWarning: 'Session expiring soon. Data will be saved locally.' })
    }
  }
}
