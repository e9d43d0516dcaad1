import type { BarChart, FactRow, FactTable, Tone } from '../figures.ts'
import { type ReportPeriod, toPlainSpaces } from './period.ts'
import type { Shift } from './source.ts'

// How the reports count and write.

export const GOOD_SCORE = 90
const FAIR_SCORE = 70
const MAX_BARS = 12
export const NO_SHIFTS = 'No shifts ended with a report in this period.'

export function listShifts(title: string, shifts: Shift[], timeZone: string): FactTable {
  const clock = createClock(timeZone)
  return {
    title,
    columns: ['Officer', 'Hours', 'Compliance'],
    rows: shifts.map(
      (shift): FactRow => ({
        name: shift.officer,
        note: `${shift.start && shift.end ? clock.span(shift.start, shift.end) : writeDay(shift.day)}, ${shift.site}`,
        values: [writeNumber(shift.hours), writeScore(shift.compliance).value],
      }),
    ),
    empty: NO_SHIFTS,
  }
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
export function rank(bars: BarChart['bars']): BarChart['bars'] {
  return bars.toSorted((one, other) => other.value - one.value).slice(0, MAX_BARS)
}

export function average(shifts: Shift[], score: 'compliance' | 'trust'): number | null {
  const scores = shifts.flatMap((shift) => shift[score] ?? [])
  return scores.length > 0 ? Math.round(scores.reduce((sum, value) => sum + value, 0) / scores.length) : null
}

export function sumHours(work: { hours: number }[]): number {
  return work.reduce((sum, { hours }) => sum + hours, 0)
}

export function round(value: number): number {
  return Math.round(value * 100) / 100
}

export function writeNumber(value: number): string {
  return round(value).toLocaleString('en-US')
}

export function writeHours(hours: number): string {
  return `${writeNumber(hours)} ${round(hours) === 1 ? 'hour' : 'hours'}`
}

/** Shifts that the report of their own days could not know yet. */
export function describeEarlier(work: { day: string; hours: number }[], { days }: ReportPeriod): string {
  const earlier = work.filter(({ day }) => day < days[0])
  if (earlier.length === 0) return ''
  return ` This includes ${writeHours(sumHours(earlier))} of earlier days, recorded since the last report.`
}

export function count(number: number, noun: string): string {
  return `${number} ${noun}${number === 1 ? '' : 's'}`
}

export function capitalize(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1).toLowerCase()
}

export function writeDay(day: string): string {
  return new Intl.DateTimeFormat('en-US', { weekday: 'short', month: 'short', day: 'numeric', timeZone: 'UTC' }).format(
    Date.parse(day),
  )
}

export function createClock(timeZone: string) {
  const options = { weekday: 'short', month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' } as const
  const format = new Intl.DateTimeFormat('en-US', { ...options, timeZone })
  return {
    moment: (time: number) => toPlainSpaces(format.format(time)),
    span: (start: number, end: number) => toPlainSpaces(format.formatRange(start, end)),
  }
}
