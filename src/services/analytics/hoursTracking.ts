import type { HoursTrackingData, OfficerHours, SiteHours } from '../../types/analytics'
import { groupBy } from '../../utils/groupBy'
import { averageDuration, roundTo, type ShiftTotals, sumOf } from './shiftTotals'

/** Who worked how long, and where; those with most hours first. */
export function summarizeHours(totals: ShiftTotals[], avatars: Map<string, string>): HoursTrackingData {
  const atSites = totals.filter((row) => row.site_id)
  const byOfficer = [...groupBy(totals, (row) => row.guard_id)].map(([officerId, rows]): OfficerHours => {
    const worked = rows.filter((row) => row.site_id)
    return {
      officerId,
      officerName: rows[0]?.guard_name ?? '',
      avatar: avatars.get(officerId),
      ...describeHours(rows),
      shiftCount: sumOf(rows, 'shift_count'),
      sites: sortBy(
        'hours',
        worked.map((row) => ({ ...nameSite(row, 'Unknown'), hours: roundTo(row.total_hours, 2) })),
      ),
      lastShiftDate: rows[0]?.last_date ?? null,
    }
  })
  const bySite = [...groupBy(atSites, (row) => row.site_id)].map(
    ([, rows]): SiteHours => ({
      ...nameSite(rows[0], 'Unknown Site'),
      ...describeHours(rows),
      shiftCount: sumOf(rows, 'shift_count'),
      officers: sortBy(
        'hours',
        rows.map((row) => ({
          officerId: row.guard_id,
          officerName: row.guard_name ?? '',
          hours: roundTo(row.total_hours, 2),
        })),
      ),
    }),
  )
  return {
    ...describeHours(totals),
    totalShifts: sumOf(totals, 'shift_count'),
    byOfficer: sortBy('totalHours', byOfficer),
    bySite: sortBy('totalHours', bySite),
  }
}

function describeHours(rows: ShiftTotals[]) {
  return { totalHours: roundTo(sumOf(rows, 'total_hours'), 2), avgShiftDuration: averageDuration(rows) }
}

export function nameSite(row: ShiftTotals | undefined, fallback: string) {
  return { siteId: row?.site_id ?? '', siteName: row?.site_name || fallback }
}

function sortBy<Key extends string, Entry extends Record<Key, number>>(key: Key, entries: Entry[]): Entry[] {
  return entries.sort((one, other) => other[key] - one[key])
}
