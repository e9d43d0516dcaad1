import { countOf } from '../../../../src/utils/countOf.ts'
import { groupBy } from '../../../../src/utils/groupBy.ts'
import type { ReportContent, ReportContext } from './content.ts'
import { describeOpenShifts, tellIncidents } from './incidents.ts'
import type { Shift } from './records.ts'
import {
  average,
  countCorrections,
  describeMissedRounds,
  describeOtherDays,
  describeUnfinished,
  explainScores,
  listCorrections,
  listShifts,
  listTimeZones,
  NO_SHIFTS,
  rank,
  round,
  sortBySite,
  sumHours,
  writeHours,
  writeNumber,
  writeScore,
} from './words.ts'

export async function composePerformance({ source, period }: ReportContext): Promise<ReportContent> {
  const [shifts, corrections, incidents, openShifts] = await Promise.all([
    source.readShifts(),
    source.readCorrections(),
    source.readIncidents(),
    source.readOpenShifts(),
  ])
  const timeZones = listTimeZones([...shifts, ...incidents, ...openShifts, ...corrections])
  const news = tellIncidents(incidents, openShifts, timeZones)
  // An incident may come later than its shift, which an earlier report has told.
  const shiftsOf = groupBy(shifts, ({ officerId }) => officerId)
  const incidentsOf = groupBy(incidents, ({ officerId }) => officerId)
  const officers = [...groupBy([...shifts, ...incidents], ({ officerId }) => officerId)]
    .map(([id, entries]) => {
      const own = shiftsOf.get(id) ?? []
      return {
        // As the other papers, which know a new name at once.
        name: (own.at(-1) ?? entries.at(-1))?.officer ?? '',
        own,
        compliance: average(own, 'compliance'),
        trust: average(own, 'trust'),
        incidents: incidentsOf.get(id)?.length ?? 0,
      }
    })
    .sort((one, other) => (other.compliance ?? 0) - (one.compliance ?? 0) || sumHours(other.own) - sumHours(one.own))
  const workedCount = officers.filter(({ own }) => own.length > 0).length
  const compliance = average(shifts, 'compliance')
  const worked = `${countOf(workedCount, 'officer')} worked ${countOf(shifts.length, 'shift')}, ${writeHours(sumHours(shifts))} in all.${describeOtherDays(shifts, period)}`
  return {
    summary: [
      countCorrections(corrections),
      workedCount > 0 ? worked : NO_SHIFTS,
      describeMissedRounds(shifts),
      describeUnfinished(shifts),
      describeOpenShifts(openShifts),
    ]
      .filter(Boolean)
      .join(' '),
    figures: [
      { label: 'Officers', value: String(workedCount) },
      { label: 'Hours', value: writeNumber(sumHours(shifts)) },
      { label: 'Compliance', ...writeScore(compliance) },
      { label: 'Trust Score', ...writeScore(average(shifts, 'trust')) },
      ...news.figures,
    ],
    chart: rank(
      'Compliance by officer',
      officers.map(({ name, compliance: value }) => ({
        label: name,
        value: value ?? 0,
        text: writeScore(value).value,
      })),
    ),
    tables: [
      {
        title: 'Officers',
        isSum: true,
        columns: ['Officer', 'Hours', 'Compliance', 'Trust'],
        rows: officers.map((officer) => ({
          name: officer.name,
          note: `${countRated(officer.own)}, ${countOf(officer.incidents, 'incident')} reported`,
          values: [
            writeNumber(sumHours(officer.own)),
            writeScore(officer.compliance).value,
            writeScore(officer.trust).value,
          ],
        })),
        empty: NO_SHIFTS,
        remark: explainScores(shifts),
      },
      ...news.tables,
      ...listCorrections(corrections, timeZones),
      // Their number tells nothing of nights on which nobody came.
      listShifts('Shifts', sortBySite(shifts), timeZones, openShifts),
    ],
    timeZones,
    metrics: {
      officers: workedCount,
      shifts: shifts.length,
      hours: round(sumHours(shifts)),
      compliance,
      trust: average(shifts, 'trust'),
      incidents: incidents.length,
    },
  }
}

/** Beside a colleague who walks the rounds, the one night without any would pass for the whole month. */
function countRated(shifts: Shift[]): string {
  const ratedCount = shifts.filter(({ compliance }) => compliance !== null).length
  const isPart = ratedCount > 0 && ratedCount < shifts.length
  return countOf(shifts.length, 'shift') + (isPart ? ` (${ratedCount} with a compliance score)` : '')
}
