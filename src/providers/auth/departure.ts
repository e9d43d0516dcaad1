import { createLogger } from '../../config/logger'
import { STORAGE_KEYS } from '../../config/storageKeys'
import { signOut } from '../../services/authService'
import { readStoredJson } from '../../utils/readStoredJson'
import { runAlone } from '../../utils/runAlone'
import { withTimeout } from '../../utils/withTimeout'
import { isPatrolHere } from '../patrol/patrolStore'
import type { AuthStore } from './authStore'

const logger = createLogger('Auth')

const FAREWELL_TIMEOUT_MS = 12_000
/** Set while a session is being ended, for the other tabs, too. */
export const LEAVING_KEY = 'tq_leaving'

/** Whether the app was closed before the last person's session had ended. */
export const isLeaving = () => localStorage.getItem(LEAVING_KEY) !== null

/**
 * The sign-out ends no patrol, and the office will look for a phone that has fallen silent. Names nobody: whoever finds the
 * phone reads it, too. To be asked before the screen is signed out.
 * Where somebody else has ended the sign-in, the watch may have been ended, too.
 */
export function describeRunningWatch(isEndedElsewhere = false): string | null {
  const { name: site } = readStoredJson<{ name?: string }>(STORAGE_KEYS.ACTIVE_SITE, {})
  if (!site || !isPatrolHere(localStorage.getItem(STORAGE_KEYS.SHIFT_ID))) return null
  return `The watch at ${site} ${isEndedElsewhere ? 'may still run' : 'still runs'}. Its officer can end it by signing in here again.`
}

/**
 * Ends the device's session, after a farewell that still needs it. Never rejects. A next sign-in has to wait: with the
 * backend's answer the client drops whatever session it then holds.
 */
export function endSignIn(store: AuthStore, farewell = async () => {}): Promise<void> {
  store.departure ??= leave(farewell).finally(() => {
    store.departure = null
  })
  return store.departure
}

/** Before a next sign-in: also ends what another tab has begun to end, or was closed over. */
export async function finishDeparture(store: AuthStore): Promise<void> {
  await (isLeaving() ? endSignIn(store) : store.departure)
}

async function leave(farewell: () => Promise<void>): Promise<void> {
  localStorage.setItem(LEAVING_KEY, 'true')
  await runAlone(LEAVING_KEY, () => endSession(farewell))
}

async function endSession(farewell: () => Promise<void>): Promise<void> {
  await withTimeout(farewell(), FAREWELL_TIMEOUT_MS).catch((error) =>
    logger.warn('Not all could be done before the sign-out', error),
  )
  // Another tab has ended it meanwhile, and may have let the next person in.
  if (!isLeaving()) return
  await signOut().catch((error) => logger.warn('The session ended on this device only', error))
  localStorage.removeItem(LEAVING_KEY)
}
