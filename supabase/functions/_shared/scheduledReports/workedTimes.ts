import { DAY_MS } from '../../../../src/config/constants.ts'
import { groupBy } from '../../../../src/utils/groupBy.ts'
import { findMissedSince, prepareJudgement, wasToldBy } from './payrollJudgement.ts'
import { countHours, countWaitingHours, toWorkedTime, type WorkedTime } from './records.ts'
import { findSite, readAt, unwrapWhole, WORKED_COLUMNS, type WorkedRow } from './rows.ts'
import { findLeftSite, isWantedOfficer, isWantedSite } from './schedule.ts'
import { findTold, listStops, type ReportScope, selectRows } from './scope.ts'
import { round } from './words.ts'

/** Some agencies never approve anything. */
const MAX_WAITING_MS = 92 * DAY_MS

/** The payroll's new hours, and what has become of those that it told before. */
export async function readWorkedTimes(scope: ReportScope): Promise<WorkedTime[]> {
  const { schedule, period, usualZone } = scope
  const { told } = period
  const rows = (await readChangedHours(scope)).filter((row) => isOwn(scope, row))
  const [names, judge] = await Promise.all([readNames(scope, rows), prepareJudgement(scope, rows)])
  return rows.flatMap((row) => {
    const judgement = judge(row)
    if (judgement === 'no concern') return []
    const paidAt = schedule.paid_at
    const wasPaid = paidAt && wasToldBy(schedule, row) && Date.parse(row.created_at) < Date.parse(paidAt)
    const now = readAt(row, wasPaid ? paidAt : period.due.toISOString())
    const time = toWorkedTime(now, names.get(row.user_id), usualZone)
    return [judgement === 'new' || !told ? time : { ...time, ...compareHours(now, readAt(row, told.at)) }]
  })
}

/** Hours of each officer that an earlier report has told as waiting, and that nobody has approved since. */
export async function readStillWaiting(scope: ReportScope): Promise<{ officer: string; hours: number }[]> {
  const { told, due } = scope.period
  if (!told) return []
  const rows = unwrapWhole(
    await selectRows<WorkedRow>(scope, 'time_logs', WORKED_COLUMNS)
      .eq('status', 'PENDING')
      .neq('told_by', '{}')
      .not('end_time', 'is', null)
      .lte('first_date', told.day)
      .gte('created_at', new Date(due.getTime() - MAX_WAITING_MS).toISOString())
      .lt('created_at', told.at),
  )
  const own = rows.filter((row) => isOwn(scope, row))
  const judge = await prepareJudgement(scope, own)
  const waiting = own.filter((row) => judge(row) === 'told')
  const names = await readNames(scope, waiting)
  return [...groupBy(waiting, ({ user_id }) => user_id)].flatMap(([id, times]) => {
    const hours = times.reduce((sum, row) => {
      const before = readAt(row, told.at)
      // Where some were approved since, the mail tells the rest.
      return row.approved_hours > before.approved_hours ? sum : sum + countWaitingHours(before)
    }, 0)
    return hours > 0 ? [{ officer: names.get(id) || 'Former Officer', hours: round(hours) }] : []
  })
}

async function readChangedHours(scope: ReportScope): Promise<WorkedRow[]> {
  const { schedule, period } = scope
  const { told, days } = period
  const [firstStop] = listStops(scope)
  const isNew = told ? `first_date.gt.${told.day},created_at.gte."${told.at}"` : `first_date.gte.${days[0]}`
  // What the payroll before this one has left out may have been told by others.
  const isJoining = !told || schedule.site_ids?.some((id) => !findTold(scope, id))
  const isRecent = `created_at.gte."${findMissedSince(period)}"`
  const isMissed = isJoining ? isRecent : `and(told_by.eq.{},${isRecent})`
  return unwrapWhole(
    await selectRows<WorkedRow>(scope, 'time_logs', WORKED_COLUMNS)
      .not('end_time', 'is', null)
      .lte('first_date', period.lastDay)
      .lt('created_at', period.due.toISOString())
      .or([isNew, isMissed, firstStop && `updated_at.gte."${firstStop.at}"`].filter(Boolean).join())
      .order('start_time'),
  )
}

/** Whoever was told of hours learns what becomes of them, also where their site or officer has left the payroll. */
function isOwn(scope: ReportScope, row: WorkedRow): boolean {
  const { schedule } = scope
  const siteId = findSite(row)
  const hasGone = !schedule.last_of && wasToldBy(schedule, row) && !findLeftSite(schedule, siteId)
  if (!isWantedSite(schedule, siteId) && !hasGone) return false
  const isWanted = isWantedOfficer(schedule, row.user_id) || wasToldBy(schedule, row)
  scope.lacksOfficers ||= !isWanted
  return isWanted
}

/** What the report before this one lacked. */
function compareHours(now: WorkedRow, before: WorkedRow) {
  const toldHours = countHours(before)
  // Whoever takes a correction back types the minute, not the second.
  const isSameMinute = Math.abs(countHours(now) - toldHours) < 1 / 60
  // Of the hours as they are written: readers add them up.
  const hours = isSameMinute ? 0 : round(round(countHours(now)) - round(toldHours))
  const isApproved = now.status !== 'PENDING' || now.approved_hours > before.approved_hours
  // As they were told: readers add up what is approved, and the change stands in the list besides.
  const approvedHours = isApproved ? countWaitingHours(before) : 0
  const pendingHours = round(countWaitingHours(now) - countWaitingHours(before) + approvedHours)
  return { hours, toldHours, pendingHours, approvedHours }
}

/** Of people who have left, as they were called here: their last hours must be paid. */
async function readNames(scope: ReportScope, times: WorkedRow[]): Promise<Map<string, string | null>> {
  const members = unwrapWhole(
    await selectRows<{ id: string; name: string | null; email: string | null }>(scope, 'profiles', 'id, name, email'),
  )
  const names = new Map([
    ...times.map((row) => [row.user_id, row.shifts?.officer_name ?? null] as const),
    ...members.map(({ id, name }) => [id, name] as const),
  ])
  const people = groupBy([...names.values()], (name) => name)
  for (const { id, name, email } of members) {
    if (name && email && people.get(name)?.[1]) names.set(id, `${name} (${email})`)
  }
  return names
}
