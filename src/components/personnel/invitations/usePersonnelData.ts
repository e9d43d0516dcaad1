import { useEffect } from 'react'
import { useKeptLoad } from '../../../controllers/useKeptLoad'
import { getInvitationHistory, getPendingInvitations } from '../../../services/inviteService'

const MAX_TIMER_MS = 2 ** 31 - 1

/** The organisation's open invitations and what became of the last ones. */
export function usePersonnelData(organizationId: string | undefined) {
  const pending = useKeptLoad(
    async () => (organizationId ? getPendingInvitations(organizationId) : []),
    [organizationId],
    'invitations',
  )
  const history = useKeptLoad(
    async () => (organizationId ? getInvitationHistory(organizationId) : []),
    [organizationId],
    'earlier invitations',
  )
  const { data: pendingInvitations = [], reload: loadPendingInvitations } = pending
  const { data: invitationHistory = [], reload: loadInvitationHistory } = history

  // One that lapses while the screen is open moves to the others at once.
  const nextExpiry = Math.min(...pendingInvitations.map(({ expiresAt }) => Date.parse(expiresAt)))
  useEffect(() => {
    if (!Number.isFinite(nextExpiry)) return
    const reload = () => {
      void loadPendingInvitations()
      void loadInvitationHistory()
    }
    const timer = setTimeout(reload, Math.min(Math.max(nextExpiry - Date.now(), 0) + 1000, MAX_TIMER_MS))
    return () => clearTimeout(timer)
  }, [nextExpiry, loadPendingInvitations, loadInvitationHistory])

  return {
    pendingInvitations,
    invitationHistory,
    isUnknown: pending.status === 'loading' || history.status === 'loading',
    isLoadingHistory: history.status === 'loading' || history.isReloading,
    loadPendingInvitations,
    loadInvitationHistory,
    setPendingInvitations: pending.updateData,
    setInvitationHistory: history.updateData,
  }
}
