import { useAuth } from '../../../providers/AuthProvider'
import { useToast } from '../../../providers/ToastProvider'
import { clearInvitations, resendInvitation, revokeInvitation } from '../../../services/inviteService'
import type { Invitation } from '../../../types/invitation'
import { countOf } from '../../../utils/countOf'
import { usePersonnelData } from './usePersonnelData'

export type Invitations = ReturnType<typeof useInvitations>

/** The invitation lists with what an administrator does to them. */
export function useInvitations() {
  const organizationId = useAuth().currentUser?.organizationId
  const lists = usePersonnelData(organizationId)
  const toast = useToast()

  return {
    ...lists,

    async resend({ id, email }: Invitation) {
      const result = await resendInvitation(id)
      if (result.success) {
        toast.success('Invitation Resent', `A new invitation email has been sent to ${email}`)
        await lists.loadPendingInvitations()
      } else {
        toast.error('Resend Failed', result.error || 'Failed to resend invitation')
      }
    },

    async revoke({ id, name }: Invitation) {
      if (await revokeInvitation(id)) {
        toast.success('Invitation Revoked', `The invitation for ${name} has been revoked`)
        lists.setPendingInvitations((listed) => listed.filter((invitation) => invitation.id !== id))
        await lists.loadInvitationHistory()
      } else {
        toast.error('Revoke Failed', 'Failed to revoke invitation')
        // Perhaps it was accepted meanwhile.
        await Promise.all([lists.loadPendingInvitations(), lists.loadInvitationHistory()])
      }
    },

    async clearAll() {
      if (!organizationId) return
      const { success, deletedCount, error } = await clearInvitations(organizationId)
      if (!success) {
        toast.error('Clear Failed', error || 'Failed to clear invitations')
        return
      }
      lists.setPendingInvitations(() => [])
      lists.setInvitationHistory(() => [])
      toast.success(
        'Invitations Cleared',
        deletedCount > 0
          ? `Deleted ${countOf(deletedCount, 'invitation')}.`
          : 'All invitation records have been cleared.',
      )
    },
  }
}
