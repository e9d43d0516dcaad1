import { useEffect } from 'react'
import { createLogger } from '../../../config/logger'
import { usePatrol } from '../../../providers/PatrolProvider'
import type { GuardDashboardStats } from '../../../types/guardDashboard'

const logger = createLogger('GuardDashboard')

type Status = GuardDashboardStats['guardStatus']

export const isOnDuty = (status: Status) => status === 'On Patrol' || status === 'Incident'

/** Has the patrol of this device checked when the backend no longer knows it. */
export function useStalePatrol(userId: string, siteId: string | undefined, serverStatus: Status | null): void {
  const { restoreSession } = usePatrol()
  useEffect(() => {
    if (!siteId || !serverStatus || isOnDuty(serverStatus)) return
    logger.warn('The dashboard knows of no patrol, but this device does', userId, siteId, serverStatus)
    void restoreSession()
  }, [userId, siteId, serverStatus, restoreSession])
}
