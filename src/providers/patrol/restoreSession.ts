import { MINUTE_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { getVerifiedSession } from '../../services/backend/deviceSession'
import { syncBackgroundActiveShift } from '../../services/device/backgroundRunner'
import { getActivePatrol, isOnPatrol } from '../../services/guardService'
import { updateGuardStatus } from '../../services/guardStatusService'
import { playCheckpointWarningCue } from '../../services/haptics'
import { sendPatrolLocalNotification } from '../../services/localNotificationService'
import { offlineService } from '../../services/offlineService'
import { checkAndCleanupUserOrphanedShift } from '../../services/orphanedShiftService'
import { readPendingShiftReports } from '../../services/reports/pendingShiftReports'
import { fetchShiftEnd, noteAllSent } from '../../services/shiftService'
import { fetchSitesById } from '../../services/siteService'
import { clearStoredShiftLogs, readTimelineCache } from '../../services/timeline/timelineCache'
import type { ActivePatrol } from '../../types/guard'
import type { ClearPatrolOptions } from '../../types/patrol'
import type { Site } from '../../types/site'
import { type User, UserRole } from '../../types/user'
import { findChangedOrders } from '../../utils/changedOrders'
import { readTime } from '../../utils/clock'
import { mayHide } from '../../utils/mayHide'
import { DAY_AND_TIME } from '../../utils/timeOfDay'
import { findBegunStart, forgetBegunStarts } from './begunStart'
import { clearPatrolSession } from './clearPatrol'
import { findPatrolHere, isPatrolHere, type PatrolStore } from './patrolStore'

const logger = createLogger('PatrolContext')

const ORPHAN_AGE_HOURS = 24
/** A sheet that is open for longer was forgotten: the officer's hours must not grow by it. */
const WRITING_TIME_MS = 15 * MINUTE_MS

/** Brings the device into line with the backend, which knows whether the officer is on patrol. */
export async function restoreSession(store: PatrolStore): Promise<void> {
  const { user, dbConnected } = store.surroundings
  if (!user || !dbConnected) return
  // A return to the app is told twice: by the window and by the page.
  store.restoring ??= restoreOnce(store, user)
  await store.restoring
}

function restoreOnce(store: PatrolStore, user: User): Promise<void> {
  const check = checkPatrol(store, user).finally(() => {
    // Whoever has signed in since waits for another one.
    if (store.restoring !== check) return
    store.restoring = null
    store.set({ isSessionRestored: true })
  })
  return check
}

/** After the backend told that the officer is off duty, which may be about an earlier patrol than the running one. */
export async function followRemoteEnd(store: PatrolStore): Promise<void> {
  const { user } = store.surroundings
  if (!user || !store.getState().activeSite || store.ending) return
  logger.info('Server patrol state ended while app was open, clearing local session')
  await checkPatrol(store, user)
}

/** For a message of the end that never came, or could not be followed. */
export async function findRemoteEnd(store: PatrolStore): Promise<void> {
  const { user } = store.surroundings
  if (user && !(await isOnPatrol(user.id).catch(() => true))) await followRemoteEnd(store)
}

/** Administrators change sites while officers patrol there. */
export async function followSite(store: PatrolStore, siteId: string): Promise<void> {
  // Without an answer, the next return to the app reads the patrol again, and its site with it.
  const [site] = await fetchSitesById([siteId]).catch(() => [])
  const { activeSite } = store.getState()
  if (site && site.id === activeSite?.id) store.set({ activeSite: followOrders(site, activeSite) })
}

/** Whoever has read them at the start does not look for new ones. The phone may be in a pocket, and open the app anew. */
function followOrders(site: Site, known: Site): Site {
  return updateSite({ ...site, news: findChangedOrders(site, known) }, known)
}

async function checkPatrol(store: PatrolStore, user: User): Promise<void> {
  const { toast } = store.surroundings
  const turn = store.turns
  // What was begun or ended meanwhile is newer than the answer.
  const isOutdated = () =>
    store.turns !== turn ||
    store.surroundings.user?.id !== user.id ||
    store.ending !== null ||
    store.getState().isStartingPatrol
  const { shiftId, activeSite, isSessionRestored } = store.getState()
  // Without a line, the answer may be minutes away.
  if (activeSite && !isSessionRestored) showPatrol(store, user)
  try {
    // An end that was confirmed here holds, also while no network tells the backend of it.
    const confirmed = shiftId && (await readPendingShiftReports()).find(({ params }) => params.shiftId === shiftId)
    if (confirmed) {
      if (!isOutdated()) standDown(store, user, await explainEnd(store, user.id, confirmed.params.shiftEndTime))
      return
    }
    if (await checkAndCleanupUserOrphanedShift(user.id, ORPHAN_AGE_HOURS)) clearStoredShiftLogs(user.id)
    // A patrol that was ended here without a network ends on the backend with its report: perhaps after this question, but
    // before its answer is here.
    const waitingReports = await readPendingShiftReports()
    const running = await getActivePatrol(user.id, user.organizationId, store.getState().activeSite)
    const ended = running && waitingReports.find(({ params }) => params.shiftId === running.shiftId)
    const patrol = ended ? null : running
    // To a dead session the backend shows nothing, which looks like no patrol.
    if (!patrol && store.getState().activeSite) await getVerifiedSession()
    const announcement = patrol ? undefined : await explainEnd(store, user.id, ended?.params.shiftEndTime)
    if (isOutdated()) return
    store.isCheckFailureTold = false
    if (patrol) resume(store, user, patrol)
    else standDown(store, user, announcement)
  } catch (error) {
    logger.error('Error checking for active patrol:', error)
    if (isOutdated() || store.isCheckFailureTold) return
    store.isCheckFailureTold = true
    toast.warning('Connectivity Issue', 'Could not verify patrol status. Local session preserved.')
  }
}

/** Whoever finds the patrol gone has to know whether the hours are right. */
async function explainEnd(
  store: PatrolStore,
  userId: string,
  confirmedEnd?: number,
): Promise<ClearPatrolOptions | undefined> {
  const { activeSite, shiftId } = store.getState()
  // With the end of the watch the sign-in may have run out, and a sign-out leaves the phone no more than this.
  const endedId = shiftId ?? findPatrolHere(userId)
  const end = endedId && !confirmedEnd ? await fetchShiftEnd(endedId, userId).catch(() => null) : null
  const name = activeSite?.name ?? end?.siteName
  if (!name) return
  // The notice may stand on an office's screen for days.
  const describeEnd = (time: number) => `Your patrol at ${name} has ended: ${DAY_AND_TIME.format(time)}.`
  if (confirmedEnd) return { showToast: true, toastMessage: describeEnd(confirmedEnd) }
  if (!end) return { showToast: true, toastMessage: `Your patrol at ${name} was ended, but not on this phone.` }
  const time = DAY_AND_TIME.format(end.time)
  // On another phone, perhaps by a colleague's mistake; or this one has closed the app before it heard that the end went through.
  if (end.isReported) return { showToast: true, isUnexpected: true, toastMessage: describeEnd(end.time) }
  const isWhole = !endedId || offlineService.listQueuedEntries(endedId).length === 0
  const { wasLocked } = end
  return end.isAutomatic
    ? {
        showToast: true,
        isUnexpected: true,
        wasLocked,
        toastTitle: 'Shift Auto-Ended',
        toastMessage: `Your phone was not heard of for long, so your patrol at ${name} was ended. It counts until ${time}; what this phone has yet to send may add to that.`,
      }
    : {
        showToast: true,
        isUnexpected: true,
        wasLocked,
        toastMessage: `Your office or another phone ended your patrol at ${name}: ${time}.${isWhole ? '' : ' What this phone has yet to send may add to that.'}`,
      }
}

function resume(store: PatrolStore, user: User, { site, startTime, shiftId }: ActivePatrol): void {
  const begun = findBegunStart(shiftId)
  if (begun) {
    forgetBegunStarts()
    void import('./beginPatrol')
      .then(({ beginPatrol }) => beginPatrol(store, user, site, startTime, begun))
      .catch((error) => logger.error('The start of the patrol was not recorded:', error))
    return
  }
  const { activeSite, shiftId: knownId } = store.getState()
  const isKnown = knownId === shiftId
  const isHere = isPatrolHere(shiftId)
  store.set({
    activeSite: isKnown && activeSite ? followOrders(site, activeSite) : site,
    shiftStartTime: startTime,
    shiftId,
    isHere,
  })
  void syncBackgroundActiveShift(shiftId, site, startTime)
  // Whoever returns to the app in the middle of something else stays there.
  if (!isKnown) showPatrol(store, user)
}

function showPatrol(store: PatrolStore, user: User): void {
  const { setGuardViewMode, setAdminViewMode } = store.surroundings
  const { isHere, isSessionRestored } = store.getState()
  setGuardViewMode('ACTIVE_PATROL')
  // An open office page stays as it is, perhaps with half a form in it.
  if (user.role !== UserRole.GUARD && isHere && !isSessionRestored && !store.isOpenedByLink) setAdminViewMode('PATROL')
}

function standDown(store: PatrolStore, user: User, announcement?: ClearPatrolOptions): void {
  const { activeSite, isHere, shiftId } = store.getState()
  // What is being written would be lost. The next check comes within a minute.
  if (activeSite && Date.now() - store.writingSince < WRITING_TIME_MS) return
  if (activeSite || announcement) {
    logger.info('Clearing orphaned local patrol state (not found in database)')
    // The office may have ended it because this phone was silent, and still be looking for the officer. After a sign-out
    // the phone has nothing but the announcement left.
    const report = () => void updateGuardStatus(user.id, null, null)
    // A forgotten phone or tablet may lie awake beside a locked watch: there, only a touch tells of somebody.
    if (isHere || !activeSite) {
      const endedId = shiftId ?? findPatrolHere(user.id)
      if (!announcement?.wasLocked) report()
      else {
        window.addEventListener('pointerdown', report, { once: true })
        if (endedId && offlineService.listQueuedEntries(endedId).length === 0) void noteAllSent(endedId)
      }
    }
    if (isHere && shiftId && announcement?.isUnexpected && !mayHide(readTimelineCache(user.id, shiftId))) {
      // Nobody watches over the officer from now on, nor pays, and the phone may be in a pocket.
      playCheckpointWarningCue()
      void sendPatrolLocalNotification('Shift Ended', announcement.toastMessage ?? '')
    }
    clearPatrolSession(store, announcement)
  }
}

/** Scans that still wait on the device are unknown to the backend. The same site stays the same record. */
function updateSite(site: Site, known: Site): Site {
  const copies = new Map(known.checkpoints.map((checkpoint) => [checkpoint.id, checkpoint]))
  const checkpoints = site.checkpoints.map((checkpoint) => {
    const copy = copies.get(checkpoint.id)
    const lastScanned = Math.max(checkpoint.lastScanned ?? 0, copy?.lastScanned ?? 0) || undefined
    // Nobody could be late for it before.
    const isNews = !copy || copy.requiredCadenceMin !== checkpoint.requiredCadenceMin
    return { ...checkpoint, lastScanned, knownSince: isNews ? readTime() : copy.knownSince }
  })
  const merged = { ...site, checkpoints }
  return JSON.stringify(merged) === JSON.stringify(known) ? known : merged
}
