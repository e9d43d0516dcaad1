import { useState } from 'react'
import { useGuardPresence } from '../../controllers/useGuardPresence'
import { useKeptLoad } from '../../controllers/useKeptLoad'
import { ofAgency, useLiveList } from '../../controllers/useLiveList'
import { useAuth } from '../../providers/AuthProvider'
import {
  fetchActiveGuards,
  type GuardStatusRow,
  invalidateActiveGuardsCache,
  isOnDuty,
  readLiveStatus,
} from '../../services/activeGuardService'
import type { ActiveGuard } from '../../types/guard'
import type { RowChange } from '../../types/rowChange'
import { followRow } from '../../utils/followRow'
import { useOpenIncidents } from '../command/live/useOpenIncidents'
import type { Duty } from './personnelList'

type OnDuty = Pick<ActiveGuard, 'id' | 'status' | 'assignedRoute' | 'shiftStartTime'>

/** What hangs on hours and members, and is read again with them. */
interface PersonnelLists {
  reloadTimesheets: () => Promise<unknown>
  reloadInvitations: () => Promise<unknown>
}

/** Who is on duty now. The people themselves are kept by their own list. */
export function usePersonnelSync({ reloadTimesheets, reloadInvitations }: PersonnelLists) {
  const { currentUser, dbConnected } = useAuth()
  const organizationId = dbConnected ? currentUser?.organizationId : undefined
  const [lastSynced, setLastSynced] = useState<number | null>(null)
  const { onlineGuards } = useGuardPresence()
  // Phones tell nothing while they sleep; the backend knows all the same who is on duty.
  const active = useKeptLoad(
    async (): Promise<OnDuty[]> => {
      // The cache would first give out who was on duty lately.
      if (organizationId) invalidateActiveGuardsCache(organizationId)
      const onDuty = organizationId ? await fetchActiveGuards(organizationId) : []
      setLastSynced(Date.now())
      return onDuty
    },
    [organizationId],
    'officers on duty',
  )

  const refresh = () => Promise.all([active.reload(), reloadTimesheets(), reloadInvitations()])
  const { isPageVisible } = useLiveList<GuardStatusRow>(
    ofAgency(organizationId, `personnel-time-logs:${organizationId}`, ['guards', 'time_logs', 'profiles']),
    {
      list: active,
      reload: refresh,
      receive(changes) {
        const tables = new Set(changes.map(({ table }) => table))
        active.updateData((onDuty) => changes.filter(({ table }) => table === 'guards').reduce(followDuty, onDuty))
        if (tables.has('time_logs')) void reloadTimesheets()
        // Somebody may have accepted one.
        if (tables.has('profiles')) void reloadInvitations()
      },
    },
  )

  const stored = useOpenIncidents(organizationId, active.data ?? []).map(
    ({ id, status, assignedRoute }): Duty => ({ userId: id, status, siteName: assignedRoute }),
  )
  const dutyByUser = new Map([...onlineGuards, ...stored].map((duty) => [duty.userId, duty]))

  return { refresh, lastSynced, isVisible: isPageVisible, dutyByUser, dutyStatus: active.status }
}

/** Each phone writes its row every few minutes; only another status or site is news here. */
function followDuty(onDuty: OnDuty[], change: RowChange<GuardStatusRow>): OnDuty[] {
  return followRow(
    onDuty,
    change,
    (row, known) => {
      if (!isOnDuty(row)) return null
      const { status, assignedRoute, shiftStartTime } = readLiveStatus(row)
      const isKnown =
        known?.status === status && known.assignedRoute === assignedRoute && known.shiftStartTime === shiftStartTime
      return isKnown ? known : { id: row.user_id, status, assignedRoute, shiftStartTime }
    },
    (row) => row.user_id,
  )
}
