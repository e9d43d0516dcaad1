/** What people bring along to a sign-in who belong to no agency yet, or no longer. */
import { PENDING_AGENCY_NAME_KEY } from '../../config/storageKeys'
import type { Session } from '../../services/authService'
import type { ProfileRow } from '../../services/people/userRows'
import { createOrganization, fetchProfileRow } from '../../services/profileService'
import { isPassingFailure } from '../../utils/networkErrors'

/** The profile, after the person has got an agency where there was a way to one. */
export function findAgency(row: ProfileRow, session: Session): Promise<ProfileRow> {
  return row.is_active === false ? joinNextAgency(row) : openAgency(row, session)
}

/** Whoever was removed from one agency and signs in at the invitation of another has nothing to leave: they join it. */
async function joinNextAgency(row: ProfileRow): Promise<ProfileRow> {
  const { pathname, search } = window.location
  const token = pathname === '/auth/accept-invite' && new URLSearchParams(search).get('token')
  if (!token) return row
  const { acceptExistingUserInvite } = await import('../../services/inviteService')
  const { accepted } = await acceptExistingUserInvite(token, row.id)
  return (accepted && (await fetchProfileRow(row.id))) || row
}

/** Whoever signed up with Google named the agency before leaving the page; it is opened on the return, once. */
async function openAgency(row: ProfileRow, session: Session): Promise<ProfileRow> {
  const name = sessionStorage.getItem(PENDING_AGENCY_NAME_KEY)
  sessionStorage.removeItem(PENDING_AGENCY_NAME_KEY)
  if (!name || row.organization_id || session.user.app_metadata.provider !== 'google') return row
  try {
    await createOrganization(name)
  } catch (error) {
    if (isPassingFailure(error)) sessionStorage.setItem(PENDING_AGENCY_NAME_KEY, name)
    throw error
  }
  return (await fetchProfileRow(row.id)) ?? row
}
