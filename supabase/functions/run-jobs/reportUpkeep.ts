import type { SupabaseClient } from '@supabase/supabase-js'
import { MINUTE_MS } from '../../../src/config/constants.ts'
import type { StructuredReportData } from '../../../src/types/structuredReport.ts'
import { isLocalReport } from '../../../src/utils/reports/isLocalReport.ts'
import { describeRounds } from '../../../src/utils/reports/reportLines.ts'
import { markUnfinished, UNFINISHED } from '../../../src/utils/reports/reportState.ts'
import { scoreEvidence } from '../../../src/utils/reports/shiftEvidence.ts'
import { countToldEntries, listForReaders } from '../../../src/utils/reports/shiftFacts.ts'
import { createAssistantClock } from '../_shared/assistant/clock.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { gatherShiftFacts } from '../_shared/shiftFacts.ts'
import { type ReportRow, readShiftRecord, type ShiftRecord } from '../_shared/shiftRecord.ts'
import { writePlainReport } from '../gemini-api/plainReport.ts'

/** The platform stops functions that compute for longer than two seconds. */
const MAX_SHIFTS = 20

/** Who met a colleague at the gate alone misses no scan of that phone, which may be broken for good. */
const HANDOVER_MS = 30 * MINUTE_MS

/** Phones on watch are heard more often, but for those without a line. */
const SILENCE_MS = 60 * MINUTE_MS

interface Claim {
  shift_id: string
  /** Null for a shift without a report. */
  due_at: string | null
}

interface StoredReport extends ReportRow {
  is_plain: boolean | null
  told_entries: number | null
  rounds_remark: string | null
}

interface ShiftRow {
  id: string
  organization_id: string
  user_id: string
  site_id: string | null
  original_site_id: string | null
  site_name: string | null
  site_address: string | null
  timezone: string | null
  start_time: string
  end_time: string
  is_unheard: boolean | null
  profile_ref: string | null
  officer_name: string | null
  sites: { geofence_radius: number } | null
  time_logs: { start_time: string; end_time: string | null } | null
  shift_reports: StoredReport[]
}

interface ColleagueRow {
  end_time: string | null
  is_unheard: boolean | null
  /** Whose present watch it is. */
  guards: { updated_at: string }[]
}

/**
 * Writes the reports that no officer has filed, and anew those that lack what was recorded or were put together by a phone
 * without a network; resolves to their number. Those that one officer has not filed are written at once.
 */
export async function keepReports(officerId?: unknown): Promise<number> {
  const client = createServiceClient()
  const due = { p_limit: MAX_SHIFTS, p_officer_id: officerId }
  const claims: Claim[] = unwrap(await client.rpc('claim_shifts_to_report', due))
  let written = 0
  for (const { shift_id, due_at } of claims) {
    try {
      if (await keepReport(client, shift_id)) written++
      if (due_at) unwrap(await client.rpc('finish_report_check', { p_shift_id: shift_id, p_due_at: due_at }))
    } catch (error) {
      console.error(`The report of shift ${shift_id} could not be written`, error)
    }
  }
  return written
}

async function keepReport(client: SupabaseClient, shiftId: string): Promise<boolean> {
  const [shift, record] = await Promise.all([readShift(client, shiftId), readShiftRecord(client, shiftId)])
  const [report] = shift.shift_reports
  const hours = shift.time_logs
  const start = report?.shift_start_time ?? hours?.start_time ?? shift.start_time
  const end = report?.shift_end_time ?? hours?.end_time ?? shift.end_time
  const facts = gatherShiftFacts(record, start, end)
  const told_entries = countToldEntries(record.entries)
  // Nor is anything taken back while a phone may bring more: that of the relief falls silent long after the night was judged.
  const rounds_remark = (await hasUnheardPhone(client, shift)) ? (report?.rounds_remark ?? null) : describeRounds(facts)
  if (!report) {
    const officer = shift.profile_ref ? shift.officer_name || 'Unknown Officer' : 'Deleted Officer'
    const figures = { ...writeFigures(shift, record, facts, officer), told_entries, rounds_remark }
    return insertReport(client, shift, officer, figures)
  }
  if (!report.is_plain && (report.told_entries ?? 0) > told_entries) {
    await tellUnfinished(client, report)
    return false
  }
  if (rounds_remark !== report.rounds_remark) {
    unwrap(await client.from('shift_reports').update({ rounds_remark }).eq('id', report.id))
  }
  const lacksEntries = !isComplete(report, facts, told_entries)
  const isOwn = !report.is_plain && !isLocalReport(report.summary) && !report.summary.includes(UNFINISHED)
  if (!lacksEntries && isOwn) return false
  const figures = writeFigures(shift, record, facts, report.guard_name ?? 'Unknown Officer')
  // A photo that came late may have moved the shift's end.
  if (!lacksEntries && figures.summary === report.summary) return false
  const changes = { ...figures, told_entries, ...(lacksEntries && { renewed_at: new Date().toISOString() }) }
  unwrap(await client.from('shift_reports').update(changes).eq('id', report.id))
  unwrap(await client.from('audit_logs').insert(describeRenewal(report, figures)))
  return true
}

