import type { SupabaseClient } from '@supabase/supabase-js'
import type { ReportFrequency, ScheduledReportType } from '../../../../src/types/scheduledReport.ts'
import { splitIntoBatches } from '../../../../src/utils/batches.ts'
import { unwrap } from '../clients.ts'
import type { ReportPeriod } from './period.ts'

const HOUR_MS = 3_600_000
/** Longer lists make an address that gateways refuse. */
const MAX_IDS_PER_REQUEST = 100

/** What the functions read of a row of `scheduled_reports`. */
export interface ScheduleRow {
  id: string
  organization_id: string
  created_by: string | null
  name: string
  report_type: ScheduledReportType
  frequency: ReportFrequency
  recipients: string[] | null
  include_pdf: boolean
  include_charts: boolean
  site_ids: string[] | null
  guard_ids: string[] | null
  timezone: string
  next_scheduled_at: string | null
  send_count: number
}

export interface Shift {
  officerId: string
  officer: string
  siteKey: string
  site: string
  /** As "2026-03-02". */
  day: string
  start: number | null
  end: number | null
  hours: number
  compliance: number | null
  trust: number | null
}

export interface Incident {
  officerId: string
  officer: string
  site: string
  time: number
  severity: string
  category: string
  description: string
  actionTaken: string
  isReviewed: boolean
}

export interface WorkedTime {
  officerId: string
  officer: string
  /** As "2026-03-02". */
  day: string
  start: number
  end: number
  hours: number
  status: string
}

/** Reads what the schedule asks for: its agency's records of the period, of its sites and officers. */
export function createReportSource(client: SupabaseClient, schedule: ScheduleRow, period: ReportPeriod) {
  const { organization_id: organizationId, site_ids: siteIds, guard_ids: officerIds } = schedule
  const { days, start, end } = period
  const [due, lastDue] = [period.due.toISOString(), period.lastDue.toISOString()]
  // Everything is told once. What was still under way when its own report was due, or waited on a phone, is in the next.
  const isDue = (isNotLater: string, isNotEarlier: string) =>
    `and(${isNotLater},created_at.lt."${due}",or(${isNotEarlier},created_at.gte."${lastDue}"))`
  const isShiftDue = isDue(`date.lte.${days.at(-1)}`, `date.gte.${days[0]}`)
  const isEventDue = isDue(`timestamp.lt."${end.toISOString()}"`, `timestamp.gte."${start.toISOString()}"`)
  // Filtered here, because a long list of ids makes an address that gateways refuse.
  const isWanted = (officerId: string) => !officerIds?.length || officerIds.includes(officerId)
  const isWantedSite = (siteId: string | null) => !siteIds?.length || (siteId !== null && siteIds.includes(siteId))

  async function readShifts(): Promise<Shift[]> {
    const rows = unwrap(
      await client
        .from('shift_reports')
        .select(
          'guard_id, guard_name, site_id, site_name, date, shift_start_time, shift_end_time, duration_hours, compliance_score, verification_confidence',
        )
        .eq('organization_id', organizationId)
        .or(isShiftDue)
        .order('date')
        .order('shift_start_time')
        .overrideTypes<ShiftRow[], { merge: false }>(),
    )
    return rows.filter((row) => isWanted(row.guard_id) && isWantedSite(row.site_id)).map(toShift)
  }

  async function readIncidents(): Promise<Incident[]> {
    const rows = unwrap(
      await client
        .from('log_entries')
        .select('user_id, site_id, timestamp, content, severity, metadata, profiles!user_id(name), sites!site_id(name)')
        .eq('organization_id', organizationId)
        .eq('type', 'INCIDENT')
        .neq('audience', 'internal')
        .or(isEventDue)
        .order('timestamp')
        .overrideTypes<IncidentRow[], { merge: false }>(),
    )
    return rows.filter((row) => isWanted(row.user_id) && isWantedSite(row.site_id)).map(toIncident)
  }

  async function readWorkedTimes(): Promise<WorkedTime[]> {
    const rows = unwrap(
      await client
        .from('time_logs')
        .select('user_id, date, start_time, end_time, status, shifts(site_id, shift_reports(site_id))')
        .eq('organization_id', organizationId)
        .not('end_time', 'is', null)
        .or(isShiftDue)
        .order('start_time')
        .overrideTypes<WorkedRow[], { merge: false }>(),
    )
    const wanted = rows.filter((row) => isWanted(row.user_id) && isWantedSite(findSite(row)))
    const names = await readNames(wanted)
    return wanted.map((row) => toWorkedTime(row, names.get(row.user_id)))
  }

  /** Also of people who have left for another agency: their last hours must be paid. */
  async function readNames(times: WorkedRow[]): Promise<Map<string, string | null>> {
    const ids = splitIntoBatches([...new Set(times.map((row) => row.user_id))], MAX_IDS_PER_REQUEST)
    const answers = await Promise.all(ids.map((batch) => client.from('profiles').select('id, name').in('id', batch)))
    return new Map(answers.flatMap(unwrap).map(({ id, name }) => [id, name]))
  }

  return { readShifts, readIncidents, readWorkedTimes }
}

