import { useEffect, useEffectEvent, useState } from 'react'
import { createLogger } from '../../config/logger'
import { AGREED_INVITE_KEY, INVITE_SIGNUP_SUCCESS_KEY } from '../../config/storageKeys'
import { useLoad } from '../../controllers/useLoad'
import { useAuth } from '../../providers/AuthProvider'
import { readDeviceSession } from '../../services/backend/deviceSession'
import type { InvitationDetails, InviteValidationResult } from '../../types/invitation'
import type { User } from '../../types/user'

const logger = createLogger('AuthScreen')

// Few sign-ins need it.
const loadService = () => import('../../services/inviteService')

/** What a signed-in person is asked before the invitation changes their account. */
export interface InviteOffer {
  invitation: InvitationDetails
  /** Join a first organisation, move from one to another, or get other rights in the own one. */
  kind: 'join' | 'move' | 'update'
  isAccepting: boolean
  accept: () => Promise<void>
}

/** Somebody else's invitation, opened by a person who is signed in. */
export interface InviteConflict {
  invitedEmail: string
  ownEmail: string
  signOut: () => Promise<void>
}

/** The invitation behind the link's token, if there is one, and what it means for the person who is signed in. */
export function useInvite(token: string, isInvitePage: boolean) {
  const { currentUser, logout, setError } = useAuth()
  const load = useLoad(async () => (token ? readInvitation(token) : null), [token])
  const userId = currentUser?.id
  // An invitation is for a sign-in; the profile may name another address.
  const account = useLoad(
    async () => (token && userId ? (await readDeviceSession())?.user.email : null),
    [token, userId],
  )
  const [isSigningOut, setIsSigningOut] = useState(false)
  const [isAccepting, setIsAccepting] = useState(false)

  const validation = load.data ?? null
  const invitation = (validation?.valid && validation.invitation) || null
  const isValidating = token !== '' && (load.status === 'loading' || account.status === 'loading')
  const ownEmail = isValidating ? undefined : (account.data ?? currentUser?.email)
  const isForCurrentUser = Boolean(invitation && currentUser && isSameEmail(invitation.email, ownEmail))

  async function signOut() {
    setIsSigningOut(true)
    logger.info('Signing out current user to allow invite acceptance')
    try {
      await logout()
    } finally {
      setIsSigningOut(false)
    }
  }
  const conflict: InviteConflict | null =
    isInvitePage && invitation && currentUser && ownEmail && !isForCurrentUser
      ? { invitedEmail: invitation.email, ownEmail, signOut }
      : null

  async function accept() {
    if (!currentUser) return
    localStorage.removeItem(AGREED_INVITE_KEY)
    setIsAccepting(true)
    setError(null)
    const { acceptExistingUserInvite } = await loadService()
    const { accepted, error } = await acceptExistingUserInvite(token, currentUser.id)
    if (accepted) {
      logger.info('Existing user accepted invite, switching org')
      sessionStorage.setItem(INVITE_SIGNUP_SUCCESS_KEY, 'true')
      // A new page builds the session afresh with the changed profile.
      window.location.assign('/login')
    } else {
      setError(error || 'Failed to accept invitation. Please try again.')
      setIsAccepting(false)
    }
  }

  const isOffered = invitation && currentUser && isForCurrentUser && changesAccount(invitation, currentUser)
  const offer: InviteOffer | null = isOffered
    ? {
        invitation,
        kind: chooseKind(invitation, currentUser),
        isAccepting,
        accept,
      }
    : null

  // Whoever has set up the account here has agreed already, and only had to confirm the address.
  const isAgreed = offer?.kind === 'join' && localStorage.getItem(AGREED_INVITE_KEY) === token
  const acceptAsAgreed = useEffectEvent(accept)
  useEffect(() => {
    if (isAgreed) void acceptAsAgreed()
  }, [isAgreed])

  return {
    isValidating,
    validation,
    validateAgain: load.reload,
    invitation,
    conflict,
    isSigningOut,
    offer,
  }
}

async function readInvitation(token: string): Promise<InviteValidationResult> {
  try {
    const { validateInvite } = await loadService()
    return await validateInvite(token)
  } catch (error) {
    logger.warn('The code for invitations did not arrive:', error)
    return { valid: false, isUnknown: true }
  }
}

export function isSameEmail(one: string, other = ''): boolean {
  return one.trim().toLowerCase() === other.trim().toLowerCase()
}

function chooseKind({ organizationId }: InvitationDetails, user: User): InviteOffer['kind'] {
  if (!user.organizationId) return 'join'
  return organizationId === user.organizationId ? 'update' : 'move'
}

function changesAccount({ organizationId, role, ownerId }: InvitationDetails, user: User): boolean {
  return organizationId !== user.organizationId || role !== user.role || (ownerId || null) !== (user.ownerId || null)
}
