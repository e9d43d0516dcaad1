import { useLoad } from '../../controllers/useLoad'
import { useData } from '../../providers/DataProvider'
import { useToast } from '../../providers/ToastProvider'
import { fetchPatrolOf } from '../../services/guardService'
import type { User } from '../../types/user'
import { ConfirmDialog } from '../ui/ConfirmDialog'
import { OngoingPatrolText } from './OngoingPatrolText'
import { StoppedReports } from './StoppedReports'

interface RemovalDialogProps {
  user: User
  onRemoved: () => void
  onClose: () => void
}

/** Asks before somebody is removed. A watch that is under way ends with it: nobody else could end it. */
export function RemovalDialog({ user, onRemoved, onClose }: RemovalDialogProps) {
  const { id, name } = user
  const { removeUser } = useData()
  const toast = useToast()
  const { data: patrol } = useLoad(() => fetchPatrolOf(id), [id])

  async function remove() {
    const result = await removeUser(id, Boolean(patrol))
    if (result.success) onRemoved()
    else toast.error('Delete Failed', result.error)
  }

  return (
    <ConfirmDialog
      isDestructive
      title="Remove Officer?"
      confirmLabel={patrol ? 'End Patrol and Remove' : 'Remove'}
      onConfirm={remove}
      onClose={onClose}
    >
      {patrol && (
        <p className="mb-3">
          <OngoingPatrolText name={name} patrol={patrol} /> The patrol ends now, and its hours until now are kept.
        </p>
      )}
      Remove <strong className="text-foreground">{name}</strong> from your team? Their shift history and reports will be
      preserved. You can reactivate them later.
      <StoppedReports user={user} />
    </ConfirmDialog>
  )
}
