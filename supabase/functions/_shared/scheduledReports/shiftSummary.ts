import { countOf } from '../../../../src/utils/countOf.ts'
import { groupBy } from '../../../../src/utils/groupBy.ts'
import type { ReportContent, ReportContext } from './content.ts'
import { describeIncidents, rateIncidents, tellIncidents } from './incidents.ts'
import {
  average,
  countCorrections,
  describeMissedRounds,
  describeOtherDays,
  describeUnfinished,
  explainScores,
  groupBySite,
  listCorrections,
  listShifts,
  listTimeZones,
  NO_SHIFTS,
  rank,
  round,
  sumHours,
  toHoursBar,
  writeDay,
  writeHours,
  writeNumber,
  writeScore,
} from './words.ts'

export async function composeShiftSummary({ source, period }: ReportContext): Promise<ReportContent> {
  const [shifts, corrections, incidents, openShifts] = await Promise.all([
    source.readShifts(),
    source.readCorrections(),
    source.readIncidents(),
    source.readOpenShifts(),
  ])
  const officers = groupBy(shifts, ({ officerId }) => officerId).size
  const sites = groupBySite(shifts)
  const quietSites = await source.readQuietSites(shifts)
  const timeZones = listTimeZones([...shifts, ...openShifts, ...corrections, ...incidents])
  const news = tellIncidents(incidents, openShifts, timeZones)
  const hours = sumHours(shifts)
  const worked = `${countOf(officers, 'officer')} worked ${countOf(shifts.length, 'shift')} at ${countOf(sites.length, 'site')}, ${writeHours(hours)} in all.${describeOtherDays(shifts, period)}`
  return {
    summary: [
      countCorrections(corrections),
      shifts.length > 0 ? worked : NO_SHIFTS,
      describeMissedRounds(shifts),
      describeIncidents(incidents, openShifts),
      describeUnfinished(shifts),
    ]
      .filter(Boolean)
      .join(' '),
    figures: [
      { label: 'Shifts', value: String(shifts.length) },
      { label: 'Hours', value: writeNumber(hours) },
      { label: 'Incidents', value: String(incidents.length), tone: rateIncidents(incidents) },
      ...news.figures,
      { label: 'Compliance', ...writeScore(average(shifts, 'compliance')) },
    ],
    chart:
      period.days.length === 7
        ? {
            title: 'Hours by day',
            bars: [...new Set([...shifts.map(({ day }) => day), ...period.days])].sort().map((day) =>
              toHoursBar(
                writeDay(day),
                shifts.filter((shift) => shift.day === day),
              ),
            ),
          }
        : rank(
            'Hours by site',
            sites.map(({ site, own }) => toHoursBar(site, own)),
          ),
    tables: [
      // Whoever reads of a theft wants to know what is gone.
      ...news.tables,
      {
        title: 'Sites',
        isSum: true,
        columns: ['Site', 'Shifts', 'Hours'],
        rows: [
          ...sites
            .toSorted((one, other) => sumHours(other.own) - sumHours(one.own))
            .map(({ site, own }) => ({
              name: site,
              values: [String(own.length), writeNumber(sumHours(own))],
            })),
          ...quietSites.map((name) => ({ name, values: ['0', '0'] })),
        ],
        empty: NO_SHIFTS,
      },
      ...listCorrections(corrections, timeZones),
      { ...listShifts('Shifts', shifts, timeZones, openShifts), remark: explainScores(shifts) },
    ],
    timeZones,
    metrics: {
      shifts: shifts.length,
      hours: round(hours),
      officers,
      sites: sites.length,
      incidents: incidents.length,
      compliance: average(shifts, 'compliance'),
    },
  }
}
