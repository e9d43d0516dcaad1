import { countOf } from '../../../../src/utils/countOf.ts'
import { groupBy } from '../../../../src/utils/groupBy.ts'
import { averageScores, COUNTED_ONCE } from '../../../../src/utils/reports/compliance.ts'
import { nameChangedClocks, nameDoubledClock } from '../../../../src/utils/reports/reportDateTime.ts'
import { CADENCE_MISSED, NOTHING_SCANNED } from '../../../../src/utils/reports/reportLines.ts'
import { UNFINISHED } from '../../../../src/utils/reports/reportState.ts'
import type { BarChart, FactRow, FactTable, Tone } from '../figures.ts'
import type { OpenShift } from './openShifts.ts'
import { type ReportPeriod, toPlainSpaces } from './period.ts'
import type { Shift } from './records.ts'
import type { CorrectedShift } from './shifts.ts'

// How the reports count and write.

export const GOOD_SCORE = 90
const FAIR_SCORE = 70
const MAX_BARS = 12
const NUMBER_FORMAT = new Intl.NumberFormat('en-US')
export const NO_SHIFTS = 'There are no finished shifts in this report.'

export function listShifts(title: string, shifts: Shift[], timeZones: string[], open: OpenShift[] = []): FactTable {
  const clock = createClock(timeZones)
  return {
    title,
    columns: ['Officer', 'Hours', 'Compliance'],
    rows: [
      ...shifts.map(
        (shift): FactRow => ({
          name: shift.officer,
          note: `${describeTimes(shift, clock)}, ${shift.site}`,
          text: shift.remark ?? undefined,
          values: [writeNumber(shift.hours), writeScore(shift.compliance).value],
        }),
      ),
      // A later mail tells the rest, but somebody was there.
      ...open.map(({ officer, site, start, timeZone, hasEnded, lastHeard }) => ({
        name: officer,
        text: lastHeard
          ? `The officer's phone has not been heard since ${clock.moment(lastHeard, timeZone)}.`
          : undefined,
        note: `${clock.moment(start, timeZone)} – ${hasEnded ? 'no report yet' : 'still under way'}, ${site}`,
        values: ['N/A', 'N/A'],
      })),
    ],
    empty: NO_SHIFTS,
  }
}

/** What the reader of their scores has to know. */
export const explainScores = (shifts: Shift[]) =>
  shifts.some(({ compliance }) => compliance !== null) ? COUNTED_ONCE : undefined

/** In lists of several sites, a missing night shows only beside the others of its site. */
export function sortBySite(shifts: Shift[]): Shift[] {
  const sites = groupBySite(shifts).sort((one, other) => one.site.localeCompare(other.site))
  return sites.flatMap(({ own }) => own)
}

/** A site goes by its newest name, beside which its shifts may tell an earlier one. */
export function groupBySite(shifts: Shift[]): { site: string; own: Shift[] }[] {
  const sites = groupBy(shifts, ({ siteKey }) => siteKey).values()
  return [...sites].map((own) => {
    const [name = '', ...earlier] = new Set(own.map(({ site }) => site).reverse())
    return { site: earlier.length > 0 ? `${name} (before: ${earlier.join(', ')})` : name, own }
  })
}

/** A mail that comes for them alone has to say so first. */
export function countCorrections(corrections: unknown[]): string {
  return corrections.length > 0
    ? `Since the last report, ${countOf(corrections.length, 'earlier shift')} had to be corrected.`
    : ''
}

export function listCorrections(shifts: CorrectedShift[], timeZones: string[]): FactTable[] {
  if (shifts.length === 0) return []
  const clock = createClock(timeZones)
  const describeBefore = ({ before, rounds, isUnfinished }: CorrectedShift) => {
    const told = `Before: ${describeTimes(before, clock)}, ${writeHours(before.hours)}, compliance ${writeScore(before.compliance).value}`
    const [now, then] = rounds === before.rounds ? [] : [rounds, before.rounds]
    return [now, then ? `${told}. ${then}` : told, isUnfinished && UNFINISHED].filter(Boolean).join('\n')
  }
  const corrected = shifts.map((shift) => ({ ...shift, remark: describeBefore(shift) }))
  return [listShifts('Corrected since the last report', corrected, timeZones)]
}

function describeTimes({ start, end, day, timeZone }: Shift, clock: ReturnType<typeof createClock>): string {
  return start && end ? clock.span(start, end, timeZone) : writeDay(day)
}

export function writeScore(score: number | null): { value: string; tone?: Tone } {
  if (score === null) return { value: 'N/A' }
  return {
    value: `${Math.round(score)}%`,
    tone: score >= GOOD_SCORE ? 'good' : score >= FAIR_SCORE ? 'warning' : 'bad',
  }
}

export function toHoursBar(label: string, work: { hours: number }[]): BarChart['bars'][number] {
  const value = sumHours(work)
  return { label, value, text: writeNumber(value) }
}

