import { SUPER_ADMIN_CHECK_TIMEOUT_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import type { Session } from '../../services/authService'
import { fetchLatestGuardCard } from '../../services/people/guardCardLookup'
import type { ProfileRow } from '../../services/people/userRows'
import { keepProviderAvatar } from '../../services/profileService'
import { checkSuperAdminStatus } from '../../services/superAdminService'
import { fetchAllTimeLogsForUser } from '../../services/timeLogService'
import { withTimeout } from '../../utils/withTimeout'
import type { AuthStore } from './authStore'

const logger = createLogger('Auth')

const GUARD_CARD_ATTEMPTS = 4
const GUARD_CARD_RETRY_MS = 1500
const TIME_LOG_DAYS = 90

/** Fills in what no screen has to wait for. */
export async function hydrateProfileInBackground(store: AuthStore, session: Session, row: ProfileRow): Promise<void> {
  const userId = row.id
  void keepProviderAvatar(row, session).catch((error) => logger.warn('Could not keep the avatar', error))
  const [isSuperAdmin] = await Promise.all([
    store.currentUser?.isSuperAdmin || checkSuperAdminWithTimeout(session),
    refreshCurrentUserTimeLogs(store, userId),
  ])
  store.changeUser(userId, () => ({ isSuperAdmin }))
}

let timeLogReads = 0
let shownTimeLogRead = 0

/** Reads the user's recent hours again. An older request that is answered after a newer one changes nothing. */
export async function readCurrentUserTimeLogs(store: AuthStore, userId: string): Promise<void> {
  const read = ++timeLogReads
  // Officers add up their month by these: a round by car makes several shifts a night.
  const logs = await fetchAllTimeLogsForUser(userId, TIME_LOG_DAYS)
  if (read < shownTimeLogRead) return
  shownTimeLogRead = read
  store.changeUser(userId, () => ({ timeLogs: logs.length > 0 ? logs : undefined }))
}

/** The same where nobody waits for it: what is shown stays after a failure. */
export async function refreshCurrentUserTimeLogs(store: AuthStore, userId: string): Promise<void> {
  await readCurrentUserTimeLogs(store, userId).catch((error) => logger.warn('Failed to refresh time logs', error))
}

/** Looks up the guard card where no profile brought it, again after a failure. */
export async function hydrateGuardCard(store: AuthStore, userId: string, reason: string, attempt = 1): Promise<void> {
  try {
    const card = await fetchLatestGuardCard(userId)
    const isKnown = JSON.stringify(store.currentUser?.guardCard) === JSON.stringify(card)
    if (card && !isKnown) store.changeUser(userId, () => ({ guardCard: card }))
  } catch (error) {
    logger.warn(`Guard card lookup failed (${reason})`, error)
    if (attempt >= GUARD_CARD_ATTEMPTS || store.currentUser?.id !== userId) return
    store.later(attempt * GUARD_CARD_RETRY_MS, () => void hydrateGuardCard(store, userId, reason, attempt + 1))
  }
}

/** A failed or slow check counts as no. */
export async function checkSuperAdminWithTimeout({ user }: Session): Promise<boolean> {
  if (!user.email) return false
  try {
    const check = checkSuperAdminStatus(user.email)
    const result = await withTimeout(check, SUPER_ADMIN_CHECK_TIMEOUT_MS)
    if (result.errorMessage && !result.infraMissing) logger.warn('Super admin check failed:', result.errorMessage)
    return result.isSuperAdmin
  } catch (error) {
    logger.debug('Super admin check gave no answer', error)
    return false
  }
}
