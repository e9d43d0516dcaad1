import { useEffect, useMemo, useRef, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useIsOnline } from '../../../controllers/useIsOnline'
import { useLoad } from '../../../controllers/useLoad'
import { useAuth } from '../../../providers/AuthProvider'
import { useToast } from '../../../providers/ToastProvider'
import {
  loadGuardDashboardData,
  recallGuardDashboard,
  rememberGuardDashboard,
} from '../../../services/guardDashboardService'
import { REPORTS_SENT_EVENT } from '../../../services/reports/pendingShiftReports'
import type { User } from '../../../types/user'

const logger = createLogger('GuardDashboard')

/**
 * The officer's figures, status and organisation; what was seen last stands in where they cannot be had. A status that
 * was read for another patrol, or before it began, says nothing about this one.
 */
export function useDashboardFigures(user: User, activeSiteId: string | undefined) {
  const { organizationName } = useAuth()
  const toast = useToast()
  const isOnline = useIsOnline()

  async function load() {
    try {
      const data = await loadGuardDashboardData(user)
      rememberGuardDashboard(user.id, { stats: data.stats, loadedAt: Date.now() })
      return data
    } catch (error) {
      logger.error('Failed to load dashboard data:', error)
      if (navigator.onLine) toast.error('Load Failed', 'Unable to load dashboard data. Please try again.')
      throw error
    }
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: another patrol or link makes the answer worth asking again.
  const loaded = useLoad(load, [user.id, user.organizationId, activeSiteId, isOnline])
  const { status, data, reload } = loaded
  // The network is back before the report of a patrol that ended without one has gone out.
  useEffect(() => {
    const count = () => void reload()
    window.addEventListener(REPORTS_SENT_EVENT, count)
    return () => window.removeEventListener(REPORTS_SENT_EVENT, count)
  }, [reload])

  // The office corrects hours. The first list only comes with the sign-in.
  const { timeLogs } = user
  const knownLogs = useRef(timeLogs)
  useEffect(() => {
    if (knownLogs.current && knownLogs.current !== timeLogs) void reload()
    knownLogs.current = timeLogs
  }, [timeLogs, reload])

  const [hasSettled, setHasSettled] = useState(false)
  if (status !== 'loading' && !hasSettled) setHasSettled(true)

  useEffect(() => {
    if (organizationName) rememberGuardDashboard(user.id, { organizationName })
  }, [user.id, organizationName])

  // biome-ignore lint/correctness/useExhaustiveDependencies: each end of a load may have left something new.
  const seen = useMemo(() => recallGuardDashboard(user.id), [user.id, status])
  return {
    isLoading: !hasSettled,
    /** Null where nothing is known. */
    stats: data?.stats ?? seen.stats ?? null,
    /** When the shown figures came, where newer ones could not be had. */
    asOf: status === 'failed' ? (seen.loadedAt ?? null) : null,
    hasFailed: status === 'failed',
    reload,
    /** The status as the backend has just told it; null while it has not. */
    serverStatus: data?.isStatusKnown ? data.stats.guardStatus : null,
    organizationName: organizationName ?? seen.organizationName ?? null,
  }
}

export type DashboardFigures = ReturnType<typeof useDashboardFigures>
