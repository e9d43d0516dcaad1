import { PROFILE_FETCH_TIMEOUT_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { isAccountDeleted, type Session } from '../../services/authService'
import type { ProfileRow } from '../../services/people/userRows'
import { buildFallbackUser, fetchProfileRow, isProfilesTableMissing, mapProfile } from '../../services/profileService'
import type { User } from '../../types/user'
import { getErrorMessage } from '../../utils/errors'
import { preserveCachedGuardCard } from '../../utils/guardCard'
import { wait } from '../../utils/wait'
import { withTimeout } from '../../utils/withTimeout'
import { type AuthStore, readStoredUser } from './authStore'
import { endSignIn } from './departure'
import { findAgency } from './membership'
import { describeProfileError, isSuspension, isTimeout, PROFILE_TIMEOUT_MESSAGE } from './profileErrors'
import { checkSuperAdminWithTimeout, hydrateGuardCard, hydrateProfileInBackground } from './profileHydration'
import { recordSignIn } from './signInRecord'

const logger = createLogger('Auth')

const RETRY_AFTER_MS = 500
const LATE_ATTEMPTS = 3
const LATE_RETRY_MS = 2000
const SUSPENDED =
  'Your organization has been suspended, and nobody of it can sign in. What you recorded and could not send stays on this device until the suspension ends. Please contact your administrator.'
const DEACTIVATED =
  'Your account has been deactivated by your organization administrator. Please contact them for assistance.'
const DELETED = 'Your account has been deleted. If you did not expect this, please contact your administrator.'

/**
 * Makes the session's person the current user: at once from the copy on this device, then from the profile. Joins a load
 * for the same person that is under way.
 */
export function fetchProfileForSession(store: AuthStore, session: Session): Promise<void> {
  const userId = session.user.id
  const { profileLoad } = store.getState()
  if (profileLoad?.userId === userId) return profileLoad.done
  const done = bringIn(store, session)
  store.set({ profileLoad: { userId, done } })
  return done
}

async function bringIn(store: AuthStore, session: Session): Promise<void> {
  const { presence, savedRecords } = store
  const stored = readStoredUser(session.user.id)
  store.set({ error: null, isLoading: !stored })
  if (stored) store.set({ currentUser: stored })
  try {
    const found = await readProfile(session.user.id)
    const row = found && (await findAgency(found, session))
    if (presence.aborted) return
    if (savedRecords !== store.savedRecords) return bringIn(store, session)
    if (row) showProfile(store, session, row)
    else await showMissingProfile(store, session, stored)
  } catch (error) {
    if (presence.aborted) return
    if (isSuspension(error)) return turnAway(store, SUSPENDED)
    showWithoutProfile(store, session, stored, error)
  }
  if (!presence.aborted) store.set({ isLoading: false, profileLoad: null })
}

/** Tries twice, unless the backend did not answer in time. */
async function readProfile(userId: string): Promise<ProfileRow | null> {
  const row = await readProfileOnce(userId).catch((error) => {
    if (isTimeout(error)) throw error
    return null
  })
  if (row) return row
  await wait(RETRY_AFTER_MS)
  return readProfileOnce(userId)
}

function readProfileOnce(userId: string): Promise<ProfileRow | null> {
  return withTimeout(fetchProfileRow(userId), PROFILE_FETCH_TIMEOUT_MS, PROFILE_TIMEOUT_MESSAGE)
}

function showProfile(store: AuthStore, session: Session, row: ProfileRow): void {
  if (row.is_active === false) {
    turnAway(store, DEACTIVATED)
    return
  }
  const user = preserveCachedGuardCard(mapProfile(row, session, store.currentUser), store.currentUser)
  store.set({ currentUser: user, needsOrganization: !user.organizationId && !user.isSuperAdmin })
  void hydrateProfileInBackground(store, session, row)
  if (user.organizationId) void recordSignIn(store, user, session)
}

function turnAway(store: AuthStore, reason: string): void {
  logger.warn('The account may not be used:', reason)
  store.resetAuthState(reason)
  void endSignIn(store)
}

async function showMissingProfile(store: AuthStore, session: Session, stored: User | null): Promise<void> {
  logger.warn('No profile found for user', session.user.id)
  const { presence } = store
  const isDeleted = await isAccountDeleted()
  if (presence.aborted) return
  if (isDeleted) turnAway(store, DELETED)
  else if (!stored) store.set({ error: 'User profile not found.' })
}

function showWithoutProfile(store: AuthStore, session: Session, stored: User | null, error: unknown): void {
  const isTableMissing = isProfilesTableMissing(error)
  const fallback = stored ?? (isTimeout(error) || isTableMissing ? buildFallbackUser(session, null) : null)
  if (!fallback) {
    logger.error('The profile could not be loaded:', error)
    store.set({ error: describeProfileError(error) })
    return
  }
  logger.warn('Going on without the profile:', getErrorMessage(error))
  if (!stored) store.set({ currentUser: fallback })
  void hydrateGuardCard(store, fallback.id, stored ? 'cached_profile_error' : 'fallback_profile_error')
  void checkSuperAdminWithTimeout(session).then((isSuperAdmin) =>
    store.changeUser(fallback.id, () => ({ isSuperAdmin })),
  )
  if (!fallback.organizationId && !isTableMissing) retryProfileInBackground(store, session)
}

/** Tries again to learn the organisation of a person who is shown without a profile. */
function retryProfileInBackground(store: AuthStore, session: Session, attempt = 1): void {
  const { presence } = store
  store.later(LATE_RETRY_MS, async () => {
    const row = await readProfileOnce(session.user.id).catch(() => null)
    if (presence.aborted) return
    if (row) showProfile(store, session, row)
    else if (attempt < LATE_ATTEMPTS) retryProfileInBackground(store, session, attempt + 1)
  })
}
