import { useState } from 'react'
import { useStableCallback } from '../../controllers/useStableCallback'
import { useData } from '../../providers/DataProvider'
import { useToast } from '../../providers/ToastProvider'
import { NO_INVITE } from './invitations/InviteDialog'
import { useInvitations } from './invitations/useInvitations'
import { usePersonnelList } from './usePersonnelList'
import { usePersonnelSync } from './usePersonnelSync'

export interface PersonnelViewProps {
  currentUserId: string
  /** The officer opened first. */
  initialSelectedUserId?: string
}

export function usePersonnelView({ initialSelectedUserId }: PersonnelViewProps) {
  const { users, removeUser } = useData()
  const toast = useToast()
  const list = usePersonnelList(users)
  const sync = usePersonnelSync(async () => {})
  // May name somebody who is not loaded yet.
  const [selectedId, setSelectedId] = useState(initialSelectedUserId ?? null)
  const invitations = useInvitations()
  const [inviteDraft, setInviteDraft] = useState(NO_INVITE)
  const [isInviting, setIsInviting] = useState(false)
  const [removedId, setRemovedId] = useState<string | null>(null)

  return {
    list,
    sync,
    ...{ invitations, inviteDraft, setInviteDraft, isInviting, setIsInviting },
    selected: users.find(({ id }) => id === selectedId),
    select: useStableCallback(setSelectedId),
    removalCandidate: users.find(({ id }) => id === removedId),
    askRemoval: useStableCallback(setRemovedId),

    async remove(userId: string) {
      const result = await removeUser(userId)
      if (!result.success) toast.error('Delete Failed', result.error)
      else if (userId === selectedId) setSelectedId(null)
    },
  }
}
