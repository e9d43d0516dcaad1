import { Link2Off } from 'lucide-react'
import { useNavigate } from 'react-router'
import { useLoad } from '../../controllers/useLoad'
import { readDeviceSession } from '../../services/backend/deviceSession'
import { Button } from '../ui/Button'
import { Notice } from '../ui/Notice'
import { AuthFrame } from './AuthFrame'
import { FormAlert } from './FormAlert'
import { LINK_FAILURES } from './linkFailures'
import type { AuthScreenState } from './useAuthScreen'
import { usePasswordReset } from './usePasswordReset'

/** For somebody who is signed in and followed a link that opened nothing. */
export function FailedLinkCard({ auth }: { auth: AuthScreenState['auth'] }) {
  // The profile may name another address than that of the sign-in, which has the password.
  const { data: email = '' } = useLoad(async () => (await readDeviceSession())?.user.email, [])
  const { isSending, isSent, request } = usePasswordReset(email)
  const navigate = useNavigate()
  return (
    <AuthFrame
      alertIcon={Link2Off}
      title="Link Not Accepted"
      description={LINK_FAILURES[auth.linkFailure ?? 'expired']}
    >
      <div className="flex flex-col gap-4">
        {isSent && <Notice title="Check Your Email">We've sent a password reset link to {email}.</Notice>}
        <FormAlert error={auth.error} />
        <Button size="lg" isBusy={isSending} disabled={!email} onClick={() => void request()}>
          Send New Password Link
        </Button>
        <Button variant="primary" size="lg" onClick={() => void navigate('/dashboard', { replace: true })}>
          Go to Dashboard
        </Button>
      </div>
    </AuthFrame>
  )
}
