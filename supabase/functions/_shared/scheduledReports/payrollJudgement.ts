import { groupBy } from '../../../../src/utils/groupBy.ts'
import { unwrap } from '../clients.ts'
import type { ReportPeriod } from './period.ts'
import { findSite, unwrapWhole, WORKED_COLUMNS, type WorkedRow } from './rows.ts'
import { isWantedOfficer, MAX_MISSED_MS, type ScheduleRow } from './schedule.ts'
import { findTold, isNewAt, type ReportScope, selectRows } from './scope.ts'

type Judgement = 'new' | 'told' | 'no concern'
/** By site, which payrolls have told of it lately, and from which day on. */
type FirstDays = Map<string | null, Map<string, string>>

/** What these hours are for this payroll, beside the others of the agency. */
export async function prepareJudgement(scope: ReportScope, rows: WorkedRow[]): Promise<(row: WorkedRow) => Judgement> {
  const { schedule, period } = scope
  const { told, days } = period
  const missedSince = Date.parse(findMissedSince(period))
  const others = await readOtherPayrolls(scope)
  // Of what was before its first mail, no mail has told anything.
  const firstDay = told ? (schedule.told_since ?? '') : days[0]
  const isEarly = ({ first_date }: WorkedRow) => first_date < firstDay
  const isDoubtful = (row: WorkedRow) => !wasToldBy(schedule, row) && (isEarly(row) || wasDue(scope, row))
  const firstDays: FirstDays = rows.some(isDoubtful) ? await readFirstDays(scope) : new Map()
  const hasEnded = (id: string) => !others.some((other) => keyOf(other) === id)
  const hasLost = (id: string, siteId: string | null) =>
    !others.some((other) => keyOf(other) === id && hasSite(other, siteId))
  /** Between the last mail of the payroll that had the site and the first of this one, which took it over. */
  const isGivenUp = (row: WorkedRow) => {
    const siteId = findSite(row)
    // The payrolls that had the site before, with the first day that each has told of it. Some have ended.
    const former = [...(firstDays.get(siteId) ?? [])].filter(([id]) => id !== keyOf(schedule) && hasLost(id, siteId))
    return (
      former.some(([, day]) => day <= row.first_date) &&
      !former.some(([id]) => row.told_by.includes(id)) &&
      !others.some((other) => other.site_ids?.length && hasSite(other, siteId))
    )
  }
  // What the owner reads of all sites concerns none of those who pay for some.
  const overviews = schedule.site_ids?.length ? others.filter((other) => !other.site_ids?.length).map(keyOf) : []
  return (row) => {
    if (wasToldBy(schedule, row)) return wasDue(scope, row) ? 'told' : 'new'
    const wasTold = row.told_by.some((id) => !overviews.includes(id))
    const tellers = others.filter((other) => !overviews.includes(keyOf(other)) && wasToldBy(other, row))
    const isTakenOver = !hadSite(scope, row)
    // Whoever has lost the site or the officer goes on with what it has told.
    const goesOn = (other: ScheduleRow) => hasLost(keyOf(other), findSite(row)) || !isWantedOfficer(other, row.user_id)
    if (isTakenOver && tellers.some(goesOn)) return 'no concern'
    // Of a payroll that has ended, this one goes on with what was told.
    if (told && isTakenOver && row.told_by.some(hasEnded)) return 'told'
    const isRecent = Date.parse(row.created_at) >= missedSince
    // Or the site or the officer has joined this payroll since, and was in none.
    if (isRecent && (isGivenUp(row) || (!wasTold && !isEarly(row)))) return 'new'
    if (!wasDue(scope, row)) return isEarly(row) ? 'no concern' : 'new'
    return tellers.length > 0 || !wasTold || isEarly(row) ? 'no concern' : 'told'
  }
}

/** Hours that came later may have been missed by all payrolls. */
export function findMissedSince({ due }: ReportPeriod): string {
  return new Date(due.getTime() - MAX_MISSED_MS).toISOString()
}

export function wasToldBy(payroll: ScheduleRow, row: WorkedRow): boolean {
  return row.told_by.includes(keyOf(payroll))
}

/** A copy that tells the last of a deleted site goes on for its report. */
function keyOf({ id, last_of }: ScheduleRow): string {
  return last_of ?? id
}

function hasSite({ site_ids }: ScheduleRow, siteId: string | null): boolean {
  return !site_ids?.length || (siteId !== null && site_ids.includes(siteId))
}

function wasDue(scope: ReportScope, row: WorkedRow): boolean {
  const { told } = scope.period
  if (!told) return false
  const siteId = findSite(row)
  if (findTold(scope, siteId)) return !isNewAt(scope, siteId, row)
  return row.first_date <= told.day && Date.parse(row.created_at) < Date.parse(told.at)
}

/** Whether the site was in this payroll when the hours came, so that it tells them beside whoever had the site too. */
function hadSite(scope: ReportScope, row: WorkedRow): boolean {
  const { site_ids: siteIds, created_at, told_before } = scope.schedule
  const { told } = scope.period
  const siteId = findSite(row)
  const cameAt = Date.parse(row.created_at)
  if (!told) return !siteIds?.length && cameAt >= Date.parse(created_at)
  if (Date.parse(findTold(scope, siteId)?.at ?? '') !== Date.parse(told.at)) return false
  // A month's mail may go out in the middle of the next.
  const isOfLastPeriod = cameAt < Date.parse(told.at)
  return !isOfLastPeriod || !siteIds?.length || told_before?.told_sites[siteId ?? ''] !== undefined
}

async function readOtherPayrolls(scope: ReportScope): Promise<ScheduleRow[]> {
  const payrolls = selectRows<ScheduleRow>(scope, 'scheduled_reports', '*').eq('report_type', 'payroll_report')
  return unwrap(await payrolls.eq('is_active', true).neq('id', scope.schedule.id))
}

async function readFirstDays(scope: ReportScope): Promise<FirstDays> {
  const rows = unwrapWhole(
    await selectRows<WorkedRow>(scope, 'time_logs', WORKED_COLUMNS)
      .neq('told_by', '{}')
      .gte('created_at', findMissedSince(scope.period))
      .order('first_date', { ascending: false }),
  )
  return new Map(
    [...groupBy(rows, findSite)].map(([siteId, own]) => [
      siteId,
      new Map(own.flatMap(({ told_by, first_date }) => told_by.map((id) => [id, first_date] as const))),
    ]),
  )
}
