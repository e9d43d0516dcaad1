import { CloudOff } from 'lucide-react'
import { useAction } from '../../controllers/useAction'
import { Button } from '../ui/Button'
import { AuthFrame } from './AuthFrame'

/** For an invitation that may be good, while nobody can tell. */
export function UncheckedInvitationCard({ onRetry }: { onRetry: () => Promise<unknown> }) {
  const retrying = useAction(onRetry, { title: 'Invitation Not Checked' })
  return (
    <AuthFrame
      title="Invitation Not Checked"
      alertIcon={CloudOff}
      description="Your invitation could not be looked up. It may well be good: check your connection, or wait a moment."
    >
      <Button variant="primary" size="lg" className="w-full" isBusy={retrying.isBusy} onClick={retrying.run}>
        Retry
      </Button>
    </AuthFrame>
  )
}
