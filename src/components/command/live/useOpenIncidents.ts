import { DAY_MS } from '../../../config/constants'
import { ofAgency, useLiveList } from '../../../controllers/useLiveList'
import { useLoad } from '../../../controllers/useLoad'
import { fetchIncidents } from '../../../services/incidentService'
import type { ActiveGuard } from '../../../types/guard'
import { GuardStatus } from '../../../types/guard'
import { IncidentSeverity, LogEntryType } from '../../../types/log'

const SEVERE = [IncidentSeverity.HIGH, IncidentSeverity.CRITICAL]
const MAX_INCIDENTS = 100

/**
 * Shows officers as in an incident from their first severe report of the shift until an administrator has reviewed it:
 * phones tell the backend only that they patrol.
 */
export function useOpenIncidents<Guard extends Pick<ActiveGuard, 'id' | 'status' | 'shiftStartTime'>>(
  organizationId: string | undefined,
  guards: Guard[],
): Guard[] {
  const open = useLoad(async () => {
    if (!organizationId) return []
    const dateRange = { start: new Date(Date.now() - DAY_MS), end: new Date(Date.now() + DAY_MS) }
    const { incidents } = await fetchIncidents(organizationId, { severity: SEVERE, dateRange }, 0, MAX_INCIDENTS)
    return incidents.filter(({ reviewed }) => !reviewed)
  }, [organizationId])
  useLiveList<{ type: string }>(ofAgency(organizationId, 'live_ops_incidents', 'log_entries'), {
    list: open,
    receive(changes) {
      if (changes.some((change) => change.eventType !== 'DELETE' && change.new.type === LogEntryType.INCIDENT))
        void open.reload()
    },
  })

  return guards.map((guard) => {
    const { id, shiftStartTime = 0 } = guard
    const isOpen = open.data?.some(({ guardId, timestamp }) => guardId === id && timestamp >= shiftStartTime)
    return isOpen ? { ...guard, status: GuardStatus.INCIDENT } : guard
  })
}
