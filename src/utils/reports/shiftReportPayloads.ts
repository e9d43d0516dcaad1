import type { SaveShiftReportParams, ShiftReportStatus, VcBreakdown } from '../../types/shiftReport'
import { toLocalDateKey } from './reportDateTime'
import { countToldEntries } from './shiftFacts'

export type ShiftReportPayload = Record<string, unknown>

/** What was worked out from the shift before it is written. */
export interface ShiftReportFigures {
  status: ShiftReportStatus
  startTime: number
  endTime: number
  durationHours: number
  verification: VcBreakdown | null
}

const MINIMAL_COLUMNS = [
  'id',
  'guard_id',
  'guard_name',
  'site_id',
  'site_name',
  'site_address',
  'client_name',
  'summary',
  'duration_hours',
  'compliance_score',
  'status',
  'date',
]

/** Ever smaller payloads, for backends whose table lacks the newer columns; the largest first. */
export function buildPayloadLadder(
  id: string,
  params: SaveShiftReportParams,
  figures: ShiftReportFigures,
): { label: string; payload: ShiftReportPayload }[] {
  const base = buildBaseColumns(id, params, figures)
  // Without columns of their own the handoff notes travel at the end of the text.
  const summary = appendHandoffNotesToSummary(params.summary, params.handoffNotes, params.handoffToGuardName)
  const folded = { ...base, summary }
  return [
    { label: 'full', payload: { ...base, ...buildHandoffColumns(params) } },
    { label: 'without handoff', payload: folded },
    {
      label: 'without VC',
      payload: pick(folded, [...MINIMAL_COLUMNS, 'organization_id', 'shift_start_time', 'shift_end_time']),
    },
    { label: 'minimal with org', payload: pick(folded, [...MINIMAL_COLUMNS, 'organization_id']) },
    { label: 'legacy minimal', payload: pick(folded, MINIMAL_COLUMNS) },
  ]
}

export function appendHandoffNotesToSummary(summary: string, handoffNotes?: string, recipientName?: string): string {
  const notes = handoffNotes?.trim()
  if (!notes) return summary
  return `${summary}\n\n---\nHandoff Notes (${recipientName?.trim() || 'All incoming officers'})\n${notes}`
}

function buildBaseColumns(id: string, params: SaveShiftReportParams, figures: ShiftReportFigures): ShiftReportPayload {
  const { verification } = figures
  return {
    id,
    guard_id: params.guardId,
    guard_name: params.guardName,
    ...(params.shiftId && { shift_id: params.shiftId }),
    ...(params.organizationId && { organization_id: params.organizationId }),
    site_id: params.siteId || null,
    site_name: params.siteName || null,
    site_address: params.siteAddress || null,
    client_name: params.clientName || null,
    summary: params.summary,
    duration_hours: figures.durationHours,
    ...(params.complianceScore !== undefined && { compliance_score: params.complianceScore }),
    ...(verification && {
      verification_confidence: verification.finalScore,
      vc_tier: verification.tier,
      vc_breakdown: verification,
    }),
    ...(params.logs && { told_entries: countToldEntries(params.logs) }),
    status: figures.status,
    date: toLocalDateKey(figures.startTime),
    shift_start_time: new Date(figures.startTime).toISOString(),
    shift_end_time: new Date(figures.endTime).toISOString(),
    ...(params.isEndStated && { is_end_stated: true }),
    end_location_verified: params.endLocationVerified ?? null,
    distance_from_site_at_end: params.distanceFromSiteAtEnd ?? null,
    end_location_lat: params.endLocation?.lat ?? null,
    end_location_lng: params.endLocation?.lng ?? null,
  }
}

function buildHandoffColumns(params: SaveShiftReportParams): ShiftReportPayload {
  return {
    handoff_notes: params.handoffNotes || null,
    handoff_to_guard_id: params.handoffToGuardId || null,
    handoff_to_guard_name: params.handoffToGuardName || null,
    handoff_from_report_id: params.handoffFromReportId || null,
  }
}

function pick(payload: ShiftReportPayload, columns: string[]): ShiftReportPayload {
  return Object.fromEntries(Object.entries(payload).filter(([column]) => columns.includes(column)))
}
