import { useState } from 'react'
import { ofAgency, useLiveList } from '../../../controllers/useLiveList'
import { useLoad } from '../../../controllers/useLoad'
import {
  fetchActiveGuards,
  type GuardStatusRow,
  invalidateActiveGuardsCache,
  isOnDuty,
  readLiveStatus,
} from '../../../services/activeGuardService'
import type { ActiveGuard } from '../../../types/guard'
import type { RowChange } from '../../../types/rowChange'
import { NetworkError } from '../../../utils/errors'
import { followRow } from '../../../utils/followRow'

/** The officers on duty, with where they are and how they do. */
export function useLiveGuards(organizationId: string | undefined) {
  const [heardAt, setHeardAt] = useState<number | null>(null)
  const guards = useLoad(async () => {
    if (!organizationId) return []
    // The client would try for a while.
    if (!navigator.onLine) throw new NetworkError()
    // The cache would first give out what it has, and call it fresh.
    invalidateActiveGuardsCache(organizationId)
    const onDuty = await fetchActiveGuards(organizationId)
    setHeardAt(Date.now())
    return onDuty
  }, [organizationId])
  const { data = [], error, reload, updateData } = guards

  const live = useLiveList<GuardStatusRow>(ofAgency(organizationId, 'live_ops_guards', 'guards'), {
    list: guards,
    receive(changes) {
      setHeardAt(Date.now())
      // Whoever has just come on duty has a name and a picture that the row does not tell.
      if (changes.some((change) => isNewOnDuty(change, data))) void reload()
      updateData((shown) => changes.reduce(followGuard, shown))
    },
  })

  return {
    guards: data,
    isLoading: guards.status === 'loading',
    lastUpdated: heardAt,
    loadError: error ? 'Failed to load guard data' : null,
    realtimeStatus: live.status,
    isPageVisible: live.isPageVisible,
    pollMs: live.refreshMs,
    touch: () => setHeardAt(Date.now()),
    reload,
    remove: (guardId: string) => updateData((shown) => shown.filter(({ id }) => id !== guardId)),
  }
}

function isNewOnDuty(change: RowChange<GuardStatusRow>, known: ActiveGuard[]): boolean {
  if (change.eventType === 'DELETE' || !isOnDuty(change.new)) return false
  return known.every(({ id }) => id !== change.new.user_id)
}

function followGuard(shown: ActiveGuard[], change: RowChange<GuardStatusRow>): ActiveGuard[] {
  return followRow(
    shown,
    change,
    (row, known) => (known && isOnDuty(row) ? { ...known, ...readLiveStatus(row) } : null),
    (row) => row.user_id,
  )
}