/** The longest bars first. */
export function rank(title: string, bars: BarChart['bars']): BarChart {
  return {
    title: bars.length > MAX_BARS ? `${title}, the ${MAX_BARS} highest of ${bars.length}` : title,
    bars: bars.toSorted((one, other) => other.value - one.value).slice(0, MAX_BARS),
  }
}

export function average(shifts: Shift[], score: 'compliance' | 'trust'): number | null {
  const scores = shifts.flatMap((shift) => shift[score] ?? [])
  return averageScores(scores)
}

/** Of the hours as they are written: readers add them up. */
export function sumHours(work: { hours: number }[]): number {
  return work.reduce((sum, { hours }) => sum + round(hours), 0)
}

export function round(value: number): number {
  return Math.round(value * 100) / 100
}

export function writeNumber(value: number): string {
  return NUMBER_FORMAT.format(round(value))
}

export function writeHours(hours: number): string {
  return `${writeNumber(hours)} ${round(hours) === 1 ? 'hour' : 'hours'}`
}

/** What an average doesn't know: it counts a checkpoint once in a shift, and short shifts without a scan not at all. */
export function describeMissedRounds(shifts: Pick<Shift, 'rounds' | 'compliance' | 'isUnfinished'>[]): string {
  // The scans of the others may still be on a dead phone.
  const finished = shifts.filter(({ isUnfinished }) => !isUnfinished)
  const remarks = [NOTHING_SCANNED, CADENCE_MISSED].flatMap((remark) => {
    const { length } = finished.filter(
      // A whole watch without a scan has a score, and names what is missing.
      ({ rounds, compliance }) => rounds?.includes(remark) || (remark === NOTHING_SCANNED && compliance === 0),
    )
    return length > 0 ? `In ${countOf(length, 'shift')}, ${remark[0]?.toLowerCase()}${remark.slice(1)}` : []
  })
  return remarks.join(' ')
}

/** Of many shifts, a mail lists some: "No incidents", and a low score, may be the word of a dead phone. */
export function describeUnfinished(shifts: { isUnfinished: boolean }[]): string {
  const { length } = shifts.filter(({ isUnfinished }) => isUnfinished)
  return length > 0 ? `${countOf(length, 'shift')} may still lack entries from the officer's phone.` : ''
}

/** Shifts that the report of their own days could not know yet. */
export function describeOtherDays(
  work: { day: string; hours: number; wasMoved?: boolean }[],
  { days }: ReportPeriod,
): string {
  const lastDay = days.at(-1) ?? days[0]
  const earlier = work.filter(({ day }) => day < days[0])
  const later = work.filter(({ day }) => day > lastDay)
  return [
    earlier.length > 0 &&
      ` This includes ${writeHours(sumHours(earlier))} of earlier days that the last report did not tell.`,
    describeMoved(earlier),
    later.length > 0 && ` ${writeHours(sumHours(later))} began after midnight.`,
  ]
    .filter(Boolean)
    .join('')
}

/** Back and forth between two clients. */
export function describeMoved(earlier: { wasMoved?: boolean }[]): string {
  return earlier.some(({ wasMoved }) => wasMoved)
    ? ' Shifts whose client was put right since may have been told before.'
    : ''
}

export function writeDay(day: string): string {
  return new Intl.DateTimeFormat('en-US', { weekday: 'short', month: 'short', day: 'numeric', timeZone: 'UTC' }).format(
    Date.parse(day),
  )
}

export function listTimeZones(work: { timeZone: string }[]): string[] {
  return [...new Set(work.map(({ timeZone }) => timeZone))]
}

/** Writes each time as the clocks at its site showed it, with the zone's name where several meet. */
export function createClock(timeZones: string[]) {
  const createFormat = (timeZone: string) =>
    new Intl.DateTimeFormat('en-US', {
      ...{ weekday: 'short', month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' },
      timeZoneName: timeZones.length > 1 ? 'short' : undefined,
      timeZone,
    })
  const formats = new Map(timeZones.map((timeZone) => [timeZone, createFormat(timeZone)]))
  const find = (timeZone: string) => formats.get(timeZone) ?? createFormat(timeZone)
  const moment = (time: number, timeZone: string) =>
    toPlainSpaces(find(timeZone).format(time)) + (timeZones.length > 1 ? '' : nameDoubledClock(time, timeZone))
  return {
    moment,
    /** Names the day once. The format's own ranges take seven times as long. */
    span(start: number, end: number, timeZone: string) {
      const from = moment(start, timeZone)
      const day = from.slice(0, from.lastIndexOf(',') + 2)
      const until = moment(end, timeZone).replace(day, '')
      // Where several zones meet, each time names its own anyway.
      const [before, after] = timeZones.length > 1 ? ['', ''] : nameChangedClocks(start, end, timeZone)
      return `${from}${before} – ${until}${after}`
    },
  }
}
