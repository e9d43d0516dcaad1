/** What people bring along to a sign-in who belong to no agency yet, or no longer. */
import { PENDING_AGENCY_NAME_KEY } from '../../config/storageKeys'
import type { Session } from '../../services/authService'
import type { ProfileRow } from '../../services/people/userRows'
import { createOrganization, fetchProfileRow, findOwnInvitation } from '../../services/profileService'
import { isPassingFailure } from '../../utils/networkErrors'
import { isSuspension } from './profileErrors'

/**
 * The profile that the answer brings, after the person has got an agency where there was a way to one. Whoever was removed
 * from one agency, or is locked out with all of it, and signs in at the invitation of another has nothing to leave: they
 * join it. Whoever was signed in already has only read the invitation.
 */
export async function findAgency(
  answer: Promise<ProfileRow | null>,
  session: Session,
  isSigningIn: boolean,
): Promise<ProfileRow | null> {
  const userId = session.user.id
  const row = await answer.catch(async (error) => {
    const joined = isSigningIn && isSuspension(error) && (await joinNextAgency(userId))
    if (joined) return joined
    throw error
  })
  if (row?.is_active === false) return (isSigningIn && (await joinNextAgency(userId))) || row
  return row && openAgency(row, session)
}

async function joinNextAgency(userId: string): Promise<ProfileRow | null> {
  const { pathname, search } = window.location
  const token = pathname === '/auth/accept-invite' && new URLSearchParams(search).get('token')
  if (!token) return null
  const { acceptExistingUserInvite } = await import('../../services/inviteService')
  const { accepted } = await acceptExistingUserInvite(token, userId)
  return accepted ? fetchProfileRow(userId) : null
}

/** Whoever signed up with Google named the agency before leaving the page; it is opened on the return, once. */
async function openAgency(row: ProfileRow, session: Session): Promise<ProfileRow> {
  const name = sessionStorage.getItem(PENDING_AGENCY_NAME_KEY)
  sessionStorage.removeItem(PENDING_AGENCY_NAME_KEY)
  if (!name || row.organization_id || session.user.app_metadata.provider !== 'google') return row
  try {
    // An invited officer may have meant the agency that exists already: the next screen offers both.
    if (await findOwnInvitation()) return row
    await createOrganization(name)
  } catch (error) {
    if (isPassingFailure(error)) sessionStorage.setItem(PENDING_AGENCY_NAME_KEY, name)
    throw error
  }
  return (await fetchProfileRow(row.id)) ?? row
}
