import { useEffect } from 'react'
import { createLogger } from '../../../config/logger'
import { usePatrol } from '../../../providers/PatrolProvider'
import type { GuardDashboardStats } from '../../../types/guardDashboard'

const logger = createLogger('GuardDashboard')

type Status = GuardDashboardStats['guardStatus']

export const isOnDuty = (status: Status) => status === 'On Patrol' || status === 'Incident'

/** Drops the patrol of this device that the backend no longer knows. */
export function useStalePatrol(userId: string, siteId: string | undefined, serverStatus: Status | null): void {
  const { clearPatrolSession } = usePatrol()
  useEffect(() => {
    if (!siteId || !serverStatus || isOnDuty(serverStatus)) return
    logger.warn('Clearing stale patrol session from dashboard guard status mismatch', userId, siteId, serverStatus)
    clearPatrolSession({
      showToast: true,
      toastTitle: 'Patrol Cleared',
      toastMessage: 'This patrol is no longer active on the server, so the local session was cleared.',
    })
  }, [userId, siteId, serverStatus, clearPatrolSession])
}
