import { useEffect, useState } from 'react'
import { Navigate, useLocation } from 'react-router'
import { findMailLink } from '../../services/authService'
import { forgetReturnAddress, readReturnAddress } from '../../utils/returnAddress'
import { LoadingState } from '../ui/LoadingState'
import { lazyWithRetryNamed } from '../ui/lazyWithRetry'
import { AuthFrame } from './AuthFrame'
import { InvalidInvitationCard } from './InvalidInvitationCard'
import { MailLinkCard } from './MailLinkCard'
import { MainCard } from './MainCard'
import { useAuthScreen } from './useAuthScreen'

// Few sign-ins need these.
const FailedLinkCard = lazyWithRetryNamed(() => import('./FailedLinkCard'), 'FailedLinkCard')
const InviteAcceptanceCard = lazyWithRetryNamed(() => import('./InviteAcceptanceCard'), 'InviteAcceptanceCard')
const OtherPersonsInvitationCard = lazyWithRetryNamed(
  () => import('./OtherPersonsInvitationCard'),
  'OtherPersonsInvitationCard',
)
const UncheckedInvitationCard = lazyWithRetryNamed(() => import('./UncheckedInvitationCard'), 'UncheckedInvitationCard')
const SetNewPasswordCard = lazyWithRetryNamed(() => import('./SetNewPasswordCard'), 'SetNewPasswordCard')

/** The way in for everybody: sign-in, sign-up, invitations and new passwords. */
export function AuthScreen() {
  const { pathname, search } = useLocation()
  const mailLink = findMailLink(search)
  if (mailLink) return <MailLinkCard link={mailLink} />
  // What was typed and asked for belongs to one address.
  return <AuthViews key={pathname + search} />
}

function AuthViews() {
  const screen = useAuthScreen()
  const { auth, invite } = screen
  const { currentUser } = auth

  // Whatever else the address holds: the link that asks for a new password works only once.
  if (auth.passwordRecoveryPending) return <SetNewPasswordCard />
  if (auth.isFollowingLink) {
    return (
      <AuthFrame>
        <LoadingState label="Authenticating..." className="min-h-0!" />
      </AuthFrame>
    )
  }
  if (invite.isSigningOut) {
    return (
      <AuthFrame>
        <LoadingState label="Preparing invitation..." className="min-h-0!" />
      </AuthFrame>
    )
  }
  if (invite.conflict) return <OtherPersonsInvitationCard conflict={invite.conflict} />
  if (invite.isValidating && currentUser) return <ValidatingCard />
  if (invite.validation?.isUnknown) return <UncheckedInvitationCard onRetry={invite.validateAgain} />
  if (invite.validation?.valid === false) return <InvalidInvitationCard reason={invite.validation.error} />
  if (currentUser && invite.offer) return <InviteAcceptanceCard offer={invite.offer} error={auth.error} />
  if (currentUser && auth.linkFailure) return <FailedLinkCard auth={auth} />
  if (currentUser) return <WayOn userId={currentUser.id} />
  if (invite.isValidating && !auth.isLoading) return <ValidatingCard />
  return <MainCard screen={screen} />
}

function WayOn({ userId }: { userId: string }) {
  const [path] = useState(() => readReturnAddress(userId))
  useEffect(forgetReturnAddress, [])
  return <Navigate to={path} replace />
}

function ValidatingCard() {
  return (
    <AuthFrame title="Validating Invitation" description="Please wait while we verify your invitation...">
      <LoadingState label="" className="min-h-0!" />
    </AuthFrame>
  )
}
