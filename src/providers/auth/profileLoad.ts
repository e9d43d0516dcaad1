import { PROFILE_FETCH_TIMEOUT_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import type { Session } from '../../services/authService'
import type { ProfileRow } from '../../services/people/userRows'
import { buildFallbackUser, fetchProfileRow, isProfilesTableMissing, mapProfile } from '../../services/profileService'
import type { User } from '../../types/user'
import { getErrorMessage } from '../../utils/errors'
import { preserveCachedGuardCard } from '../../utils/guardCard'
import { wait } from '../../utils/wait'
import { withTimeout } from '../../utils/withTimeout'
import { type AuthStore, readStoredUser } from './authStore'
import { findAgency } from './membership'
import { describeProfileError, isSuspension, isTimeout } from './profileErrors'
import { checkSuperAdminWithTimeout, hydrateGuardCard, hydrateProfileInBackground } from './profileHydration'
import { findRefusal, turnAway } from './refusal'
import { recordSignIn } from './signInRecord'

const logger = createLogger('Auth')

const RETRY_AFTER_MS = 500
const LATE_ATTEMPTS = 3
const LATE_RETRY_MS = 2000

/**
 * Makes the session's person the current user: at once from the copy on this device, then from the profile. Joins a load
 * for the same person that is under way.
 */
export function fetchProfileForSession(store: AuthStore, session: Session): Promise<void> {
  const userId = session.user.id
  const { profileLoad } = store
  if (profileLoad?.userId === userId) return profileLoad.done
  const done = bringIn(store, session)
  store.profileLoad = { userId, done }
  return done
}

async function bringIn(store: AuthStore, session: Session): Promise<void> {
  const { presence, savedRecords } = store
  const isSigningIn = store.currentUser?.id !== session.user.id
  const stored = readStoredUser(session.user.id)
  store.set({ error: null, isLoading: !stored })
  if (stored) store.set({ currentUser: stored })
  try {
    const profile = findAgency(readProfile(session.user.id), session, isSigningIn)
    const refusal = await findRefusal(profile, session)
    if (presence.aborted) return
    if (refusal) return turnAway(store, session.user.id, refusal)
    const row = await profile
    if (savedRecords !== store.savedRecords) return bringIn(store, session)
    if (row) showProfile(store, session, row)
    else if (!stored) store.set({ error: 'User profile not found.' })
  } catch (error) {
    if (presence.aborted) return
    showWithoutProfile(store, session, stored, error)
  }
  if (presence.aborted) return
  store.profileLoad = null
  store.set({ isLoading: false })
}

/** Tries twice, unless the backend did not answer in time or has told why not. */
async function readProfile(userId: string): Promise<ProfileRow | null> {
  const row = await readProfileOnce(userId).catch((error) => {
    if (isTimeout(error) || isSuspension(error)) throw error
    return null
  })
  if (row) return row
  await wait(RETRY_AFTER_MS)
  return readProfileOnce(userId)
}

function readProfileOnce(userId: string): Promise<ProfileRow | null> {
  return withTimeout(fetchProfileRow(userId), PROFILE_FETCH_TIMEOUT_MS)
}

function showProfile(store: AuthStore, session: Session, row: ProfileRow): void {
  const user = preserveCachedGuardCard(mapProfile(row, session, store.currentUser), store.currentUser)
  store.set({ currentUser: user, needsOrganization: !user.organizationId && !user.isSuperAdmin })
  void hydrateProfileInBackground(store, session, row)
  if (user.organizationId) void recordSignIn(store, user, session)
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
    if (row) void fetchProfileForSession(store, session)
    else if (attempt < LATE_ATTEMPTS) retryProfileInBackground(store, session, attempt + 1)
  })
}
