import { useState } from 'react'
import { useAction } from '../../../controllers/useAction'
import { useLoad } from '../../../controllers/useLoad'
import {
  forceLogoutSession,
  forceLogoutUser,
  getOrganizationSessions,
  getSessionStats,
} from '../../../services/sessionOversight'
import type { UserSession } from '../../../types/session'
import { groupBy } from '../../../utils/groupBy'

export const SESSIONS_PER_PAGE = 50
const REASON = 'Administrative action'
const FAILURE = { title: 'Logout Failed' }

export interface SessionGroup {
  userId: string
  name?: string
  email?: string
  sessions: UserSession[]
}

export function useSessionManagement(organizationId: string, currentUserId: string) {
  const [page, setPage] = useState(1)
  const loaded = useLoad(async () => {
    const [found, stats] = await Promise.all([
      getOrganizationSessions(organizationId, true, page, SESSIONS_PER_PAGE),
      getSessionStats(organizationId),
    ])
    return { ...found, stats }
  }, [organizationId, page])
  const [busyId, setBusyId] = useState<string | null>(null)

  /** A sign-out that ended nothing is a failure: the session may be gone, or not this administrator's to end. */
  async function endAll(id: string, end: () => Promise<unknown>) {
    setBusyId(id)
    try {
      if ((await end()) === 0) throw new Error('No session was ended. Refresh to see who is signed in.')
      await loaded.reload()
    } finally {
      setBusyId(null)
    }
  }
  const endSession = useAction(
    ({ id }: UserSession) => endAll(id, () => forceLogoutSession(id, currentUserId, organizationId, REASON)),
    FAILURE,
  )

  const { sessions = [], userInfo } = loaded.data ?? {}
  const groups = [...groupBy(sessions, ({ userId }) => userId)].map(
    ([userId, own]): SessionGroup => ({ userId, ...userInfo?.get(userId), sessions: own }),
  )
  return {
    ...{ loaded, groups, page, setPage, busyId },
    endSession: endSession.run,
    /** For the question before it, which shows a failure. */
    endUser: (userId: string) => endAll(userId, () => forceLogoutUser(userId, currentUserId, organizationId, REASON)),
  }
}
