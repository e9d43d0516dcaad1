/** What of a person is still on this device when the sign-in ends. */
import { createLogger } from '../../config/logger'
import { readSession } from '../../services/authService'
import { readWaitingMedia } from '../../services/media/waitingMediaStore'
import { offlineService } from '../../services/offlineService'
import { readPendingShiftReports } from '../../services/reports/pendingShiftReports'
import { readUnwrittenNotes } from '../../services/unwrittenNotes'
import type { EntryPayload } from '../../types/offline'
import { isEntry } from '../../utils/offlineQueue'
import { wait } from '../../utils/wait'
import type { AuthStore } from './authStore'
import { endSignIn } from './departure'

const logger = createLogger('Auth')

const ATTEMPT_PAUSES_MS = [1000, 5000, 15_000, 30_000, 60_000, 120_000]
/** On a slow line, only the renewal of the sign-in takes some seconds. */
const LAST_MOMENT_MS = 10_000
const STAYS = 'What you recorded and could not send yet stays on this device. Sign in here again to send it.'
const UNTOLD_END = 'Until then, your agency may believe that you are on patrol.'
const UNREAD_NOTE = 'Nobody can read your handoff note yet: please tell your relief what it says.'

export const LOST = 'Something that you recorded can no longer be sent. Please tell your administrator what it was.'

/** Whoever leaves a shared phone has to know what of theirs is still on it. */
export async function describeUnsentWork(userId: string): Promise<string | null> {
  const isRefused = listEntries(userId).some((entry) => offlineService.isRefused(entry))
  const reports = await listUnsentReports(userId)
  const sentences = [
    (await hasUnsentWork(userId)) && STAYS,
    reports.length > 0 && UNTOLD_END,
    reports.some(({ params }) => params.handoffNotes) && UNREAD_NOTE,
    isRefused && LOST,
  ]
  return sentences.filter(Boolean).join(' ') || null
}

const listEntries = (userId: string) => offlineService.listUnsent(userId).filter(isEntry)

/** Whether anything may still be sent. */
export async function hasUnsentWork(userId: string): Promise<boolean> {
  return (
    listEntries(userId).some((entry) => !offlineService.isRefused(entry)) ||
    // After a night without a network, photos take minutes longer than the entries that they belong to.
    (await readWaitingMedia()).some((media) => media.userId === userId) ||
    (await hasUnsentReport(userId)) ||
    (await readUnwrittenNotes(userId)).length > 0
  )
}

/** With it, the watch ends. */
export async function hasUnsentReport(userId: string): Promise<boolean> {
  return (await listUnsentReports(userId)).length > 0
}

async function listUnsentReports(userId: string) {
  return (await readPendingShiftReports()).filter(({ params }) => params.guardId === userId)
}

/** With the sign-out: afterwards, all that is left waits until its author is back. Ends before the sign-out loses patience. */
export async function sendEntries(userId: string): Promise<void> {
  if (!navigator.onLine) return
  const deliveries = listEntries(userId)
    .filter((entry) => !offlineService.isRefused(entry))
    .map(({ payload }) => offlineService.whenSent(String((payload as EntryPayload).metadata?.originalLogId)))
  void offlineService.syncAll()
  await Promise.race([Promise.all(deliveries), wait(LAST_MOMENT_MS)])
  offlineService.endSync()
}

/**
 * An agency still takes what people recorded before it removed them: the sign-in ends once all of it has arrived, or when
 * nothing more gets through.
 */
export async function handInWork(store: AuthStore, userId: string, reason: string): Promise<void> {
  const tell = (text: string) => store.set({ error: `${reason} ${text}` })
  const isUnsent = (await describeUnsentWork(userId)) !== null
  for (const pauseMs of ATTEMPT_PAUSES_MS) {
    if (!(await hasUnsentWork(userId))) break
    if (await hasSomebodyCome(store, userId)) return
    tell('What you recorded before is being sent. Please leave this page open.')
    await sendEverything()
    if (await hasUnsentWork(userId)) await wait(pauseMs)
  }
  if (await hasSomebodyCome(store, userId)) return
  if (isUnsent) tell((await describeUnsentWork(userId)) ?? 'What you recorded before has been sent.')
  await endSignIn(store)
}

async function hasSomebodyCome(store: AuthStore, userId: string): Promise<boolean> {
  const session = await readSession().catch(() => null)
  return store.presentId !== undefined || store.getState().isLoading || (session?.user.id ?? userId) !== userId
}

async function sendEverything(): Promise<void> {
  const [{ flushPendingShiftReports }, { uploadWaitingMedia }] = await Promise.all([
    import('../../services/reports/shiftReportSaving'),
    import('../../services/patrolMediaService'),
  ])
  await offlineService.syncAll()
  await Promise.all([flushPendingShiftReports(), uploadWaitingMedia()]).catch((error) =>
    logger.warn('Some unsent work still waits', error),
  )
}
