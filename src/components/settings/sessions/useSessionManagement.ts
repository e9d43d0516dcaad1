import { useState } from 'react'
import { useLoad } from '../../../controllers/useLoad'
import { fetchPatrolOf } from '../../../services/guardService'
import {
  forceLogoutSession,
  forceLogoutUser,
  getOrganizationSessions,
  getSessionStats,
} from '../../../services/people/sessionOversight'
import type { OngoingPatrol } from '../../../types/guard'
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

export interface LogoutQuestion {
  group: SessionGroup
  /** Null to end all of them. */
  session: UserSession | null
  patrol: OngoingPatrol | null
}

export function useSessionManagement(organizationId: string, currentUserId: string) {
  const [page, setPage] = useState(1)
  const [question, setQuestion] = useState<LogoutQuestion | null>(null)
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

  async function logout({ userId, name }: SessionGroup, session: UserSession | null) {
    if (session) await forceLogoutSession(session.id, currentUserId, organizationId, REASON, name)
    else if ((await forceLogoutUser(userId, currentUserId, organizationId, REASON, name)) === 0)
      throw new Error('No session was ended. Refresh to see who is signed in.')
    await loaded.reload()
  }

  return {
    ...{ loaded, groups, page, setPage, question, logout },
    closeQuestion: () => setQuestion(null),

    /** A single session ends without a question, save that of somebody on patrol: the phone there calls for help. */
    async askLogout(group: SessionGroup, session: UserSession | null) {
      const patrol = await fetchPatrolOf(group.userId)
      if (session && !patrol) await logout(group, session)
      else setQuestion({ group, session, patrol })
    },
  }
}
