import { splitIntoBatches } from '../../../../src/utils/batches.ts'
import { isMistakenShift } from '../../../../src/utils/reports/mistakenShift.ts'
import { isSameMinute } from '../../../../src/utils/reports/reportDateTime.ts'
import { unwrap } from '../clients.ts'
import { type Shift, toShift } from './records.ts'
import { CORRECTION_COLUMNS, readAt, SHIFT_COLUMNS, type ShiftRow, unwrapWhole } from './rows.ts'
import { findTold, isNewAt, isTold, listStops, prepareNames, type ReportScope, selectRows } from './scope.ts'

/** Longer lists make an address that gateways refuse. */
const MAX_IDS_PER_REQUEST = 100

/** One that an earlier mail has told otherwise. */
export interface CorrectedShift extends Shift {
  before: Shift
}

export async function readNewShifts(scope: ReportScope): Promise<Shift[]> {
  const { period, usualZone } = scope
  const due = period.due.toISOString()
  const [firstStop] = listStops(scope)
  const rows = unwrapWhole(
    await selectRows<ShiftRow>(scope, 'shift_reports', SHIFT_COLUMNS)
      .lte('first_date', period.lastDay)
      .lt('created_at', due)
      .or(
        firstStop
          ? `first_date.gt.${firstStop.day},created_at.gte."${firstStop.at}",given_at.gte."${firstStop.at}"`
          : `first_date.gte.${period.days[0]}`,
      )
      .eq('shifts.log_entries.type', 'INCIDENT')
      .neq('shifts.log_entries.audience', 'internal')
      .order('date')
      .order('shift_start_time'),
  )
  const nameSite = await prepareNames(scope)
  // What is corrected while the mail is on its way, the next one tells as a correction.
  return rows
    .filter((row) => isNewAt(scope, row.site_id, row) && isTold(scope, row.guard_id, row.site_id, row.shifts))
    .map((row) => toShift(nameSite(leaveLateIncidents(readShiftAt(row, due), period.due), row.shifts), usualZone))
    .filter((shift) => !isMistakenShift(shift.start, shift.end) || shift.incidents.length > 0)
}

/** Shifts of earlier mails whose times, compliance or missed rounds have changed since the last one. */
export async function readCorrections(scope: ReportScope): Promise<CorrectedShift[]> {
  const { period, usualZone } = scope
  const stops = listStops(scope)
  const [firstStop, lastStop] = [stops[0], stops.at(-1)]
  if (!firstStop || !lastStop) return []
  const rows = unwrapWhole(
    await selectRows<ShiftRow>(scope, 'shift_reports', CORRECTION_COLUMNS)
      .lte('first_date', lastStop.day)
      .lt('created_at', lastStop.at)
      .gte('updated_at', firstStop.at)
      .neq('earlier_times', '[]')
      .order('shift_start_time'),
  )
  const nameSite = await prepareNames(scope)
  return rows.flatMap((row) => {
    const own = findTold(scope, row.site_id)
    if (!own || row.first_date < own.since || isNewAt(scope, row.site_id, row)) return []
    const before = toShift(readShiftAt(row, own.at), usualZone)
    const shift = toShift(nameSite(readShiftAt(row, period.due.toISOString()), row.shifts), usualZone)
    if (isToldAlike(shift, before) || !isTold(scope, row.guard_id, row.site_id, row.shifts)) return []
    return [{ ...shift, before }]
  })
}

/** The names of chosen sites that none of the shifts was at: whoever pays for them looks for them. */
export async function readQuietSites(scope: ReportScope, shifts: Shift[]): Promise<string[]> {
  const ids = (scope.schedule.site_ids ?? []).filter((id) => !shifts.some(({ siteKey }) => siteKey === id))
  const answers = splitIntoBatches(ids, MAX_IDS_PER_REQUEST).map((batch) =>
    selectRows<{ site_name: string; client_name: string | null }>(scope, 'sites', 'site_name:name, client_name')
      .in('id', batch)
      .order('name'),
  )
  const [nameSite, sites] = await Promise.all([prepareNames(scope), Promise.all(answers)])
  return sites.flatMap(unwrap).map((site) => nameSite(site, site).site_name)
}

function isToldAlike(one: Shift, other: Shift): boolean {
  return (
    isSameMinute(one.start, other.start) &&
    isSameMinute(one.end, other.end) &&
    one.compliance === other.compliance &&
    one.rounds === other.rounds
  )
}

function readShiftAt(row: ShiftRow, moment: string): ShiftRow {
  const wasCorrected = row.corrected_at !== null && Date.parse(row.corrected_at) < Date.parse(moment)
  return { ...readAt(row, moment), corrected_at: wasCorrected ? row.corrected_at : null }
}

/** What a phone brings while the mail is on its way is told by the next one; this one says that something may be missing. */
function leaveLateIncidents(row: ShiftRow, due: Date): ShiftRow {
  if (!row.shifts?.log_entries) return row
  const inTime = row.shifts.log_entries.filter(({ created_at }) => Date.parse(created_at) < due.getTime())
  const is_unheard = row.shifts.is_unheard || inTime.length < row.shifts.log_entries.length
  return { ...row, shifts: { ...row.shifts, log_entries: inTime, is_unheard } }
}
