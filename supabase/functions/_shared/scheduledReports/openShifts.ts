import { DAY_MS, DEFAULT_CHECKPOINT_CADENCE_MIN, HOUR_MS, MINUTE_MS } from '../../../../src/config/constants.ts'
import { isMistakenShift } from '../../../../src/utils/reports/mistakenShift.ts'
import { unwrap } from '../clients.ts'
import { chooseTimeZone } from '../reportClock.ts'
import type { ReportPeriod } from './period.ts'
import { type Incident, toIncident } from './records.ts'
import { OPEN_SHIFT_COLUMNS, type OpenShiftRow, unwrapWhole } from './rows.ts'
import { isWantedOfficer, isWantedSite } from './schedule.ts'
import { isTold, prepareNames, type ReportScope, selectRows } from './scope.ts'

/** A phone in a pocket sleeps from one round to the next. */
const SILENCE_MS = 2 * HOUR_MS
const LATENESS_MIN = 15

export interface OpenShift {
  officer: string
  site: string
  start: number
  timeZone: string
  hasEnded: boolean
  /** Of a phone that has been silent for hours, and over the time of a round. */
  lastHeard: number | null
  /** So far. */
  incidents: Incident[]
}

/** Shifts of these days that had no report yet, or no hours, and so are in a later mail. All are paid, for whichever client. */
export async function readOpenShifts(scope: ReportScope, isForPayroll: boolean): Promise<OpenShift[]> {
  const { schedule, period, usualZone } = scope
  const due = period.due.getTime()
  const isConcerned = (row: OpenShiftRow) =>
    isForPayroll
      ? isWantedOfficer(schedule, row.user_id) && isWantedSite(schedule, row.site_id)
      : isTold(scope, row.user_id, row.site_id, row)
  const isRecorded = ({ time_logs, shift_reports }: OpenShiftRow) =>
    (isForPayroll ? [time_logs] : shift_reports).some((record) => record && Date.parse(record.created_at) < due)
  const [rows, silences] = await Promise.all([readLatestShifts(scope, isForPayroll), readSilences(scope)])
  const open = keepExpected(rows, period, silences).filter(
    (row) =>
      isConcerned(row) &&
      !isMistakenShift(Date.parse(row.start_time), row.end_time === null ? null : Date.parse(row.end_time)) &&
      !isRecorded(row),
  )
  const nameSite = await prepareNames(scope)
  return open.map((row) => {
    const place = { ...nameSite(row, row), guard_name: row.officer_name }
    return {
      officer: row.officer_name || 'Unknown Officer',
      site: place.site_name || 'Unknown Site',
      start: Date.parse(row.start_time),
      timeZone: chooseTimeZone(row.timezone, usualZone),
      hasEnded: row.end_time !== null && Date.parse(row.end_time) < due,
      lastHeard: findMissedSign(row, silences.get(row.id), due),
      incidents: row.log_entries.map((incident) => toIncident(incident, row.user_id, place, usualZone)),
    }
  })
}

/** Behind a desk without rounds, a phone may sleep for the whole watch. */
function findMissedSign({ checkpoints }: OpenShiftRow, heardAt = Infinity, due: number): number | null {
  const cadences = checkpoints.map((one) => one.required_cadence_min || DEFAULT_CHECKPOINT_CADENCE_MIN)
  return due - heardAt > (Math.min(...cadences) + LATENESS_MIN) * MINUTE_MS ? heardAt : null
}

async function readLatestShifts(scope: ReportScope, isForPayroll: boolean) {
  const { period } = scope
  const due = period.due.toISOString()
  // Report and hours follow the end of a shift within minutes, and one that was begun by mistake has none.
  const lately = new Date(period.due.getTime() - DAY_MS).toISOString()
  return unwrapWhole(
    await selectRows<OpenShiftRow>(scope, 'shifts', OPEN_SHIFT_COLUMNS)
      .lt('start_time', isForPayroll ? period.expectedUntil.toISOString() : due)
      .or(`end_time.is.null,end_time.gte."${lately}"`)
      .eq('log_entries.type', 'INCIDENT')
      .neq('log_entries.audience', 'internal')
      .lt('log_entries.created_at', due),
  )
}

/**
 * A mail that tells of the morning, too, may not leave out what the relief has reported by now, nor who is there besides; nor
 * whose phone is silent, which may bring an incident of the night.
 */
function keepExpected(
  rows: OpenShiftRow[],
  { days, lastDay, expectedUntil }: ReportPeriod,
  silences: Map<string, number>,
): OpenShiftRow[] {
  const isMorningTold = lastDay !== days.at(-1)
  const isExpected = ({ id, start_time: start }: OpenShiftRow) =>
    Date.parse(start) < expectedUntil.getTime() || (isMorningTold && silences.has(id))
  const news = isMorningTold ? rows.filter((row) => !isExpected(row) && row.log_entries.length > 0) : []
  return rows.filter((row) => isExpected(row) || news.some(({ site_id }) => site_id === row.site_id))
}

/** By the shift: nobody can say that these officers are still there. */
async function readSilences(scope: ReportScope): Promise<Map<string, number>> {
  const guards = selectRows<{ shift_id: string; updated_at: string }>(scope, 'guards', 'shift_id, updated_at')
  const since = new Date(scope.period.due.getTime() - SILENCE_MS).toISOString()
  const silent = unwrap(await guards.neq('status', 'OFF_DUTY').lt('updated_at', since))
  return new Map(silent.map(({ shift_id, updated_at }) => [shift_id, Date.parse(updated_at)]))
}
