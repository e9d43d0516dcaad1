import { countOf } from '../../../../src/utils/countOf.ts'
import { COUNTED_ONCE } from '../../../../src/utils/reports/compliance.ts'
import type { ReportContent, ReportContext } from './content.ts'
import { describeOpenShifts, tellIncidents } from './incidents.ts'
import {
  average,
  countCorrections,
  describeMissedRounds,
  describeOtherDays,
  describeUnfinished,
  GOOD_SCORE,
  groupBySite,
  listCorrections,
  listShifts,
  listTimeZones,
  NO_SHIFTS,
  rank,
  sortBySite,
  writeScore,
} from './words.ts'

export async function composeCompliance({ source, period }: ReportContext): Promise<ReportContent> {
  const [shifts, corrections, incidents, openShifts] = await Promise.all([
    source.readShifts(),
    source.readCorrections(),
    source.readIncidents(),
    source.readOpenShifts(),
  ])
  // Posts without checkpoints have none, nor has whoever stays at the gate while a colleague walks.
  const rated = shifts.filter(({ compliance }) => compliance !== null)
  const complete = rated.filter(({ compliance }) => compliance === 100).length
  const weak = rated.filter(({ compliance }) => (compliance ?? 0) < GOOD_SCORE)
  const earlier = shifts.filter(({ day }) => day < period.days[0])
  const mean = average(shifts, 'compliance')
  const timeZones = listTimeZones([...shifts, ...incidents, ...openShifts, ...corrections])
  const news = tellIncidents(incidents, openShifts, timeZones)
  const quietSites = await source.readQuietSites(shifts)
  const sites = groupBySite(shifts).map((site) => ({ ...site, mean: average(site.own, 'compliance') }))
  return {
    summary: [
      countCorrections(corrections),
      mean === null
        ? shifts.length > 0
          ? `Without a score: ${countOf(shifts.length, 'shift')}.`
          : NO_SHIFTS
        : `Officers reached ${mean}% of the checkpoints on average. ${complete} of ${countOf(rated.length, 'shift')}${rated.length < shifts.length ? ' with a score' : ''} covered every one. ${COUNTED_ONCE}`,
      describeMissedRounds(shifts),
      describeOtherDays(earlier, period).trim(),
      describeUnfinished(shifts),
      describeOpenShifts(openShifts),
    ]
      .filter(Boolean)
      .join(' '),
    figures: [
      { label: 'Compliance', ...writeScore(mean) },
      { label: 'Trust Score', ...writeScore(average(rated, 'trust')) },
      { label: 'Complete Shifts', value: rated.length > 0 ? `${complete} of ${rated.length}` : 'N/A' },
      { label: `Below ${GOOD_SCORE}%`, value: String(weak.length), tone: weak.length > 0 ? 'warning' : undefined },
      ...news.figures,
    ],
    chart: rank(
      'Compliance by site',
      sites.flatMap(({ site, mean: value }) => (value === null ? [] : { label: site, value, text: `${value}%` })),
    ),
    tables: [
      {
        title: 'Sites',
        isSum: true,
        columns: ['Site', 'Shifts', 'Compliance'],
        rows: [
          ...sites
            .toSorted((one, other) => (one.mean ?? 101) - (other.mean ?? 101))
            .map(({ site, own, mean: value }) => ({
              name: site,
              values: [String(own.length), writeScore(value).value],
            })),
          ...quietSites.map((name) => ({ name, values: ['0', 'N/A'] })),
        ],
        empty: NO_SHIFTS,
      },
      { ...listShifts(`Shifts below ${GOOD_SCORE}%`, weak, timeZones), empty: 'None.' },
      ...news.tables,
      ...listCorrections(corrections, timeZones),
      // The average tells nothing of nights on which nobody came.
      listShifts('Shifts', sortBySite(shifts), timeZones, openShifts),
    ],
    timeZones,
    metrics: {
      shifts: shifts.length,
      compliance: mean,
      trust: average(rated, 'trust'),
      complete_shifts: complete,
      weak_shifts: weak.length,
    },
  }
}
