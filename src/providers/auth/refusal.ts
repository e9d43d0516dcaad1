/** Why a person may not stay: the same texts, whoever notices it first. */
import { SUPPORT_EMAIL } from '../../config/buildSettings'
import { createLogger } from '../../config/logger'
import { isAccountDeleted, type Session } from '../../services/authService'
import { offlineService } from '../../services/offlineService'
import type { ProfileRow } from '../../services/people/userRows'
import { fetchProfileRow, isAgencyDeleted } from '../../services/profileService'
import { toErrorObject } from '../../utils/errors'
import { isAdministrator } from '../../utils/roles'
import { withTimeout } from '../../utils/withTimeout'
import { type AuthStore, readStoredUser } from './authStore'
import { endSignIn } from './departure'
import { isSuspension } from './profileErrors'
import { describeUnsentWork, handInWork, hasUnsentWork, LOST } from './unsentWork'

const logger = createLogger('Auth')

const ANSWER_TIMEOUT_MS = 4000
const NO_HELP = 'No call for help is answered here now, not even one already sent: call by phone.'
const SUSPENDED = `Your organization has been suspended, and nobody of it can sign in. ${NO_HELP} What you recorded and could not send stays on this device until the suspension ends. Please contact`
const DEACTIVATED =
  'Your account has been deactivated by your organization administrator. Please contact them for assistance.'

/** What the answer to the question for the own profile says against the person; null when nothing does. */
export async function findRefusal(answer: Promise<ProfileRow | null>, session: Session): Promise<string | null> {
  try {
    const row = await answer
    if (row) return row.is_active === false ? DEACTIVATED : null
    logger.warn('No profile found for user', session.user.id)
    return (await isAccountDeleted(session.access_token)) ? explainDeletion(session) : null
  } catch (error) {
    if (isSuspension(error)) {
      const contact = toErrorObject(error).hint === 'ADMIN' ? SUPPORT_EMAIL : 'your administrator'
      // This stays on the screen of somebody on watch, however soon it is over.
      return `${SUSPENDED} ${contact}. It may have ended by now: sign in to find out.`
    }
    throw error
  }
}

/** The device still knows whose account it was. */
async function explainDeletion({ user, access_token }: Session): Promise<string> {
  const person = readStoredUser(user.id)
  const isWithAgency = person?.organizationId && (await isAgencyDeleted(person.organizationId, access_token))
  const reason = isWithAgency
    ? `Your agency has been deleted, and your account with it. ${NO_HELP}`
    : 'Your account has been deleted.'
  const contact = isWithAgency || (person && isAdministrator(person)) ? SUPPORT_EMAIL : 'your administrator'
  const lost = !isWithAgency && (await hasUnsentWork(user.id)) ? ` ${LOST}` : ''
  // A call for help that can never be sent must not stand above everybody's sign-in for good.
  offlineService.clearWork(user.id)
  return `${reason} If you did not expect this, please contact ${contact}.${lost}`
}

/** Asks with the token of a session that has ended: it still reads the own profile. Null when nothing special is told. */
export async function explainSignInEnd(session: Session): Promise<string | null> {
  const profile = fetchProfileRow(session.user.id, session.access_token)
  try {
    const refusal = await withTimeout(findRefusal(profile, session), ANSWER_TIMEOUT_MS)
    const unsent = refusal === DEACTIVATED && (await describeUnsentWork(session.user.id))
    return unsent ? `${refusal} ${unsent}` : refusal
  } catch (error) {
    logger.warn('Why the sign-in has ended could not be found out', error)
    return null
  }
}

export function turnAway(store: AuthStore, userId: string, reason: string): void {
  logger.warn('The account may not be used:', reason)
  store.resetAuthState(reason)
  void (reason === DEACTIVATED ? handInWork(store, userId, reason) : endSignIn(store))
}
