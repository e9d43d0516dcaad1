import type { ClientOfSite } from '../../../../src/utils/clientOfSite.ts'
import { Refusal } from '../answers.ts'
import { unwrap } from '../clients.ts'
import type { CorrectedRow } from '../shiftRecord.ts'

/** As in `supabase/config.toml`. */
const MAX_ROWS = 50_000

const REPORT_COLUMNS =
  'guard_id, guard_name, site_id, site_name, timezone, date, first_date, created_at, given_at, is_given_again, shift_start_time, shift_end_time, corrected_at, original_shift_start_time, original_shift_end_time, duration_hours, compliance_score, verification_confidence, rounds_remark'
const CLIENT_COLUMNS = 'client_id, client_name, sites!site_id(client_id, client_name)'
const INCIDENT_COLUMNS = 'timestamp, created_at, content, severity, metadata, later_notes'
export const SHIFT_COLUMNS = `${REPORT_COLUMNS}, earlier_times, shifts(${CLIENT_COLUMNS}, is_unheard, log_entries(${INCIDENT_COLUMNS}))`
export const CORRECTION_COLUMNS = `${REPORT_COLUMNS}, earlier_times, shifts(${CLIENT_COLUMNS}, is_unheard)`
export const OPEN_SHIFT_COLUMNS = `id, user_id, officer_name, site_id:original_site_id, site_name, timezone, start_time, end_time, checkpoints, ${CLIENT_COLUMNS}, shift_reports(created_at), time_logs(created_at), log_entries(${INCIDENT_COLUMNS})`
export const LATE_INCIDENT_COLUMNS = `${INCIDENT_COLUMNS}, user_id, site_id, profiles!user_id(name), sites!site_id(name, timezone), shifts(${CLIENT_COLUMNS}, shift_reports(${REPORT_COLUMNS}))`
export const WORKED_COLUMNS =
  'id, user_id, date, first_date, told_by, start_time, end_time, status, approved_hours, metadata, earlier_times, created_at, shifts(officer_name, original_site_id, timezone, shift_reports(site_id))'

export interface ReportRow extends CorrectedRow {
  guard_id: string
  guard_name: string | null
  site_id: string | null
  site_name: string | null
  timezone: string | null
  date: string
  /** Before a correction. */
  first_date: string
  created_at: string
  /** When its client was set right, after the report. */
  given_at: string | null
  is_given_again: boolean | null
  duration_hours: number | null
  compliance_score: number | null
  verification_confidence: number | null
  rounds_remark: string | null
}

/** Whom a shift was for, and whose its site is now. */
export interface ShiftClient extends ClientOfSite {
  sites: ClientOfSite | null
}

export interface ShiftRow extends ReportRow, ChangedRow {
  shifts: (ShiftClient & { is_unheard: boolean | null; log_entries?: IncidentRow[] }) | null
}

export interface IncidentRow {
  timestamp: string
  created_at: string
  content: string
  severity: string | null
  metadata: Record<string, unknown> | null
  later_notes: string | null
}

export interface OpenShiftRow extends ShiftClient {
  id: string
  user_id: string
  officer_name: string | null
  site_id: string | null
  site_name: string | null
  timezone: string | null
  start_time: string
  end_time: string | null
  checkpoints: { required_cadence_min: number | null }[]
  shift_reports: { created_at: string }[]
  time_logs: { created_at: string } | null
  log_entries: IncidentRow[]
}

export interface LateIncidentRow extends IncidentRow {
  user_id: string
  site_id: string | null
  profiles: { name: string | null } | null
  sites: { name: string; timezone: string | null } | null
  shifts: (ShiftClient & { shift_reports: ReportRow[] }) | null
}

interface ChangedRow {
  /** Each with what held until then. */
  earlier_times: { until: string }[]
}

export interface WorkedRow extends ChangedRow {
  id: string
  user_id: string
  start_time: string
  end_time: string | null
  date: string
  first_date: string
  /** The payrolls that have told them. */
  told_by: string[]
  created_at: string
  status: string
  approved_hours: number
  metadata: Record<string, unknown> | null
  shifts: {
    officer_name: string | null
    original_site_id: string | null
    timezone: string | null
    shift_reports: { site_id: string | null }[]
  } | null
}

/** Only its reports still know a deleted site, whose last hours must be paid. */
export function findSite({ shifts }: WorkedRow): string | null {
  return shifts?.original_site_id ?? shifts?.shift_reports[0]?.site_id ?? null
}

/** As it was at a moment. */
export function readAt<Row extends ChangedRow>(row: Row, moment: string): Row {
  return { ...row, ...row.earlier_times.find(({ until }) => Date.parse(until) >= Date.parse(moment)) }
}

/** The API cuts longer answers without a word, and whose hours are left out is not paid. */
export function unwrapWhole<Row>(answer: Parameters<typeof unwrap<Row[]>>[0]): Row[] {
  const rows = unwrap(answer)
  if (rows.length < MAX_ROWS) return rows
  throw new Refusal(400, 'There is too much for one report. Let it go out more often, or choose some of the sites.')
}
