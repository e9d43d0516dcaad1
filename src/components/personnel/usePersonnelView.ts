import { useEffect, useState } from 'react'
import { useData } from '../../providers/DataProvider'
import type { UpdateUser, User } from '../../types/user'
import { NO_INVITE } from './invitations/InviteDialog'
import { useInvitations } from './invitations/useInvitations'
import { useTimesheets } from './profile/useTimesheets'
import { usePersonnelList } from './usePersonnelList'
import { usePersonnelSync } from './usePersonnelSync'

/** So long the list waits for who is on duty and who is invited: cards already there would move under the pointer. */
const MAX_WAIT_MS = 1500

export interface PersonnelViewProps {
  currentUserId: string
  /** The officer opened first. */
  initialSelectedUserId?: string
}

export function usePersonnelView({ initialSelectedUserId }: PersonnelViewProps) {
  const { users, setUsers, updateUser } = useData()
  const list = usePersonnelList(users)
  // May name somebody who is not loaded yet.
  const [selectedId, setSelectedId] = useState(initialSelectedUserId ?? null)
  /** Somebody who was removed and is not in the list, but whose last hours still wait. */
  const [former, setFormer] = useState<User | null>(null)
  const selected = users.find(({ id }) => id === selectedId) ?? former ?? undefined
  const timesheets = useTimesheets(selected?.id)
  const invitations = useInvitations()
  const sync = usePersonnelSync(() =>
    Promise.all([timesheets.load.reload(), invitations.loadPendingInvitations(), invitations.loadInvitationHistory()]),
  )
  const [mayWait, setMayWait] = useState(true)
  useEffect(() => {
    const timer = setTimeout(() => setMayWait(false), MAX_WAIT_MS)
    return () => clearTimeout(timer)
  }, [])
  const [inviteDraft, setInviteDraft] = useState(NO_INVITE)
  const [isInviting, setIsInviting] = useState(false)
  const [removedId, setRemovedId] = useState<string | null>(null)

  return {
    list,
    sync,
    isWaiting: mayWait && (invitations.isUnknown || sync.dutyStatus === 'loading'),
    ...{ invitations, inviteDraft, setInviteDraft, isInviting, setIsInviting },
    selected,
    timesheets,
    select(userId: string | null) {
      setSelectedId(userId)
      setFormer(null)
    },
    selectFormer: setFormer,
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
  }
}
