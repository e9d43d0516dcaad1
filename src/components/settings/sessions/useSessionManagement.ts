import { useState } from 'react'
import { useLoad } from '../../../controllers/useLoad'
import {
  forceLogoutSession,
  forceLogoutUser,
  getOrganizationSessions,
  getSessionStats,
} from '../../../services/people/sessionOversight'
import type { UserSession } from '../../../types/session'
import { groupBy } from '../../../utils/groupBy'

export const SESSIONS_PER_PAGE = 50
const REASON = 'Administrative action'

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

  const { sessions = [], userInfo } = loaded.data ?? {}
  const groups = [...groupBy(sessions, ({ userId }) => userId)].map(
    ([userId, own]): SessionGroup => ({ userId, ...userInfo?.get(userId), sessions: own }),
  )
  return {
    ...{ loaded, groups, page, setPage },

    async endSession({ id, userId }: UserSession) {
      await forceLogoutSession(id, currentUserId, organizationId, REASON, userInfo?.get(userId)?.name)
      await loaded.reload()
    },

    async endUser(userId: string) {
      const count = await forceLogoutUser(userId, currentUserId, organizationId, REASON, userInfo?.get(userId)?.name)
      if (count === 0) throw new Error('No session was ended. Refresh to see who is signed in.')
      await loaded.reload()
    },
  }
}
