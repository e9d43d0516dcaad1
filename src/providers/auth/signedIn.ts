/** What only signed-in people need: loaded with the first sign-in, so that the form itself stays light. */
import { createLogger } from '../../config/logger'
import { readSession } from '../../services/authService'
import { watchTable } from '../../services/backend/tableChanges'
import { watchWaitingMedia } from '../../services/media/waitingMediaWatch'
import { watchWaitingPhoto } from '../../services/people/profilePhoto'
import type { ProfileRow } from '../../services/people/userRows'
import { fetchOrganizationName, fetchProfileRow } from '../../services/profileService'
// Comes into being here, and begins to send what waits.
import '../../services/offlineService'
import { requireSignedInUser } from '../../services/backend/deviceSession'
import { watchPendingShiftReports } from '../../services/reports/pendingReportWatch'
import { updateSessionActivity } from '../../services/sessionService'
import { watchUnwrittenNotes } from '../../services/unwrittenNotes'
import type { AuthStore } from './authStore'
import { isSuspension } from './profileErrors'
import { hydrateGuardCard, refreshCurrentUserTimeLogs } from './profileHydration'
import { fetchProfileForSession } from './profileLoad'

export { readCurrentUserTimeLogs } from './profileHydration'
export { fetchProfileForSession } from './profileLoad'
export { explainSignInEnd } from './refusal'
export { recordPasswordChange, takeLeave } from './signInRecord'
export { describeUnsentWork } from './unsentWork'

const logger = createLogger('Auth')

const TIME_LOG_REFRESH_DEBOUNCE_MS = 500
const WATCHED_FIELDS = ['role', 'settings', 'name', 'phone'] as const

let isUnsentWorkWatched = false

/** Sends reports, pictures and dictated notes that wait on this device, from the first sign-in until the page is closed. */
export function watchUnsentWork(store: AuthStore): void {
  if (isUnsentWorkWatched) return
  isUnsentWorkWatched = true
  watchPendingShiftReports()
  watchWaitingMedia()
  watchUnwrittenNotes()
  watchWaitingPhoto((userId, avatar) => store.changeUser(userId, () => ({ avatar })))
}

/** Keeps the user in step with the own rows of the backend until the returned operation is called. */
export function watchOwnRows(store: AuthStore, userId: string): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const stopProfile = watchTable<{ id: string }>({
    channelName: `profile:${userId}`,
    table: 'profiles',
    filter: `id=eq.${userId}`,
    onChange(change) {
      // Deletions pass every filter.
      if (change?.eventType !== 'DELETE' || change.old.id === userId) void followProfile(store, userId)
    },
    onStatus: (status) => logger.debug('Profile channel:', status),
  })
  const stopRecords = watchTable({
    channelName: `time_logs:${userId}`,
    table: ['time_logs', 'guard_cards'],
    filter: `user_id=eq.${userId}`,
    onChange(change) {
      // An administrator's verdict on the licence, or a new one from another device.
      if (change?.table !== 'time_logs') void hydrateGuardCard(store, userId, 'changed')
      if (change?.table === 'guard_cards') return
      clearTimeout(timer)
      timer = setTimeout(() => void refreshCurrentUserTimeLogs(store, userId), TIME_LOG_REFRESH_DEBOUNCE_MS)
    },
    onStatus: (status) => logger.debug('Time log channel:', status),
  })
  return () => {
    clearTimeout(timer)
    stopProfile()
    stopRecords()
  }
}

async function followProfile(store: AuthStore, userId: string): Promise<void> {
  try {
    // Asked, for the message tells neither of a suspension nor of a forced sign-out: both touch the row and change nothing.
    const row = await fetchProfileRow(userId)
    if (row) await adoptProfileChange(store, userId, row)
    else await reloadProfile(store, userId)
    // By this answer the client library signs the device out.
    await requireSignedInUser()
  } catch (error) {
    if (isSuspension(error)) await reloadProfile(store, userId)
    else logger.warn('The changed profile could not be loaded', error)
  }
}

/** What the row leaves out or empties never clears what is known. */
async function adoptProfileChange(store: AuthStore, userId: string, row: ProfileRow): Promise<void> {
  const user = store.currentUser
  if (user?.id !== userId) return
  // Removed, in another agency, or without one since theirs was deleted: nothing here may go on as before.
  if (row.is_active === false || (row.organization_id ?? undefined) !== user.organizationId) {
    return reloadProfile(store, userId)
  }
  const changes = WATCHED_FIELDS.filter(
    (field) => row[field] != null && JSON.stringify(row[field]) !== JSON.stringify(user[field]),
  )
  if (changes.length === 0) return
  if (changes.includes('role')) logger.info('Role changed from', user.role, 'to', row.role)
  store.changeUser(userId, () => Object.fromEntries(changes.map((field) => [field, row[field]])))
}

async function reloadProfile(store: AuthStore, userId: string): Promise<void> {
  const session = await readSession()
  if (session?.user.id === userId && store.currentUser?.id === userId) await fetchProfileForSession(store, session)
}

/** Tells that the device is in use, and learns what no live message told: a removal, a suspension, an ended sign-in. */
export async function beatSession(store: AuthStore, userId: string): Promise<void> {
  // Without a row, because recording the sign-in failed, the device still learns.
  if (store.sessionId) {
    await updateSessionActivity(store.sessionId).catch((error) => logger.warn('Session heartbeat failed', error))
  }
  await followProfile(store, userId)
}

export async function loadOrganizationName(store: AuthStore, organizationId: string): Promise<void> {
  const name = await fetchOrganizationName(organizationId).catch((error) => {
    logger.warn('Could not read the organisation', error)
    return null
  })
  if (store.currentUser?.organizationId === organizationId) store.set({ organizationName: name })
}
