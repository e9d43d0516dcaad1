import { useEffect, useMemo, useRef, useState } from 'react'
import { useGuardPresence } from '../../controllers/useGuardPresence'
import { useKeptLoad } from '../../controllers/useKeptLoad'
import { usePageVisibility } from '../../controllers/usePageVisibility'
import { useStableCallback } from '../../controllers/useStableCallback'
import { useAuth } from '../../providers/AuthProvider'
import { useData } from '../../providers/DataProvider'
import { fetchActiveGuards, invalidateActiveGuardsCache } from '../../services/activeGuardService'
import { watchTable } from '../../services/backend/tableChanges'
import type { Duty } from './personnelList'

/** Whoever approves a whole month writes one entry after another. */
const QUIET_MS = 2500

/**
 * Keeps people and their live status fresh: when somebody joins, hands in a licence or works, and whenever the page comes
 * back into view.
 */
export function usePersonnelSync(reloadMore: () => Promise<unknown>) {
  const { currentUser, dbConnected } = useAuth()
  const { refreshData } = useData()
  const organizationId = currentUser?.organizationId
  const isVisible = usePageVisibility()
  const [lastSynced, setLastSynced] = useState<number | null>(null)
  const { onlineGuards } = useGuardPresence()
  // Phones tell nothing while they sleep; the backend knows all the same who is on duty.
  const active = useKeptLoad(
    async () => (organizationId && dbConnected ? fetchActiveGuards(organizationId) : []),
    [organizationId, dbConnected],
    'officers on duty',
  )

  const refreshPersonnel = useStableCallback(async () => {
    if (organizationId) invalidateActiveGuardsCache(organizationId)
    await Promise.all([refreshData(), active.reload(), reloadMore()])
    setLastSynced(Date.now())
  })

  const wasHidden = useRef(false)
  useEffect(() => {
    if (isVisible && wasHidden.current) void refreshPersonnel()
    wasHidden.current = !isVisible
  }, [isVisible, refreshPersonnel])

  useEffect(() => {
    if (!dbConnected || !organizationId || !isVisible) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const stopWatching = watchTable({
      channelName: `personnel-time-logs:${organizationId}`,
      table: ['time_logs', 'profiles', 'guard_cards'],
      filter: `organization_id=eq.${organizationId}`,
      onChange() {
        clearTimeout(timer)
        timer = setTimeout(() => void refreshPersonnel(), QUIET_MS)
      },
    })
    return () => {
      clearTimeout(timer)
      stopWatching()
    }
  }, [dbConnected, organizationId, isVisible, refreshPersonnel])

  const dutyByUser = useMemo(() => {
    const stored = (active.data ?? []).map(
      ({ id, status, assignedRoute }): Duty => ({ userId: id, status, siteName: assignedRoute }),
    )
    return new Map([...stored, ...onlineGuards].map((duty) => [duty.userId, duty]))
  }, [active.data, onlineGuards])

  return { refreshPersonnel, lastSynced, isVisible, dutyByUser, dutyStatus: active.status }
}