/** What looks missed may wait on a phone: the officer's own, or that of a colleague at the site. */
async function hasUnheardPhone(client: SupabaseClient, shift: ShiftRow): Promise<boolean> {
  if (shift.is_unheard || !shift.original_site_id) return shift.is_unheard === true
  const colleagues = client
    .from('shifts')
    .select('end_time, is_unheard, guards(updated_at)')
    .eq('original_site_id', shift.original_site_id)
    .lt('start_time', moveTime(shift.end_time, -HANDOVER_MS))
    .or(`end_time.is.null,end_time.gt."${moveTime(shift.start_time, HANDOVER_MS)}"`)
  const silentSince = Date.now() - SILENCE_MS
  return unwrap(await colleagues.overrideTypes<ColleagueRow[], { merge: false }>()).some(
    ({ end_time, is_unheard, guards }) =>
      is_unheard || (end_time === null && guards.some(({ updated_at }) => Date.parse(updated_at) < silentSince)),
  )
}

const moveTime = (time: string, ms: number) => new Date(Date.parse(time) + ms).toISOString()

async function readShift(client: SupabaseClient, id: string): Promise<ShiftRow> {
  const columns =
    'id, organization_id, user_id, site_id, original_site_id, site_name, site_address, timezone, start_time, end_time, is_unheard, profile_ref, officer_name, sites!site_id(geofence_radius), time_logs(start_time, end_time), shift_reports(*)'
  return unwrap(
    await client.from('shifts').select(columns).eq('id', id).single().overrideTypes<ShiftRow, { merge: false }>(),
  )
}

/**
 * On a weak line the report may overtake its entries, and then wait with them for days on a phone that is switched off.
 * Until they come, its own words stand: they tell more than is here.
 */
async function tellUnfinished(client: SupabaseClient, { shift_id, id, summary }: StoredReport): Promise<void> {
  unwrap(await client.from('shifts').update({ is_unheard: true }).eq('id', shift_id))
  const told = markUnfinished(summary)
  if (told !== summary) unwrap(await client.from('shift_reports').update({ summary: told }).eq('id', id))
}

/** Older apps do not say how much their reports tell: then the figures have to do. */
function isComplete(report: StoredReport, facts: StructuredReportData, toldEntries: number): boolean {
  const { scannedByColleagues, complianceScore } = facts
  const isExcused = scannedByColleagues || complianceScore === undefined
  if (isExcused && (complianceScore ?? 100) > (report.compliance_score ?? 100)) return false
  if (report.told_entries !== null) return toldEntries <= report.told_entries
  const hasIncidents = facts.incidents.length === 0 || report.status === 'INCIDENT_REVIEW'
  return hasIncidents && (complianceScore ?? 0) <= (report.compliance_score ?? 0)
}

function writeFigures(
  shift: ShiftRow,
  { shift: place, entries, path }: ShiftRecord,
  facts: StructuredReportData,
  officer: string,
) {
  const logs = entries.map(({ metadata, ...entry }) => ({
    ...entry,
    metadata: metadata ?? undefined,
    timestamp: Date.parse(entry.timestamp),
  }))
  const [report] = shift.shift_reports
  const { site_location_lat: lat, site_location_lng: lng } = place
  const { verification } = scoreEvidence(
    {
      logs,
      pings: path.map((point) => ({
        lat: point.location_lat,
        lng: point.location_lng,
        timestamp: Date.parse(point.timestamp),
      })),
      siteLocation: lat !== null && lng !== null ? { lat, lng } : undefined,
      geofenceRadius: shift.sites?.geofence_radius,
    },
    facts,
  )
  return {
    summary: writePlainReport({
      officer,
      site: shift.site_name ? { name: shift.site_name, address: shift.site_address } : null,
      clock: createAssistantClock(shift.timezone),
      logs: listForReaders(logs, facts.shiftEndTime),
      facts,
      isUnfinished:
        shift.is_unheard === true && (!report || report.is_plain === true || report.summary.includes(UNFINISHED)),
    }),
    status: facts.incidents.length > 0 ? 'INCIDENT_REVIEW' : 'COMPLETED',
    compliance_score: facts.complianceScore ?? null,
    verification_confidence: verification.finalScore,
    vc_tier: verification.tier,
    vc_breakdown: verification,
  }
}

/** With the times of the shift, by which the officer's own report finds it; corrected ones are the database's to fill in. */
async function insertReport(
  client: SupabaseClient,
  shift: ShiftRow,
  officer: string,
  figures: object,
): Promise<boolean> {
  const { error } = await client.from('shift_reports').insert({
    ...figures,
    is_plain: true,
    shift_id: shift.id,
    organization_id: shift.organization_id,
    guard_id: shift.user_id,
    guard_name: officer,
    site_id: shift.site_id,
    date: shift.start_time.slice(0, 10),
    shift_start_time: shift.start_time,
    shift_end_time: shift.end_time,
    duration_hours: Math.round((Date.parse(shift.end_time) - Date.parse(shift.start_time)) / 36_000) / 100,
  })
  // The officer's own may have come this very moment.
  if (error && error.code !== '23505') throw error
  return !error
}

function describeRenewal(report: StoredReport, figures: ReturnType<typeof writeFigures>) {
  const keys = ['summary', 'status', 'compliance_score'] as const
  return {
    organization_id: report.organization_id,
    action: 'record_changed',
    resource_type: 'shift_report',
    resource_id: report.id,
    resource_name: [report.guard_name, report.site_name].filter(Boolean).join(' - '),
    changes: Object.fromEntries(keys.map((key) => [key, { old: report[key], new: figures[key] }])),
  }
}
