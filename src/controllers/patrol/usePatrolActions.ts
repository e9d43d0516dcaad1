import { LogEntryType } from '../../types/log'
import { ShiftEventType } from '../../types/shift'
import { capitalize } from '../../utils/capitalize'
import { displayFirstName } from '../../utils/formatters'
import type { PatrolWork } from './patrolWork'
import { useCheckInActions } from './useCheckInActions'
import { createEntry, useEntryRecorder } from './useEntryRecorder'
import { useIncidentAction } from './useIncidentAction'
import { useScanAction } from './useScanAction'

/** What an officer records in the field: scans, incidents, check-ins, observations. */
export function usePatrolActions(work: PatrolWork) {
  const { isScanning, handleScanComplete } = useScanAction(work)
  const { isLocating, ...checkIn } = useCheckInActions(work)
  const incident = useIncidentAction(work)
  const { record } = useEntryRecorder(work)

  /** Rejects, after the officer was told, when the observation could be kept nowhere. */
  async function handleObservation(text: string, category: string): Promise<void> {
    const guardName = displayFirstName(work.user.name)
    const label = capitalize(category)
    const entry = {
      ...createEntry(LogEntryType.OBSERVATION, `[${label}] ${text}`),
      location: work.currentLocation ?? undefined,
      metadata: { observationCategory: category, forReport: true, guardName },
    }
    await record(entry, {
      type: ShiftEventType.OBSERVATION,
      content: entry.content,
      metadata: { category, guardName },
    })
  }

  return { handleScanComplete, ...checkIn, ...incident, handleObservation, isScanLoading: isScanning || isLocating }
}
