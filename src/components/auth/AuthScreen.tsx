import { Navigate, useLocation } from 'react-router'
import { LoadingState } from '../ui/LoadingState'
import { AuthFrame } from './AuthFrame'
import { InvalidInvitationCard } from './InvalidInvitationCard'
import { InviteAcceptanceCard } from './InviteAcceptanceCard'
import { MainCard } from './MainCard'
import { SetNewPasswordCard } from './SetNewPasswordCard'
import { useAuthScreen } from './useAuthScreen'

/** The way in for everybody: sign-in, sign-up, invitations and new passwords. */
export function AuthScreen() {
  const { pathname, search } = useLocation()
  // What was typed and asked for belongs to one address.
  return <AuthViews key={pathname + search} />
}

function AuthViews() {
  const screen = useAuthScreen()
  const { auth, invite } = screen
  const { currentUser } = auth

  if (invite.isForOtherPerson || invite.isSigningOut) {
    return (
      <AuthFrame>
        <LoadingState label="Preparing invitation..." className="min-h-0!" />
      </AuthFrame>
    )
  }
  if (invite.isValidating && currentUser) return <ValidatingCard />
  if (invite.validation?.valid === false) return <InvalidInvitationCard reason={invite.validation.error} />
  if (auth.passwordRecoveryPending) return <SetNewPasswordCard />
  if (currentUser && invite.offer) return <InviteAcceptanceCard offer={invite.offer} error={auth.error} />
  if (currentUser) return <Navigate to="/dashboard" replace />
  if (invite.isValidating && !auth.isLoading) return <ValidatingCard />
  return <MainCard screen={screen} />
}

function ValidatingCard() {
  return (
    <AuthFrame title="Validating Invitation" description="Please wait while we verify your invitation...">
      <LoadingState label="" className="min-h-0!" />
    </AuthFrame>
  )
}
