import { useState } from 'react'
import { useData } from '../../providers/DataProvider'
import { useToast } from '../../providers/ToastProvider'
import type { UpdateUser } from '../../types/user'
import { NO_INVITE } from './invitations/InviteDialog'
import { useInvitations } from './invitations/useInvitations'
import { useTimesheets } from './profile/useTimesheets'
import { usePersonnelList } from './usePersonnelList'
import { usePersonnelSync } from './usePersonnelSync'

export interface PersonnelViewProps {
  currentUserId: string
  /** The officer opened first. */
  initialSelectedUserId?: string
}

export function usePersonnelView({ initialSelectedUserId }: PersonnelViewProps) {
  const { users, setUsers, updateUser, removeUser } = useData()
  const toast = useToast()
  const list = usePersonnelList(users)
  // May name somebody who is not loaded yet.
  const [selectedId, setSelectedId] = useState(initialSelectedUserId ?? null)
  const selected = users.find(({ id }) => id === selectedId)
  const timesheets = useTimesheets(selected?.id)
  const invitations = useInvitations()
  const sync = usePersonnelSync(() =>
    Promise.all([timesheets.load.reload(), invitations.loadPendingInvitations(), invitations.loadInvitationHistory()]),
  )
  const [inviteDraft, setInviteDraft] = useState(NO_INVITE)
  const [isInviting, setIsInviting] = useState(false)
  const [removedId, setRemovedId] = useState<string | null>(null)

  return {
    list,
    sync,
    ...{ invitations, inviteDraft, setInviteDraft, isInviting, setIsInviting },
    selected,
    timesheets,
    select: setSelectedId,
    removalCandidate: users.find(({ id }) => id === removedId),
    askRemoval: setRemovedId,

    /** After a refusal the profile shows the card that is stored, and with it what was decided. */
    updateCard: (async (user, original) => {
      try {
        return await updateUser(user, original)
      } catch (error) {
        const { fetchLatestGuardCard } = await import('../../services/userService')
        const guardCard = await fetchLatestGuardCard(user.id).catch(() => null)
        if (guardCard) {
          setUsers((listed) => listed.map((other) => (other.id === user.id ? { ...other, guardCard } : other)))
        }
        throw error
      }
    }) satisfies UpdateUser,

    async remove(userId: string) {
      const result = await removeUser(userId)
      if (!result.success) toast.error('Delete Failed', result.error)
      else if (userId === selectedId) setSelectedId(null)
    },
  }
}
