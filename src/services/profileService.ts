import type { Session } from '@supabase/auth-js'
import { createLogger } from '../config/logger'
import { type User, UserRole } from '../types/user'
import { getErrorMessage, toErrorObject } from '../utils/errors'
import { readAnswer } from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'
import { mapUserRow, type ProfileRow } from './people/userRows'

const logger = createLogger('Auth')

const PROFILE_COLUMNS = `id, name, email, role, is_super_admin, is_active, avatar_url, owner_id, organization_id, phone,
  emergency_contact_name, emergency_contact_phone, emergency_contact_relation, onboarding_status, settings,
  guard_cards (*), certifications (*)`

/** The profile of the signed-in user, or of the one whose token is given; null when there is none. */
export async function fetchProfileRow(userId: string, accessToken?: string): Promise<ProfileRow | null> {
  const query = requireBackendClient()
    .from('profiles')
    .select(PROFILE_COLUMNS)
    .eq('id', userId)
    .order('date_added', { referencedTable: 'certifications', ascending: false })
    .limit(1)
    .maybeSingle<ProfileRow>()
  return readAnswer(accessToken ? query.setHeader('Authorization', `Bearer ${accessToken}`) : query)
}

/** Whoever asks may have lost the account with it: the token of the ended session is enough. */
export function isAgencyDeleted(organizationId: string, accessToken: string): Promise<boolean> {
  const question = requireBackendClient().rpc('is_agency_deleted', { p_organization_id: organizationId })
  return readAnswer(question.setHeader('Authorization', `Bearer ${accessToken}`))
}

/** The user of a session. What the profile lacks comes from the sign-in provider, then from the stored copy. */
export function mapProfile(row: ProfileRow, session: Session, stored: User | null): User {
  const user = mapUserRow(row)
  const metadata = session.user.user_metadata
  return {
    ...user,
    name: user.name || metadata.full_name || 'User',
    email: user.email || session.user.email || '',
    avatar: user.avatar || metadata.avatar_url,
    guardCard: user.guardCard ?? stored?.guardCard,
    certifications: user.certifications ?? stored?.certifications,
    timeLogs: stored?.timeLogs,
    isSuperAdmin: row.is_super_admin === true || row.role === UserRole.SUPER_ADMIN,
  }
}

/** Who the person is while the profile cannot be read; null when nothing tells the role. */
export function buildFallbackUser({ user }: Session, stored: User | null): User | null {
  const { full_name: fullName, avatar_url: avatar, role: statedRole } = user.user_metadata
  // People can write their own metadata: it makes nobody an administrator.
  const role = stored?.role ?? (statedRole === UserRole.GUARD ? UserRole.GUARD : null)
  if (!role) return null
  return {
    ...stored,
    id: user.id,
    name: stored?.name || fullName || 'User',
    email: user.email || stored?.email || '',
    role,
    avatar: avatar || stored?.avatar,
    isSuperAdmin: stored?.isSuperAdmin ?? false,
  }
}

export function isProfilesTableMissing(error: unknown): boolean {
  const isNamed = getErrorMessage(error, '').toLowerCase().includes('relation "profiles" does not exist')
  return toErrorObject(error).code === '42P01' || isNamed
}

export async function fetchOrganizationName(organizationId: string): Promise<string | null> {
  const query = requireBackendClient().from('organizations').select('name').eq('id', organizationId).maybeSingle()
  return (await readAnswer<{ name: string } | null>(query))?.name || null
}

export interface OwnInvitation {
  token: string
  agency: string
  inviter_name: string | null
}

/** The newest open invitation to the address with which the person is signed in. */
export async function findOwnInvitation(): Promise<OwnInvitation | null> {
  return readAnswer<OwnInvitation | null>(requireBackendClient().rpc('find_own_invitation').maybeSingle())
}

/** Opens the agency of a person who signed up with Google; they become its administrator. */
export async function createOrganization(name: string): Promise<void> {
  await readAnswer(requireBackendClient().rpc('create_organization', { p_name: name }))
}

/** Keeps the sign-in provider's picture for a profile that has none. */
export async function keepProviderAvatar(row: ProfileRow, { user }: Session): Promise<void> {
  const avatar = user.user_metadata.avatar_url || user.user_metadata.picture
  if (!avatar || row.avatar_url) return
  const { error } = await requireBackendClient().from('profiles').update({ avatar_url: avatar }).eq('id', user.id)
  if (error) logger.warn('Could not keep the avatar', error)
}
