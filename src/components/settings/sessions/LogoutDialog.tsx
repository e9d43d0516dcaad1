import { OngoingPatrolText } from '../../personnel/OngoingPatrolText'
import { ConfirmDialog } from '../../ui/ConfirmDialog'
import type { LogoutQuestion } from './useSessionManagement'

interface LogoutDialogProps extends LogoutQuestion {
  onConfirm: () => Promise<void>
  onClose: () => void
}

export function LogoutDialog({ group, session, patrol, onConfirm, onClose }: LogoutDialogProps) {
  const { name = 'Unknown User', sessions } = group
  return (
    <ConfirmDialog
      title={`Force logout ${session ? `${session.browser} on ${session.os}` : 'all sessions'} for ${name}?`}
      confirmLabel="Confirm Logout"
      isDestructive
      onConfirm={onConfirm}
      onClose={onClose}
    >
      {patrol && (
        <p className="mb-3">
          <OngoingPatrolText name={name} patrol={patrol} /> Their phone can call nobody for help once it is signed out.
        </p>
      )}
      This will immediately terminate {session ? 'this session' : `all ${sessions.length} active sessions`}.
    </ConfirmDialog>
  )
}
