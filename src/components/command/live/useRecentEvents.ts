import { useEffect, useState } from 'react'
import { watchTable } from '../../../services/backend/tableChanges'
import { fetchRecentShiftEvents } from '../../../services/liveOperationsService'
import type { ShiftEventRow } from '../../../types/shift'

const MAX_EVENTS = 20

/** The newest shift events, newest first. A strip that cannot be filled stays away. */
export function useRecentEvents(organizationId: string | undefined, onEvent: () => void): ShiftEventRow[] {
  const [events, setEvents] = useState<ShiftEventRow[]>([])

  useEffect(() => {
    if (!organizationId) return
    let isGone = false
    const load = () =>
      fetchRecentShiftEvents(organizationId).then(
        (recent) => !isGone && setEvents(recent),
        () => {},
      )
    void load()
    const stopWatching = watchTable<ShiftEventRow & Record<string, unknown>>({
      channelName: 'live_ops_events',
      table: 'shift_events',
      event: 'INSERT',
      filter: `organization_id=eq.${organizationId}`,
      onChange(change) {
        onEvent()
        if (!change) return void load()
        setEvents((shown) => [change.new as ShiftEventRow, ...shown].slice(0, MAX_EVENTS))
      },
    })
    return () => {
      isGone = true
      stopWatching()
    }
  }, [organizationId, onEvent])

  return events
}