export type ReportSource = ReturnType<typeof createReportSource>

interface ShiftRow {
  guard_id: string
  guard_name: string | null
  site_id: string | null
  site_name: string | null
  date: string
  shift_start_time: string | null
  shift_end_time: string | null
  duration_hours: number | null
  compliance_score: number | null
  verification_confidence: number | null
}

interface IncidentRow {
  user_id: string
  site_id: string | null
  timestamp: string
  content: string
  severity: string | null
  metadata: Record<string, unknown> | null
  profiles: { name: string | null } | null
  sites: { name: string } | null
}

interface WorkedRow {
  user_id: string
  date: string
  start_time: string
  end_time: string
  status: string
  shifts: { site_id: string | null; shift_reports: { site_id: string | null }[] } | null
}

/** Only its reports still know a deleted site, whose last hours must be paid. */
function findSite({ shifts }: WorkedRow): string | null {
  return shifts?.site_id ?? shifts?.shift_reports[0]?.site_id ?? null
}

function toShift(row: ShiftRow): Shift {
  const start = row.shift_start_time === null ? null : Date.parse(row.shift_start_time)
  const end = row.shift_end_time === null ? null : Date.parse(row.shift_end_time)
  const hasTimes = start !== null && end !== null && end > start
  return {
    officerId: row.guard_id,
    officer: row.guard_name || 'Unknown Officer',
    siteKey: row.site_id ?? row.site_name ?? '',
    site: row.site_name || 'Unknown Site',
    day: row.date,
    start,
    end,
    hours: hasTimes ? (end - start) / HOUR_MS : (row.duration_hours ?? 0),
    compliance: row.compliance_score,
    trust: row.verification_confidence,
  }
}

function toIncident({ metadata, ...row }: IncidentRow): Incident {
  const read = (key: string) => (typeof metadata?.[key] === 'string' ? metadata[key] : '')
  return {
    officerId: row.user_id,
    officer: row.profiles?.name || read('guardName') || 'Unknown Officer',
    site: row.sites?.name || read('siteName') || 'Unknown Site',
    time: Date.parse(row.timestamp),
    severity: (row.severity || read('severity') || 'LOW').toUpperCase(),
    category: read('category') || 'OTHER',
    description: read('description') || row.content,
    actionTaken: read('actionTaken'),
    isReviewed: metadata?.reviewed === true,
  }
}

function toWorkedTime(row: WorkedRow, name: string | null | undefined): WorkedTime {
  const [start, end] = [Date.parse(row.start_time), Date.parse(row.end_time)]
  return {
    officerId: row.user_id,
    officer: name || 'Former Officer',
    day: row.date,
    start,
    end,
    hours: Math.max(0, end - start) / HOUR_MS,
    status: row.status,
  }
}
