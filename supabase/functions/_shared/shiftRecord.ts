import type { SupabaseClient } from '@supabase/supabase-js'
import {
  addColleagueScans,
  type ColleagueScanRow,
  countColleagueIncidents,
  type ShiftCheckpoint,
} from '../../../src/utils/reports/shiftFacts.ts'
import { toMilliseconds } from '../../../src/utils/storedTime.ts'
import { Refusal } from './answers.ts'
import { unwrap } from './clients.ts'

/** What the functions read of a row of `shift_reports`. */
export interface ReportRow {
  id: string
  created_at: string
  organization_id: string | null
  guard_id: string
  shift_id: string
  guard_name: string | null
  site_id: string | null
  site_name: string | null
  site_address: string | null
  client_name: string | null
  timezone: string | null
  summary: string
  status: 'COMPLETED' | 'PENDING' | 'INCIDENT_REVIEW'
  date: string
  duration_hours: number | null
  compliance_score: number | null
  verification_confidence: number | null
  vc_tier: string | null
  vc_breakdown: object | null
  shift_start_time: string | null
  shift_end_time: string | null
  end_location_lat: number | null
  end_location_lng: number | null
  corrected_at: string | null
  original_shift_start_time: string | null
  original_shift_end_time: string | null
  was_reviewed: boolean | null
}

export type CorrectedRow = Pick<
  ReportRow,
  'shift_start_time' | 'shift_end_time' | 'corrected_at' | 'original_shift_start_time' | 'original_shift_end_time'
>

export interface EntryRow {
  id: string
  type: string
  content: string
  timestamp: string
  metadata: Record<string, unknown> | null
  audience: string
  created_at: string
  later_notes: string | null
}

interface CheckpointRow extends Pick<ShiftCheckpoint, 'colleagueScans'> {
  id: string
  name: string
  type: string
  location_lat: number | null
  location_lng: number | null
  required_cadence_min: number | null
  has_new_cadence?: boolean
}

/** What the functions read of a row of `shifts`: the site as it was when the shift began. */
interface ShiftRow {
  site_location_lat: number | null
  site_location_lng: number | null
  checkpoints: CheckpointRow[]
}

interface PathRow {
  location_lat: number
  location_lng: number
  timestamp: string
}

/** All that a shift has left behind. */
export interface ShiftRecord {
  shift: ShiftRow
  entries: EntryRow[]
  path: PathRow[]
  colleagueIncidentCount: number
}

export async function findReport(client: SupabaseClient, id: string): Promise<ReportRow | null> {
  return unwrap(await client.from('shift_reports').select('*').eq('id', id).maybeSingle<ReportRow>())
}

/** Of a report, with those from before a correction. */
export function readTimes(report: CorrectedRow) {
  return {
    shiftStartTime: toMilliseconds(report.shift_start_time),
    shiftEndTime: toMilliseconds(report.shift_end_time),
    correctedAt: toMilliseconds(report.corrected_at),
    originalShiftStartTime: toMilliseconds(report.original_shift_start_time),
    originalShiftEndTime: toMilliseconds(report.original_shift_end_time),
  }
}

/** Refuses those who may not see the shift. The assistant's talk and internal entries are no part of a report. */
export async function readShiftRecord(client: SupabaseClient, shiftId: string): Promise<ShiftRecord> {
  const [shift, entries, path, colleagueScans] = await Promise.all([
    client
      .from('shifts')
      .select('site_location_lat, site_location_lng, checkpoints')
      .eq('id', shiftId)
      .maybeSingle<ShiftRow>(),
    client
      .from('log_entries')
      .select('id, type, content, timestamp, metadata, audience, created_at, later_notes')
      .eq('shift_id', shiftId)
      .neq('type', 'CHAT')
      .neq('audience', 'internal')
      .order('timestamp')
      .order('id')
      .returns<EntryRow[]>(),
    client
      .from('guard_paths')
      .select('location_lat, location_lng, timestamp')
      .eq('shift_id', shiftId)
      .order('timestamp')
      .returns<PathRow[]>(),
    client.rpc('list_colleague_scans', { p_shift_id: shiftId }),
  ])
  const found = unwrap(shift)
  // Colleagues read a report for its handoff note alone.
  if (!found) throw new Refusal(404, 'This report was not found.')
  const ofColleagues = unwrap<ColleagueScanRow[]>(colleagueScans)
  const checkpoints = addColleagueScans(found.checkpoints, ofColleagues)
  return {
    shift: { ...found, checkpoints },
    entries: unwrap(entries),
    path: unwrap(path),
    colleagueIncidentCount: countColleagueIncidents(ofColleagues),
  }
}
