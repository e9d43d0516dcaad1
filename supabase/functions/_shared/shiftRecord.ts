import type { SupabaseClient } from '@supabase/supabase-js'
import { unwrap } from './clients.ts'

/** What the functions read of a row of `shift_reports`. */
export interface ReportRow {
  id: string
  organization_id: string | null
  guard_id: string
  guard_name: string | null
  site_id: string | null
  site_name: string | null
  site_address: string | null
  client_name: string | null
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
  handoff_notes: string | null
  handoff_to_guard_name: string | null
  handoff_acknowledged_at: string | null
}

export interface EntryRow {
  id: string
  type: string
  content: string
  timestamp: string
  metadata: Record<string, unknown> | null
}

interface CheckpointRow {
  id: string
  name: string
  type: string
  location_lat: number | null
  location_lng: number | null
  created_at: string
}

export interface SiteRow {
  id: string
  name: string
  address: string | null
  timezone: string | null
  location_lat: number | null
  location_lng: number | null
  checkpoints: CheckpointRow[]
}

interface PathRow {
  location_lat: number
  location_lng: number
  timestamp: string
}

/** A report with all that the shift has left behind. */
export interface ShiftRecord {
  report: ReportRow
  site: SiteRow | null
  entries: EntryRow[]
  path: PathRow[]
}

/** The app writes the entries that frame a shift a moment before its start and after its end. */
const MARGIN_MS = 5 * 60_000

export async function findReport(client: SupabaseClient, id: string): Promise<ReportRow | null> {
  return unwrap(await client.from('shift_reports').select('*').eq('id', id).maybeSingle<ReportRow>())
}

/** Reads what `client` may see; the assistant's talk and internal entries are no part of a report. */
export async function readShiftRecord(client: SupabaseClient, report: ReportRow): Promise<ShiftRecord> {
  if (!report.organization_id) return { report, site: null, entries: [], path: [] }
  const [site, entries, path] = await Promise.all([
    readSite(client, report),
    readEntries(client, report),
    readPath(client, report),
  ])
  return { report, site, entries, path }
}

async function readSite(client: SupabaseClient, report: ReportRow): Promise<SiteRow | null> {
  if (!report.site_id) return null
  const columns =
    'id, name, address, timezone, location_lat, location_lng, checkpoints(id, name, type, location_lat, location_lng, created_at)'
  const site = client
    .from('sites')
    .select(columns)
    .eq('id', report.site_id)
    .eq('organization_id', report.organization_id)
  return unwrap(await site.order('name', { referencedTable: 'checkpoints' }).maybeSingle<SiteRow>())
}

async function readEntries(client: SupabaseClient, report: ReportRow): Promise<EntryRow[]> {
  const span = readSpan(report)
  if (!span) return []
  let entries = client.from('log_entries').select('id, type, content, timestamp, metadata')
  // The margin may reach into the officer's next shift, at the site of another client.
  if (report.site_id) entries = entries.or(`site_id.is.null,site_id.eq.${report.site_id}`)
  return unwrap(
    await entries
      .eq('user_id', report.guard_id)
      .eq('organization_id', report.organization_id)
      .neq('type', 'CHAT')
      .neq('audience', 'internal')
      .gte('timestamp', span.start)
      .lte('timestamp', span.end)
      .order('timestamp')
      .returns<EntryRow[]>(),
  )
}

async function readPath(client: SupabaseClient, report: ReportRow): Promise<PathRow[]> {
  const span = readSpan(report)
  if (!span) return []
  return unwrap(
    await client
      .from('guard_paths')
      .select('location_lat, location_lng, timestamp')
      .eq('user_id', report.guard_id)
      .eq('organization_id', report.organization_id)
      .gte('timestamp', span.start)
      .lte('timestamp', span.end)
      .order('timestamp')
      .returns<PathRow[]>(),
  )
}

function readSpan(report: ReportRow): { start: string; end: string } | null {
  const { shift_start_time: start, shift_end_time: end } = report
  if (!start || !end) return null
  return {
    start: new Date(Date.parse(start) - MARGIN_MS).toISOString(),
    end: new Date(Date.parse(end) + MARGIN_MS).toISOString(),
  }
}
