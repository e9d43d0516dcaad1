import { useEffect, useState } from 'react'
import { useFormerReaders } from '../../controllers/useFormerReaders'
import { useData } from '../../providers/DataProvider'
import type { UpdateUser, User } from '../../types/user'
import { NO_INVITE } from './invitations/InviteDialog'
import { useInvitations } from './invitations/useInvitations'
import { useTimesheets } from './profile/useTimesheets'
import { useOpenedPerson } from './useOpenedPerson'
import { usePersonnelList } from './usePersonnelList'
import { usePersonnelSync } from './usePersonnelSync'

/** So long the list waits for who is on duty and who is invited: cards already there would move under the pointer. */
const MAX_WAIT_MS = 1500

export interface PersonnelViewProps {
  currentUserId: string
  /** The officer opened first. */
  initialSelectedUserId?: string
}

export function usePersonnelView({ currentUserId, initialSelectedUserId }: PersonnelViewProps) {
  const { users, updateUser } = useData()
  const reviewReaders = useFormerReaders()
  const list = usePersonnelList(users)
  const [openedId, setOpenedId] = useState(initialSelectedUserId ?? null)
  /** Somebody who works here no more, but whose last hours still wait. */
  const [former, setFormer] = useState<User | null>(null)
  const person = useOpenedPerson(openedId, former)
  const timesheets = useTimesheets(openedId ?? undefined)
  const invitations = useInvitations()
  const sync = usePersonnelSync({
    reloadTimesheets: timesheets.load.reload,
    reloadInvitations: () => Promise.all([invitations.loadPendingInvitations(), invitations.loadInvitationHistory()]),
  })
  const [mayWait, setMayWait] = useState(true)
  useEffect(() => {
    const timer = setTimeout(() => setMayWait(false), MAX_WAIT_MS)
    return () => clearTimeout(timer)
  }, [])
  const [inviteDraft, setInviteDraft] = useState(NO_INVITE)
  const [isInviting, setIsInviting] = useState(false)
  const [removedId, setRemovedId] = useState<string | null>(null)

  return {
    currentUserId,
    list,
    sync,
    isWaiting: mayWait && (invitations.isUnknown || sync.dutyStatus === 'loading'),
    ...{ invitations, inviteDraft, setInviteDraft, isInviting, setIsInviting },
    openedId,
    person,
    timesheets,
    open: setOpenedId,
    openFormer(user: User) {
      setOpenedId(user.id)
      setFormer(user)
    },
    close: () => setOpenedId(null),
    removalCandidate: users.find(({ id }) => id === removedId),
    askRemoval: setRemovedId,

    /** After a refusal the profile shows what is stored, and with it what was decided. */
    updatePerson: (async (user, original) => {
      try {
        const saved = await updateUser(user, original)
        person.updateData(() => saved)
        if (original?.email && original.email !== saved.email) void reviewReaders([original.email])
        return saved
      } catch (error) {
        await person.reload()
        throw error
      }
    }) satisfies UpdateUser,
  }
}
