import { Button } from '../ui/Button'
import { AuthFrame } from './AuthFrame'
import type { InviteConflict } from './useInvite'

/** Perhaps an owner looks at the link that she is about to send, or an officer on patrol lends the phone to a colleague. */
export function OtherPersonsInvitationCard({ conflict }: { conflict: InviteConflict }) {
  const { invitedEmail, ownEmail, signOut } = conflict
  return (
    <AuthFrame
      title="Invitation for Somebody Else"
      description={`It is for ${invitedEmail}. You are signed in as ${ownEmail}.`}
    >
      <div className="flex flex-col gap-4">
        <p className="text-center text-sm text-balance">
          To accept it here, you have to sign out. A patrol goes on then, but this device calls nobody for help.
        </p>
        <Button variant="primary" size="lg" onClick={() => window.location.assign('/dashboard')}>
          Stay Signed In
        </Button>
        <Button size="lg" onClick={() => void signOut()}>
          Sign Out and Go On
        </Button>
      </div>
    </AuthFrame>
  )
}
