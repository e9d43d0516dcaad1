import type { LogEntry } from '../types/log'
import type { ShiftReport } from '../types/shiftReport'
import type { Checkpoint, GeoPoint } from '../types/site'
import { addColleagueScans, countColleagueIncidents } from '../utils/reports/shiftFacts'
import { readAnswer } from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'
import { fetchColleagueScans } from './logService'
import { buildGuardConversationId } from './shiftService'
import { fetchShiftTimeline } from './timelineService'

/** What a finished shift has left behind, but for its path. */
export interface ShiftRecord {
  /** With the assistant's chat, oldest first. */
  logs: LogEntry[]
  /** Of the site as it was when the shift began. */
  checkpoints: Checkpoint[]
  siteLocation?: GeoPoint
  colleagueIncidentCount?: number
}

interface Place {
  location_lat: number | null
  location_lng: number | null
}

interface ShiftRow extends Place {
  checkpoints: (Place &
    Pick<Checkpoint, 'id' | 'name' | 'type'> & { required_cadence_min: number | null; has_new_cadence?: boolean })[]
}

export const NO_RECORD: ShiftRecord = { logs: [], checkpoints: [] }

/** `conversationId` is that of the assistant's chat. */
export async function fetchShiftRecord(shiftId: string, conversationId: string): Promise<ShiftRecord> {
  const columns = 'checkpoints, location_lat:site_location_lat, location_lng:site_location_lng'
  const [logs, shift, colleagueScans] = await Promise.all([
    fetchShiftTimeline(shiftId, conversationId),
    readAnswer<ShiftRow>(requireBackendClient().from('shifts').select(columns).eq('id', shiftId).single()),
    fetchColleagueScans(shiftId),
  ])
  return {
    logs,
    checkpoints: addColleagueScans(
      shift.checkpoints.map(({ id, name, type, required_cadence_min, has_new_cadence, ...place }) => ({
        id,
        name,
        type,
        requiredCadenceMin: required_cadence_min ?? undefined,
        hasNewCadence: has_new_cadence,
        location: toPoint(place),
      })),
      colleagueScans,
    ),
    siteLocation: toPoint(shift),
    colleagueIncidentCount: countColleagueIncidents(colleagueScans),
  }
}

/** The chat is named after the moment in which the patrol began. */
export function findConversationId({ guardId, originalShiftStartTime, shiftStartTime }: ShiftReport): string {
  return buildGuardConversationId(guardId, originalShiftStartTime ?? shiftStartTime)
}

/** The app writes 0 and 0 where it knows no position. */
function toPoint({ location_lat: lat, location_lng: lng }: Place): GeoPoint | undefined {
  return lat && lng ? { lat, lng, timestamp: 0 } : undefined
}
