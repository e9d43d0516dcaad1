import { type Incident, toIncident } from './records.ts'
import { LATE_INCIDENT_COLUMNS, type LateIncidentRow, unwrapWhole } from './rows.ts'
import { findTold, isNewAt, isTold, listStops, prepareNames, type ReportScope, selectRows } from './scope.ts'

/** Those of shifts that were told before, and those that belong to no shift. */
export async function readLateIncidents(scope: ReportScope): Promise<Incident[]> {
  const { period, usualZone } = scope
  const { told } = period
  const [firstStop] = listStops(scope)
  const rows = unwrapWhole(
    await selectRows<LateIncidentRow>(scope, 'log_entries', LATE_INCIDENT_COLUMNS)
      .eq('type', 'INCIDENT')
      .neq('audience', 'internal')
      .gte('created_at', firstStop?.at ?? period.start.toISOString())
      .lt('created_at', period.due.toISOString()),
  )
  const nameSite = await prepareNames(scope)
  return rows.flatMap((row) => {
    const [report] = row.shifts?.shift_reports ?? []
    const stop = findTold(scope, report?.site_id ?? row.site_id) ?? told
    if (stop && Date.parse(row.created_at) < Date.parse(stop.at)) return []
    if (!row.shifts) {
      const place = {
        guard_name: row.profiles?.name ?? null,
        site_name: row.sites?.name ?? null,
        timezone: row.sites?.timezone ?? null,
      }
      return isTold(scope, row.user_id, row.site_id, null) ? [toIncident(row, row.user_id, place, usualZone)] : []
    }
    if (!told || !report || isNewAt(scope, report.site_id, report)) return []
    if (!isTold(scope, report.guard_id, report.site_id, row.shifts)) return []
    const incident = toIncident(row, report.guard_id, nameSite(report, row.shifts), usualZone)
    // Of a site that has joined since, no mail has told the shift.
    return [{ ...incident, isLate: findTold(scope, report.site_id) !== null }]
  })
}
