import { countOf } from '../../../../src/utils/countOf.ts'
import { groupBy } from '../../../../src/utils/groupBy.ts'
import type { FactTable } from '../figures.ts'
import { toWord } from '../toWord.ts'
import type { ReportContent, ReportContext } from './content.ts'
import { describeOpenShifts } from './incidents.ts'
import type { ReportPeriod } from './period.ts'
import type { WorkedTime } from './records.ts'
import {
  createClock,
  describeOtherDays,
  listTimeZones,
  rank,
  round,
  sumHours,
  toHoursBar,
  writeHours,
  writeNumber,
} from './words.ts'

export async function composePayroll({ source, period }: ReportContext): Promise<ReportContent> {
  const [all, openShifts, stillWaiting] = await Promise.all([
    source.readWorkedTimes(),
    source.readOpenShifts(true),
    source.readStillWaiting(),
  ])
  const times = all.filter(({ hours, toldHours }) => hours !== 0 || toldHours === null)
  const approvedHours = sumApproved(all)
  const officers = [...groupBy(times, ({ officerId }) => officerId).values()].sort(
    (one, other) => sumHours(other) - sumHours(one),
  )
  const countShifts = (own: WorkedTime[]) => own.filter(({ toldHours }) => toldHours === null).length
  const isPending = ({ status }: WorkedTime) => status === 'PENDING'
  const hours = sumHours(times)
  const sumPending = (own: WorkedTime[]) => own.reduce((sum, time) => sum + time.pendingHours, 0)
  const pendingHours = sumPending(times)
  const isCorrected = times.some((time) => time.toldHours !== null && isPending(time))
  const approval =
    pendingHours > 0
      ? `${writeHours(pendingHours)} still wait for approval.`
      : times.some(isPending)
        ? 'Some changes still wait for approval.'
        : countShifts(times) > 0
          ? 'All of them are approved.'
          : 'The changes are approved.'
  const timeZones = listTimeZones(times)
  const clock = createClock(timeZones)
  const empty = 'No hours were recorded in this period.'
  return {
    toldHours: all.filter(({ toldHours }) => toldHours === null).map(({ id }) => id),
    summary: [
      times.length > 0 ? `${describeWork(times, period)} ${approval}` : empty,
      approvedHours > 0 && `Approved since the last report: ${writeHours(approvedHours)}.${describeChange(all)}`,
      stillWaiting.length > 0 &&
        `${writeHours(sumHours(stillWaiting))} of earlier reports still wait for approval${isCorrected ? ', as they were told; their corrections are in the sums above' : ''}.`,
      describeOpenShifts(openShifts, () => ''),
    ]
      .filter(Boolean)
      .join(' '),
    figures: [
      { label: 'Hours', value: writeNumber(hours) },
      {
        label: 'Waiting for Approval',
        value: writeNumber(pendingHours),
        tone: pendingHours > 0 ? 'warning' : undefined,
      },
      { label: 'Officers', value: String(officers.filter((own) => countShifts(own) > 0).length) },
      { label: 'Shifts', value: String(countShifts(times)) },
    ],
    chart: rank(
      'Hours by officer',
      officers.map((own) => toHoursBar(own[0]?.officer ?? '', own)).filter(({ value }) => value > 0),
    ),
    tables: [
      {
        title: 'Officers',
        isSum: true,
        columns: ['Officer', 'Shifts', 'Waiting', 'Hours'],
        rows: officers.map((own) => ({
          name: own[0]?.officer ?? '',
          values: [String(countShifts(own)), writeNumber(sumPending(own)), writeNumber(sumHours(own))],
        })),
        empty,
      },
      {
        title: 'Worked times',
        columns: ['Officer', 'Status', 'Hours'],
        rows: officers.flat().map((time) => ({
          name: time.officer,
          note: clock.span(time.start, time.end, time.timeZone),
          text:
            [
              time.toldHours !== null && `Changed; an earlier report told ${writeHours(time.toldHours)}.`,
              time.unrecordedEnd && `${time.unrecordedEnd}.`,
              time.pendingHours > 0 &&
                time.pendingHours < round(time.hours) &&
                `Waiting for approval: ${writeHours(time.pendingHours)}.`,
            ]
              .filter(Boolean)
              .join(' ') || undefined,
          values: [toWord(time.status), writeNumber(time.hours)],
        })),
        empty,
      },
      ...listApprovals(all),
      ...(stillWaiting.length > 0
        ? [
            {
              title: 'Still waiting from earlier reports',
              isSum: true,
              columns: ['Officer', 'Hours'],
              rows: stillWaiting.map(({ officer, hours }) => ({ name: officer, values: [writeNumber(hours)] })),
              empty: 'None.',
            },
          ]
        : []),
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

function sumApproved(times: WorkedTime[]): number {
  return times.reduce((sum, { approvedHours }) => sum + approvedHours, 0)
}

/** Of hours in earlier reports: whoever pays what is approved has to know whose it is. */
function listApprovals(times: WorkedTime[]): FactTable[] {
  const changed = times.filter(({ approvedHours }) => approvedHours !== 0)
  if (changed.length === 0) return []
  const rows = [...groupBy(changed, ({ officerId }) => officerId).values()].map((own) => ({
    name: own[0]?.officer ?? '',
    text: describeChange(own).trim() || undefined,
    values: [writeNumber(sumApproved(own))],
  }))
  return [{ title: 'Approved since the last report', isSum: true, columns: ['Officer', 'Hours'], rows, empty: 'None.' }]
}

/** Approvals count the hours as they were told: together with the corrections above they are what is to be paid. */
function describeChange(times: WorkedTime[]): string {
  const approved = times.filter(({ approvedHours }) => approvedHours > 0)
  const change = round(approved.reduce((sum, { hours, pendingHours }) => sum + hours - pendingHours, 0))
  if (change === 0) return ''
  return ` These are as earlier reports told them; the ${writeHours(Math.abs(change))} ${change > 0 ? 'added' : 'taken off'} since ${Math.abs(change) === 1 ? 'is' : 'are'} in the sums above.`
}

/** Nobody works less than nothing: what earlier reports told too many of is said by itself. */
function describeWork(times: WorkedTime[], period: ReportPeriod): string {
  const worked = times.filter(({ toldHours }) => toldHours === null)
  const officers = groupBy(worked, ({ officerId }) => officerId).size
  const changed = times.filter(({ toldHours }) => toldHours !== null)
  const change = round(sumHours(changed))
  const lessPending = round(changed.reduce((sum, { pendingHours }) => sum - Math.min(0, pendingHours), 0))
  // Other hours may have become more.
  const unapproved = Math.min(lessPending, -change)
  return [
    worked.length > 0
      ? `${countOf(officers, 'officer')} worked ${writeHours(sumHours(worked))}.${describeOtherDays(worked, period)}`
      : 'No new hours were recorded.',
    change !== 0 &&
      `Earlier reports counted ${writeHours(Math.abs(change))} too ${change > 0 ? 'few' : 'many'}${unapproved > 0 ? `; ${writeHours(unapproved)} of them only waited for approval` : ''}.`,
  ]
    .filter(Boolean)
    .join(' ')
}
