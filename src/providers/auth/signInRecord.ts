import { MINUTE_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { STORAGE_KEYS } from '../../config/storageKeys'
import { logAuditEvent } from '../../services/auditService'
import { type Session, wasOpenedByLink } from '../../services/authService'
import { requireSignedInUser } from '../../services/backend/deviceSession'
import { setAudioPrefs } from '../../services/haptics'
import { sendPendingShiftReports } from '../../services/reports/pendingReportWatch'
import { createSession, endSession, resumeSession } from '../../services/sessionService'
import { getSessionSettings } from '../../services/sessionSettingsService'
import type { User } from '../../types/user'
import { hasBrowserBeenClosed, markBrowserOpen } from '../../utils/browserSession'
import { isNativeApp } from '../../utils/deviceDetection'
import { runAlone } from '../../utils/runAlone'
import { wait } from '../../utils/wait'
import { withTimeout } from '../../utils/withTimeout'
import { type AuthStore, keepEndReason, STORAGE_DELAY_MS } from './authStore'
import { endSignIn } from './departure'
import { describeUnsentWork, hasUnsentReport, sendEntries } from './unsentWork'

const logger = createLogger('Auth')

const SESSION_LOCK = 'tq_session_id'
const RECORD_TIMEOUT_MS = 5000
const PUSH_PAUSE_MS = 5 * MINUTE_MS

/** Notes the sign-in for the organisation and gets the device ready for its messages. Never throws. */
export async function recordSignIn(store: AuthStore, user: User, session: Session): Promise<void> {
  const warn = (what: string) => (error: unknown) => logger.warn(`${what} failed`, error)
  const { audioVolume: volume, audioMuted: muted } = user.settings ?? {}
  if (typeof volume === 'number') setAudioPrefs({ volume })
  if (typeof muted === 'boolean') setAudioPrefs({ muted })
  await Promise.all([
    // Every open tab hears of a sign-in: the first one records it, and the others find its row.
    runAlone(SESSION_LOCK, () => recordSession(store, user, session)).catch(warn('Recording the session')),
    preparePush(store, user).catch(warn('Push registration')),
  ])
}

/** A reload goes on with the session row it has; only a new one is a sign-in. */
async function recordSession(store: AuthStore, user: User, session: Session): Promise<void> {
  const organizationId = user.organizationId ?? ''
  const { sessionId } = store
  if (sessionId) {
    if (await resumeSession(sessionId, user.id, organizationId)) return endAfterBrowserClose(store, user)
    // When the sign-in itself has ended, this answer makes the client sign the device out.
    await requireSignedInUser()
  }
  // On a slow line the next person may be in by now: nothing is sent in their name.
  if (store.currentUser?.id !== user.id) return
  void logAuditEvent({
    ...describeAccount(user),
    action: 'login_success',
    metadata: {
      email: user.email,
      provider: session.user.app_metadata.provider ?? 'email',
      timestamp: new Date().toISOString(),
    },
  })
  const created = await createSession(user.id, organizationId)
  if (!created || store.currentUser?.id !== user.id) return
  store.keepSessionId(created.id)
  // Otherwise the next tab might be given the lock before it sees the id.
  await wait(STORAGE_DELAY_MS)
}

/** Where the agency asks for it, closing the browser ends the sign-in; a patrol and a phone go on. */
async function endAfterBrowserClose(store: AuthStore, user: User): Promise<void> {
  if (isNativeApp() || wasOpenedByLink || !hasBrowserBeenClosed()) return markBrowserOpen()
  const isOnPatrol = localStorage.getItem(STORAGE_KEYS.ACTIVE_SITE) !== null
  if (isOnPatrol || !(await getSessionSettings(user.organizationId ?? '')).requireLogoutOnClose) {
    return markBrowserOpen()
  }
  const { sessionId } = store
  store.resetAuthState()
  await endSignIn(store, () => takeLeave(store, user, sessionId))
}

/**
 * The last moment at which anything can go out in somebody's name; what can't is told to whoever has left. `watch` is what they
 * read of their running one.
 */
export async function takeLeave(
  store: AuthStore,
  user: User,
  sessionId: string | null,
  watch: string | null = null,
): Promise<void> {
  const wasEnding = await hasUnsentReport(user.id)
  await Promise.all([recordSignOut(user, sessionId), sendPendingShiftReports(), sendEntries(user.id)])
  const isOver = wasEnding && !(await hasUnsentReport(user.id))
  const unsent = await describeUnsentWork(user.id)
  if (store.presentId) return
  keepEndReason(unsent)
  const reason = [unsent, !isOver && watch].filter(Boolean).join(' ') || null
  // Whoever comes next may read by now why their own sign-in failed.
  if (reason || store.getState().error === watch) store.set({ error: reason })
}

/** The other tabs wait for the end of the session, but not long for its record. */
async function recordSignOut(user: User, sessionId: string | null): Promise<void> {
  await withTimeout(writeSignOut(user, sessionId), RECORD_TIMEOUT_MS).catch((error) =>
    logger.warn('Recording the sign-out failed', error),
  )
}

async function writeSignOut(user: User, sessionId: string | null): Promise<void> {
  if (sessionId) await endSession(sessionId).catch((error) => logger.warn('Could not end the session row', error))
  if (!user.organizationId) return
  await logAuditEvent({
    ...describeAccount(user),
    action: 'logout',
    metadata: { email: user.email, timestamp: new Date().toISOString() },
  })
}

export function recordPasswordChange(user: User): void {
  if (!user.organizationId) return
  void logAuditEvent({ ...describeAccount(user), action: 'password_changed', metadata: { email: user.email } })
}

function describeAccount({ id, name, email, organizationId = '' }: User) {
  return {
    organizationId,
    actorId: id,
    resourceType: 'authentication',
    resourceId: id,
    resourceName: name || email,
  }
}

async function preparePush(store: AuthStore, user: User): Promise<void> {
  if (!isNativeApp()) return
  const push = await import('../../services/pushService')
  if (user.settings?.pushNotifications === false) {
    await push.unregisterPushNotifications(user.id)
    return
  }
  // Begun at once, so that a sign-out in the middle finds and revokes it.
  const registration = push.registerPushNotifications(user.id, user.organizationId ?? '')
  // Not only once it is through: after a start in a dead spot the backend still knows this phone and sends it alerts.
  await push.attachPushListeners()
  let { success, error } = await registration
  while (!success) {
    logger.warn('Push registration failed', error)
    // The app may stay open for days, and until it is through no call for help rings here.
    await wait(PUSH_PAUSE_MS)
    const { currentUser } = store
    if (currentUser?.id !== user.id || currentUser.settings?.pushNotifications === false) return
    // It may be given later, in the phone's settings.
    if ((await push.getPushPermissionStatus()) !== 'granted') continue
    ;({ success, error } = await push.registerPushNotifications(user.id, currentUser.organizationId ?? ''))
  }
  await push.createNotificationChannels()
}
