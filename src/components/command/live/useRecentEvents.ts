import { ofAgency, useLiveList } from '../../../controllers/useLiveList'
import { useLoad } from '../../../controllers/useLoad'
import { fetchRecentShiftEvents } from '../../../services/liveOperationsService'
import type { RowChange } from '../../../types/rowChange'
import type { ShiftEventRow } from '../../../types/shift'
import { followRow } from '../../../utils/followRow'

const MAX_EVENTS = 20

/** The newest shift events, newest first. A strip that cannot be filled stays away. */
export function useRecentEvents(organizationId: string | undefined, onEvent: () => void): ShiftEventRow[] {
  const events = useLoad(async () => (organizationId ? fetchRecentShiftEvents(organizationId) : []), [organizationId])
  useLiveList<ShiftEventRow>(ofAgency(organizationId, 'live_ops_events', 'shift_events'), {
    list: events,
    receive(changes) {
      onEvent()
      events.updateData((shown) =>
        changes
          .reduce(followEvent, shown)
          .toSorted((one, other) => Date.parse(other.timestamp) - Date.parse(one.timestamp))
          .slice(0, MAX_EVENTS),
      )
    },
  })
  return events.data ?? []
}

/** One that changes without being listed is older than all that are. */
function followEvent(listed: ShiftEventRow[], change: RowChange<ShiftEventRow>): ShiftEventRow[] {
  return followRow(listed, change, (row, known, isNew) => (known || isNew ? row : null))
}
