import { groupBy } from '../../../../src/utils/groupBy.ts'
import type { ReportContent, ReportContext } from './content.ts'
import type { WorkedTime } from './source.ts'
import {
  capitalize,
  count,
  createClock,
  describeEarlier,
  listTimeZones,
  rank,
  round,
  sumHours,
  toHoursBar,
  writeHours,
  writeNumber,
} from './words.ts'

export async function composePayroll({ source, period }: ReportContext): Promise<ReportContent> {
  const times = await source.readWorkedTimes()
  const officers = [...groupBy(times, ({ officerId }) => officerId).values()].sort(
    (one, other) => sumHours(other) - sumHours(one),
  )
  const countShifts = (own: WorkedTime[]) => own.filter(({ toldHours }) => toldHours === null).length
  const isPending = ({ status }: WorkedTime) => status === 'PENDING'
  const hours = sumHours(times)
  const pendingHours = sumHours(times.filter(isPending))
  const timeZones = listTimeZones(times)
  const clock = createClock(timeZones)
  const empty = 'No hours were recorded in this period.'
  return {
    summary:
      times.length > 0
        ? `${count(officers.length, 'officer')} worked ${writeHours(hours)}.${describeEarlier(times, period)} ${pendingHours > 0 ? `${writeHours(pendingHours)} still wait for approval.` : 'All of them are approved.'}`
        : empty,
    figures: [
      { label: 'Hours', value: writeNumber(hours) },
      {
        label: 'Waiting for Approval',
        value: writeNumber(pendingHours),
        tone: pendingHours > 0 ? 'warning' : undefined,
      },
      { label: 'Officers', value: String(officers.length) },
      { label: 'Shifts', value: String(countShifts(times)) },
    ],
    chart: {
      title: 'Hours by officer',
      bars: rank(officers.map((own) => toHoursBar(own[0]?.officer ?? '', own))).filter(({ value }) => value > 0),
    },
    tables: [
      {
        title: 'Officers',
        isSum: true,
        columns: ['Officer', 'Shifts', 'Waiting', 'Hours'],
        rows: officers.map((own) => ({
          name: own[0]?.officer ?? '',
          values: [String(countShifts(own)), writeNumber(sumHours(own.filter(isPending))), writeNumber(sumHours(own))],
        })),
        empty,
      },
      {
        title: 'Worked times',
        columns: ['Officer', 'Status', 'Hours'],
        rows: officers.flat().map((time) => ({
          name: time.officer,
          note: clock.span(time.start, time.end, time.timeZone),
          text: time.toldHours === null ? undefined : `Changed; an earlier report told ${writeHours(time.toldHours)}.`,
          values: [capitalize(time.status), writeNumber(time.hours)],
        })),
        empty,
      },
    ],
    timeZones,
    metrics: {
      officers: officers.length,
      shifts: countShifts(times),
      hours: round(hours),
      pending_hours: round(pendingHours),
    },
  }
}
