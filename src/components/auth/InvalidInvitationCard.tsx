import { CircleX, Clock } from 'lucide-react'
import { Button } from '../ui/Button'
import { Notice } from '../ui/Notice'
import { AuthFrame } from './AuthFrame'

const HINTS = [
  {
    cause: 'expired',
    icon: Clock,
    text: 'Invitations expire after 7 days. Please request a new invitation from your administrator.',
  },
  {
    cause: 'already been used',
    text: "This invitation has already been accepted. If you've already created your account, please sign in below.",
  },
  { cause: 'suspended', icon: Clock, text: 'Whoever invited you can tell you when that will be.' },
]

export function InvalidInvitationCard({ reason }: { reason?: string }) {
  const hint = HINTS.find(({ cause }) => reason?.includes(cause))
  return (
    <AuthFrame
      title="Invalid Invitation"
      alertIcon={CircleX}
      description={reason || 'This invitation link is invalid or has expired.'}
    >
      <Notice icon={hint?.icon}>{hint?.text ?? 'Please contact your administrator for a new invitation link.'}</Notice>
      <Button variant="primary" size="lg" className="mt-5 w-full" onClick={() => window.location.assign('/login')}>
        Go to Login
      </Button>
    </AuthFrame>
  )
}
