import type { SupabaseClient } from '@supabase/supabase-js'
import type { ScheduleColumns } from '../../../../src/types/scheduledReport.ts'
import { splitIntoBatches } from '../../../../src/utils/batches.ts'
import { type ClientOfSite, isSameClient } from '../../../../src/utils/clientOfSite.ts'
import { findEntryMedia } from '../../../../src/utils/entryMedia.ts'
import { groupBy } from '../../../../src/utils/groupBy.ts'
import { isMistakenShift } from '../../../../src/utils/reports/mistakenShift.ts'
import { isSameMinute } from '../../../../src/utils/reports/reportDateTime.ts'
import { describeCorrection, UNFINISHED } from '../../../../src/utils/reports/reportState.ts'
import { describeUnrecordedEnd } from '../../../../src/utils/reports/unrecordedEnd.ts'
import { Refusal } from '../answers.ts'
import { unwrap } from '../clients.ts'
import { chooseTimeZone } from '../reportClock.ts'
import { type CorrectedRow, readTimes } from '../shiftRecord.ts'
import type { ReportPeriod, Told } from './period.ts'
import { round } from './words.ts'

const HOUR_MS = 3_600_000
/** A phone in a pocket sleeps from one round to the next. */
const SILENCE_MS = 2 * HOUR_MS
/** Longer lists make an address that gateways refuse. */
const MAX_IDS_PER_REQUEST = 100
/** Hours that have waited longer for a payroll were paid without one, and of a site that was away for longer nobody waits. */
const MAX_MISSED_MS = 62 * 24 * HOUR_MS
/** Some agencies never approve anything. */
const MAX_WAITING_MS = 92 * 24 * HOUR_MS
/** As in `supabase/config.toml`. */
const MAX_ROWS = 50_000

/** Its place in `told_sites`. */
export const ALL_SITES = ''

export interface ScheduleRow extends ScheduleColumns {
  last_of: string | null
  former_client: (ClientOfSite & { is_deleted: boolean }) | null
  told_day: string | null
  told_since: string | null
  told_at: string | null
  told_sites: Record<string, ToldSince>
  /** What was told before the last mail by the timer. */
  told_before: Pick<ScheduleRow, 'told_day' | 'told_at' | 'told_sites'> | null
  /** Of a payroll on request, when the last regular one went out. That one's corrections are to come in the next. */
  paid_at?: string | null
  created_at: string
}

/** What mails have told, and the first day of which they told anything. */
interface ToldSince extends Told {
  since: string
}

export interface Shift {
  officerId: string
  officer: string
  siteKey: string
  site: string
  /** As "2026-03-02". */
  day: string
  start: number | null
  end: number | null
  /** The site's, or the schedule's for a site without one. */
  timeZone: string
  /** Which rounds were missed or late. */
  rounds: string | null
  /** That, and what is said of times that another report may tell otherwise. */
  remark: string | null
  /** Its phone may bring more. */
  isUnfinished: boolean
  /** Its client was put right twice. */
  wasMoved: boolean
  hours: number
  compliance: number | null
  trust: number | null
  incidents: Incident[]
}

/** One that an earlier mail has told otherwise. */
export interface CorrectedShift extends Shift {
  before: Shift
}

export interface Incident {
  officerId: string
  officer: string
  site: string
  time: number
  timeZone: string
  severity: string
  category: string
  description: string
  actionTaken: string
  mediaCount: number
  isUploadPending: boolean
  isReviewed: boolean
  /** An earlier mail has told its shift without it. */
  isLate?: boolean
}

export interface OpenShift {
  officer: string
  site: string
  start: number
  timeZone: string
  hasEnded: boolean
  /** Of a phone that has been silent for hours. */
  lastHeard: number | null
  /** So far. */
  incidents: Incident[]
}

export interface WorkedTime {
  id: string
  officerId: string
  officer: string
  /** As "2026-03-02". */
  day: string
  start: number
  end: number
  timeZone: string
  /** Of times that an earlier report has told otherwise, what it lacked; less than nothing where it told too many. */
  hours: number
  /** What that one has told. */
  toldHours: number | null
  /** Of `hours`, those that wait for approval. */
  pendingHours: number
  /** Of hours that still waited for approval in an earlier report. */
  approvedHours: number
  status: string
  /** Of an end that nobody recorded, where it comes from. */
  unrecordedEnd: string | null
}

/**
 * Reads what the schedule asks for: its agency's records of the period, of its sites and officers. Everything is told once,
 * each shift with all that it holds. One that was still under way when its own mail was due, or waited on a phone, is in
 * the next, and so is an incident that came later than its shift's report. Of chosen sites, clients read only the shifts
 * for them.
 */
export function createReportSource(
  client: SupabaseClient,
  schedule: ScheduleRow,
  period: ReportPeriod,
  isForClients = true,
) {
  const { organization_id: organizationId, site_ids: siteIds, guard_ids: officerIds, former_client: former } = schedule
  const findLeft = (siteId: string | null) => schedule.left_sites.find((left) => left.site_id === siteId)
  const { days, lastDay, told } = period
  const due = period.due.toISOString()
  const usualZone = chooseTimeZone(schedule.timezone)
  /** Of what was before it, no mail has told anything. */
  const firstDay = schedule.told_since ?? ''
  const isNew = told ? `first_date.gt.${told.day},created_at.gte."${told.at}"` : `first_date.gte.${days[0]}`
  // Filtered here, because a long list of ids makes an address that gateways refuse.
  const isWanted = (officerId: string) => !officerIds?.length || officerIds.includes(officerId)
  const isWantedSite = (siteId: string | null) =>
    siteIds?.length ? siteId !== null && siteIds.includes(siteId) : !findLeft(siteId)
  /** Each site goes on where it stopped: it may have joined later, or been away by a slip. */
  const findTold = (siteId: string | null) => (told ? findToldSite(schedule, siteId ?? '', told) : null)
  const isNewAt = (
    siteId: string | null,
    { first_date, created_at, given_at }: Pick<ReportRow, 'first_date' | 'created_at'> & Partial<ReportRow>,
  ) => {
    const own = findTold(siteId)
    const cameAt = Date.parse(given_at ?? created_at)
    if (own) return first_date > own.day || cameAt >= Date.parse(own.at)
    // An evening's mail has told its own day, but not the night after it.
    const isOfNight = told && first_date >= told.day && cameAt >= Date.parse(told.at)
    return first_date >= days[0] || isOfNight === true
  }
  const toldIds = siteIds?.length ? siteIds : Object.keys(schedule.told_sites)
  const stops = told ? [told, ...toldIds.flatMap((id) => findTold(id) ?? [])] : []
  const inOrder = stops.toSorted((one, other) => Date.parse(one.at) - Date.parse(other.at))
  const [firstStop, lastStop] = [inOrder[0], inOrder.at(-1)]
  let hasLeftOut = false
  const isTold = (officerId: string, siteId: string | null, shift: ShiftClient | null) => {
    if (!isWanted(officerId) || !isWantedSite(siteId)) return false
    const isOfFormer = former !== null && !former.is_deleted
    const owner = former ?? shift?.sites ?? findLeft(siteId)
    // A site may get the name of its client later than its first shifts.
    if (!isOfFormer && (!isForClients || !siteIds?.length || !shift?.client_name || !owner)) return true
    const isTheirs = shift !== null && owner !== undefined && isSameClient(shift, owner)
    hasLeftOut ||= !isTheirs
    return isTheirs
  }

  let sharedNames: Promise<Set<string>> | undefined
  async function readSharedNames(): Promise<Set<string>> {
    const sites = unwrap(await client.from('sites').select('name').eq('organization_id', organizationId))
    const names: string[] = sites.map(({ name }) => name)
    return new Set(names.filter((name, index) => names.indexOf(name) !== index))
  }
  /** Two clients may each have a "Main Gate": the answer calls a shift's site so that no other can be meant. */
  async function prepareNames() {
    sharedNames ??= readSharedNames()
    const shared = await sharedNames
    return <Place extends { site_name: string | null }>(
      place: Place,
      shift: Pick<ClientOfSite, 'client_name'> | null,
    ): Place =>
      shift?.client_name && shared.has(place.site_name ?? '')
        ? { ...place, site_name: `${place.site_name}, ${shift.client_name}` }
        : place
  }

  let shifts: Promise<Shift[]> | undefined
  function readShifts(): Promise<Shift[]> {
    shifts ??= readNewShifts()
    return shifts
  }

  async function readNewShifts(): Promise<Shift[]> {
    const rows = unwrapWhole(
      await client
        .from('shift_reports')
        .select(
          `${SHIFT_COLUMNS}, earlier_times, shifts(${CLIENT_COLUMNS}, is_unheard, log_entries(${INCIDENT_COLUMNS}))`,
        )
        .eq('organization_id', organizationId)
        .lte('first_date', lastDay)
        .lt('created_at', due)
        .or(
          firstStop
            ? `first_date.gt.${firstStop.day},created_at.gte."${firstStop.at}",given_at.gte."${firstStop.at}"`
            : isNew,
        )
        .eq('shifts.log_entries.type', 'INCIDENT')
        .neq('shifts.log_entries.audience', 'internal')
        .order('date')
        .order('shift_start_time')
        .overrideTypes<(ShiftRow & ChangedRow)[], { merge: false }>(),
    )
    // What is corrected while the mail is on its way, the next one tells as a correction.
    const nameSite = await prepareNames()
    return rows
      .filter((row) => isNewAt(row.site_id, row) && isTold(row.guard_id, row.site_id, row.shifts))
      .map((row) => toShift(nameSite(leaveLateIncidents(readShiftAt(row, due), period.due), row.shifts), usualZone))
      .filter((shift) => !isMistakenShift(shift.start, shift.end) || shift.incidents.length > 0)
  }

  /** Shifts of earlier mails whose times, compliance or missed rounds have changed since the last one. */
  async function readCorrections(): Promise<CorrectedShift[]> {
    if (!told || !firstStop || !lastStop) return []
    const rows = unwrapWhole(
      await client
        .from('shift_reports')
        .select(`${SHIFT_COLUMNS}, earlier_times, shifts(${CLIENT_COLUMNS}, is_unheard)`)
        .eq('organization_id', organizationId)
        .lte('first_date', lastStop.day)
        .lt('created_at', lastStop.at)
        .gte('updated_at', firstStop.at)
        .neq('earlier_times', '[]')
        .order('shift_start_time')
        .overrideTypes<(ShiftRow & ChangedRow)[], { merge: false }>(),
    )
    const nameSite = await prepareNames()
    return rows.flatMap((row) => {
      const own = findTold(row.site_id)
      if (!own || row.first_date < own.since || isNewAt(row.site_id, row)) return []
      const before = toShift(readShiftAt(row, own.at), usualZone)
      const shift = toShift(nameSite(readShiftAt(row, due), row.shifts), usualZone)
      const isSame =
        isSameMinute(shift.start, before.start) &&
        isSameMinute(shift.end, before.end) &&
        shift.compliance === before.compliance &&
        shift.rounds === before.rounds
      return !isSame && isTold(row.guard_id, row.site_id, row.shifts) ? [{ ...shift, before }] : []
    })
  }

  async function readIncidents(): Promise<Incident[]> {
    const [shifts, late] = await Promise.all([readShifts(), readLateIncidents()])
    return [...shifts.flatMap(({ incidents }) => incidents), ...late].sort((one, other) => one.time - other.time)
  }

  /** Those of shifts that were told before, and those that belong to no shift. */
  async function readLateIncidents(): Promise<Incident[]> {
    const rows = unwrapWhole(
      await client
        .from('log_entries')
        .select(
          `${INCIDENT_COLUMNS}, user_id, site_id, profiles!user_id(name), sites!site_id(name, timezone), shifts(${CLIENT_COLUMNS}, shift_reports(${SHIFT_COLUMNS}))`,
        )
        .eq('organization_id', organizationId)
        .eq('type', 'INCIDENT')
        .neq('audience', 'internal')
        .gte('created_at', firstStop?.at ?? period.start.toISOString())
        .lt('created_at', due)
        .overrideTypes<LateIncidentRow[], { merge: false }>(),
    )
    const nameSite = await prepareNames()
    const isLateAt = (siteId: string | null, time: string) => {
      const own = findTold(siteId) ?? told
      return !own || Date.parse(time) >= Date.parse(own.at)
    }
    return rows.flatMap((row) => {
      const [report] = row.shifts?.shift_reports ?? []
      if (!isLateAt(report?.site_id ?? row.site_id, row.created_at)) return []
      if (!row.shifts) {
        const place = {
          guard_name: row.profiles?.name ?? null,
          site_name: row.sites?.name ?? null,
          timezone: row.sites?.timezone ?? null,
        }
        return isTold(row.user_id, row.site_id, null) ? [toIncident(row, row.user_id, place, usualZone)] : []
      }
      if (!told || !report || isNewAt(report.site_id, report)) return []
      const incident = toIncident(row, report.guard_id, nameSite(report, row.shifts), usualZone)
      // Of a site that has joined since, no mail has told the shift.
      const isLate = findTold(report.site_id) !== null
      return isTold(report.guard_id, report.site_id, row.shifts) ? [{ ...incident, isLate }] : []
    })
  }

  /** The names of chosen sites that none of the shifts was at: whoever pays for them looks for them. */
  async function readQuietSites(shifts: Shift[]): Promise<string[]> {
    const ids = (siteIds ?? []).filter((id) => !shifts.some(({ siteKey }) => siteKey === id))
    const answers = splitIntoBatches(ids, MAX_IDS_PER_REQUEST).map((batch) =>
      client
        .from('sites')
        .select('site_name:name, client_name')
        .eq('organization_id', organizationId)
        .in('id', batch)
        .order('name'),
    )
    const [nameSite, sites] = await Promise.all([prepareNames(), Promise.all(answers)])
    return sites.flatMap(unwrap).map((site) => nameSite(site, site).site_name)
  }

  /** Shifts of these days that had no report yet, or no hours, and so are in a later mail. All are paid, for whichever client. */
  async function readOpenShifts(isForPayroll = false): Promise<OpenShift[]> {
    // Both follow the end of a shift within minutes, and one that was begun by mistake has none.
    const lately = new Date(period.due.getTime() - 24 * HOUR_MS).toISOString()
    const rows = unwrapWhole(
      await client
        .from('shifts')
        .select(
          `id, user_id, officer_name, site_id:original_site_id, site_name, timezone, start_time, end_time, ${CLIENT_COLUMNS}, shift_reports(created_at), time_logs(created_at), log_entries(${INCIDENT_COLUMNS})`,
        )
        .eq('organization_id', organizationId)
        .lt('start_time', isForPayroll ? period.expectedUntil.toISOString() : due)
        .or(`end_time.is.null,end_time.gte."${lately}"`)
        .eq('log_entries.type', 'INCIDENT')
        .neq('log_entries.audience', 'internal')
        .lt('log_entries.created_at', due)
        .overrideTypes<OpenShiftRow[], { merge: false }>(),
    )
    // A mail that tells of the morning, too, may not leave out what the relief has reported by now, nor who is there besides.
    const isOfNight = ({ start_time: start }: OpenShiftRow) => Date.parse(start) < period.expectedUntil.getTime()
    const news = lastDay === days.at(-1) ? [] : rows.filter((row) => !isOfNight(row) && row.log_entries.length > 0)
    const isExpected = (row: OpenShiftRow) => isOfNight(row) || news.some(({ site_id }) => site_id === row.site_id)
    const open = rows.filter(
      (row) =>
        isExpected(row) &&
        (isForPayroll ? isWanted(row.user_id) && isWantedSite(row.site_id) : isTold(row.user_id, row.site_id, row)) &&
        !isMistakenShift(Date.parse(row.start_time), row.end_time === null ? null : Date.parse(row.end_time)) &&
        !(isForPayroll ? [row.time_logs] : row.shift_reports).some(
          (record) => record && Date.parse(record.created_at) < period.due.getTime(),
        ),
    )
    const [nameSite, silences] = await Promise.all([prepareNames(), readSilences()])
    return open.map((row) => {
      const place = { ...nameSite(row, row), guard_name: row.officer_name }
      return {
        officer: row.officer_name || 'Unknown Officer',
        site: place.site_name || 'Unknown Site',
        start: Date.parse(row.start_time),
        timeZone: chooseTimeZone(row.timezone, usualZone),
        hasEnded: row.end_time !== null && Date.parse(row.end_time) < period.due.getTime(),
        lastHeard: silences.get(row.id) ?? null,
        incidents: row.log_entries.map((incident) => toIncident(incident, row.user_id, place, usualZone)),
      }
    })
  }

  /** By the shift: nobody can say that these officers are still there. */
  async function readSilences(): Promise<Map<string, number>> {
    const guards = client.from('guards').select('shift_id, updated_at').eq('organization_id', organizationId)
    const since = new Date(period.due.getTime() - SILENCE_MS).toISOString()
    const silent = unwrap(await guards.neq('status', 'OFF_DUTY').lt('updated_at', since))
    return new Map(silent.map(({ shift_id, updated_at }) => [shift_id, Date.parse(updated_at)]))
  }

  async function hasNews(): Promise<boolean> {
    if (schedule.report_type === 'payroll_report') {
      return (await readWorkedTimes()).some(({ hours, approvedHours }) => hours !== 0 || approvedHours !== 0)
    }
    const news = await Promise.all([readShifts(), readCorrections(), readIncidents()])
    return news.some(({ length }) => length > 0)
  }

  /** Whoever was told of hours learns what becomes of them, also where their site has gone to another payroll since. */
  const isOwn = (row: WorkedRow) => {
    const siteId = findSite(row)
    const hasGone = !schedule.last_of && wasToldBy(schedule, row) && !findLeft(siteId)
    return isWanted(row.user_id) && (isWantedSite(siteId) || hasGone)
  }

  const selectHours = () => client.from('time_logs').select(WORKED_COLUMNS).eq('organization_id', organizationId)

  const missedSince = new Date(period.due.getTime() - MAX_MISSED_MS).toISOString()
  const wasDue = (row: WorkedRow) =>
    told !== null &&
    (findTold(findSite(row))
      ? !isNewAt(findSite(row), row)
      : row.first_date <= told.day && Date.parse(row.created_at) < Date.parse(told.at))

  /** Whether the site was in this payroll when the hours came, so that it tells them beside whoever had the site too. */
  const hadSite = (row: WorkedRow): boolean => {
    const siteId = findSite(row)
    const cameAt = Date.parse(row.created_at)
    if (!told) return !siteIds?.length && cameAt >= Date.parse(schedule.created_at)
    if (Date.parse(findTold(siteId)?.at ?? '') !== Date.parse(told.at)) return false
    // A month's mail may go out in the middle of the next.
    const isOfLastPeriod = cameAt < Date.parse(told.at)
    return !isOfLastPeriod || !siteIds?.length || schedule.told_before?.told_sites[siteId ?? ''] !== undefined
  }

  /** What these hours are for this payroll, beside the others of the agency. */
  async function prepareJudgement(rows: WorkedRow[]): Promise<(row: WorkedRow) => 'new' | 'told' | 'no concern'> {
    const payrolls = client.from('scheduled_reports').select('*').eq('organization_id', organizationId)
    const others: ScheduleRow[] = unwrap(
      await payrolls.eq('report_type', 'payroll_report').eq('is_active', true).neq('id', schedule.id),
    )
    const isEarly = ({ first_date }: WorkedRow) => first_date < (told ? firstDay : days[0])
    const isDoubtful = (row: WorkedRow) => !wasToldBy(schedule, row) && (isEarly(row) || wasDue(row))
    const firstDays = rows.some(isDoubtful) ? await readFirstDays() : new Map<string | null, Map<string, string>>()
    const hasLost = (id: string, siteId: string | null) =>
      !others.some((other) => keyOf(other) === id && hasSite(other, siteId))
    /** The payrolls that had the site before, with the first day that each has told of it. Some have ended. */
    const listFormer = (siteId: string | null) =>
      [...(firstDays.get(siteId) ?? [])].filter(([id]) => id !== keyOf(schedule) && hasLost(id, siteId))
    // What the owner reads of all sites concerns none of those who pay for some.
    const overviews = siteIds?.length ? others.filter((other) => !other.site_ids?.length).map(keyOf) : []
    return (row) => {
      if (wasToldBy(schedule, row)) return wasDue(row) ? 'told' : 'new'
      const wasTold = row.told_by.some((id) => !overviews.includes(id))
      const siteId = findSite(row)
      const tellers = others.filter((other) => !overviews.includes(keyOf(other)) && wasToldBy(other, row))
      const isTakenOver = !hadSite(row)
      if (isTakenOver && tellers.some((other) => hasLost(keyOf(other), siteId))) return 'no concern'
      // Of a payroll that has ended, this one goes on with what was told.
      const hasEnded = (id: string) => !others.some((other) => keyOf(other) === id)
      if (told && isTakenOver && row.told_by.some(hasEnded)) return 'told'
      if (Date.parse(row.created_at) >= Date.parse(missedSince)) {
        const former = listFormer(siteId)
        // Between the last mail of the payroll that had the site and the first of this one, which took it over.
        const isGivenUp =
          former.some(([, day]) => day <= row.first_date) &&
          !former.some(([id]) => row.told_by.includes(id)) &&
          !others.some((other) => other.site_ids?.length && hasSite(other, siteId))
        // Or the site or the officer has joined this payroll since, and was in none.
        if (isGivenUp || (!wasTold && !isEarly(row))) return 'new'
      }
      if (!wasDue(row)) return isEarly(row) ? 'no concern' : 'new'
      return tellers.length > 0 || !wasTold || isEarly(row) ? 'no concern' : 'told'
    }
  }

  /** By site, which payrolls have told of it lately, and from which day on. */
  async function readFirstDays(): Promise<Map<string | null, Map<string, string>>> {
    const rows = unwrapWhole(
      await selectHours()
        .neq('told_by', '{}')
        .gte('created_at', missedSince)
        .order('first_date', { ascending: false })
        .overrideTypes<WorkedRow[], { merge: false }>(),
    )
    return new Map(
      [...groupBy(rows, findSite)].map(([siteId, own]) => [
        siteId,
        new Map(own.flatMap(({ told_by, first_date }) => told_by.map((id) => [id, first_date] as const))),
      ]),
    )
  }

  async function readWorkedTimes(): Promise<WorkedTime[]> {
    // What the payroll before this one has left out may have been told by others.
    const isJoining = !told || siteIds?.some((id) => !findTold(id))
    const isRecent = `created_at.gte."${missedSince}"`
    const isMissed = isJoining ? isRecent : `and(told_by.eq.{},${isRecent})`
    const rows = unwrapWhole(
      await selectHours()
        .not('end_time', 'is', null)
        .lte('first_date', lastDay)
        .lt('created_at', due)
        .or([isNew, isMissed, firstStop && `updated_at.gte."${firstStop.at}"`].filter(Boolean).join())
        .order('start_time')
        .overrideTypes<WorkedRow[], { merge: false }>(),
    )
    const wanted = rows.filter(isOwn)
    const [names, judge] = await Promise.all([readNames(wanted), prepareJudgement(wanted)])
    return wanted.flatMap((row): WorkedTime[] => {
      const judgement = judge(row)
      if (judgement === 'no concern') return []
      const paidAt = schedule.paid_at
      const wasPaid = paidAt && wasToldBy(schedule, row) && Date.parse(row.created_at) < Date.parse(paidAt)
      const now = readAt(row, wasPaid ? paidAt : due)
      const time = toWorkedTime(now, names.get(row.user_id), usualZone)
      const waitingHours = countWaitingHours(now)
      if (judgement === 'new' || !told) {
        return [{ ...time, toldHours: null, pendingHours: waitingHours, approvedHours: 0 }]
      }
      const before = readAt(row, told.at)
      const toldHours = countHours(before)
      // Of the hours as they are written: readers add them up.
      const isSameMinute = Math.abs(time.hours - toldHours) < 1 / 60
      // Whoever takes a correction back types the minute, not the second.
      const hours = isSameMinute ? 0 : round(round(time.hours) - round(toldHours))
      const isApproved = now.status !== 'PENDING' || now.approved_hours > before.approved_hours
      // As they were told: readers add up what is approved, and the change stands in the list besides.
      const approvedHours = isApproved ? countWaitingHours(before) : 0
      const pendingHours = round(waitingHours - countWaitingHours(before) + approvedHours)
      return [{ ...time, hours, toldHours, pendingHours, approvedHours }]
    })
  }

  /** Hours of each officer that an earlier report has told as waiting, and that nobody has approved since. */
  async function readStillWaiting(): Promise<{ officer: string; hours: number }[]> {
    if (!told) return []
    const since = new Date(period.due.getTime() - MAX_WAITING_MS).toISOString()
    const rows = unwrapWhole(
      await selectHours()
        .eq('status', 'PENDING')
        .neq('told_by', '{}')
        .not('end_time', 'is', null)
        .lte('first_date', told.day)
        .gte('created_at', since)
        .lt('created_at', told.at)
        .overrideTypes<WorkedRow[], { merge: false }>(),
    )
    const own = rows.filter(isOwn)
    const judge = await prepareJudgement(own)
    const wanted = own.filter((row) => judge(row) === 'told')
    const names = await readNames(wanted)
    return [...groupBy(wanted, ({ user_id }) => user_id)].flatMap(([id, own]) => {
      const hours = own.reduce((sum, row) => {
        const before = readAt(row, told.at)
        // Where some were approved since, the mail tells the rest.
        return row.approved_hours > before.approved_hours ? sum : sum + countWaitingHours(before)
      }, 0)
      return hours > 0 ? [{ officer: names.get(id) || 'Former Officer', hours: round(hours) }] : []
    })
  }

  /** Of people who have left, as they were called here: their last hours must be paid. */
  async function readNames(times: WorkedRow[]): Promise<Map<string, string | null>> {
    const members = unwrapWhole<{ id: string; name: string | null; email: string | null }>(
      await client.from('profiles').select('id, name, email').eq('organization_id', organizationId),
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

  return {
    readShifts,
    readCorrections,
    readIncidents,
    readWorkedTimes,
    readStillWaiting,
    readQuietSites,
    readOpenShifts,
    hasNews,
    /** Whether what was read so far lacks shifts for another client. */
    hasLeftOut: () => hasLeftOut,
  }
}

/** What the mails before this one have told of the site; null where it has joined since. */
export function findToldSite({ told_sites }: ScheduleRow, siteId: string, told: Told): ToldSince | null {
  const isRecent = ({ at }: Told) => Date.parse(told.at) - Date.parse(at) < MAX_MISSED_MS
  // The report may have had all sites in between.
  const stops = [told_sites[siteId], told_sites[ALL_SITES]].flatMap((stop) => (stop && isRecent(stop) ? stop : []))
  const [last] = stops.toSorted((one, other) => Date.parse(other.at) - Date.parse(one.at))
  const [since = ''] = stops.map((stop) => stop.since).sort()
  return last ? { ...last, since } : null
}

/** A copy that tells the last of a deleted site goes on for its report. */
const keyOf = ({ id, last_of }: ScheduleRow) => last_of ?? id
const wasToldBy = (payroll: ScheduleRow, row: WorkedRow) => row.told_by.includes(keyOf(payroll))
const hasSite = ({ site_ids }: ScheduleRow, siteId: string | null) =>
  !site_ids?.length || (siteId !== null && site_ids.includes(siteId))

export type ReportSource = ReturnType<typeof createReportSource>

const SHIFT_COLUMNS =
  'guard_id, guard_name, site_id, site_name, timezone, date, first_date, created_at, given_at, is_given_again, shift_start_time, shift_end_time, corrected_at, original_shift_start_time, original_shift_end_time, duration_hours, compliance_score, verification_confidence, is_plain, rounds_remark'
const WORKED_COLUMNS =
  'id, user_id, date, first_date, told_by, start_time, end_time, status, approved_hours, metadata, earlier_times, created_at, shifts(officer_name, original_site_id, timezone, shift_reports(site_id))'
const CLIENT_COLUMNS = 'client_id, client_name, sites!site_id(client_id, client_name)'
const INCIDENT_COLUMNS = 'timestamp, created_at, content, severity, metadata'

interface ReportRow extends CorrectedRow {
  guard_id: string
  guard_name: string | null
  site_id: string | null
  site_name: string | null
  timezone: string | null
  date: string
  /** Before a correction. */
  first_date: string
  created_at: string
  /** When its client was set right, after the report. */
  given_at: string | null
  is_given_again: boolean | null
  duration_hours: number | null
  compliance_score: number | null
  verification_confidence: number | null
  is_plain: boolean | null
  rounds_remark: string | null
}

/** Whom a shift was for, and whose its site is now. */
interface ShiftClient extends ClientOfSite {
  sites: ClientOfSite | null
}

interface ShiftRow extends ReportRow {
  shifts:
    | (ShiftClient & {
        is_unheard: boolean | null
        log_entries?: IncidentRow[]
      })
    | null
}

interface OpenShiftRow extends ShiftClient {
  id: string
  user_id: string
  officer_name: string | null
  site_id: string | null
  site_name: string | null
  timezone: string | null
  start_time: string
  end_time: string | null
  shift_reports: { created_at: string }[]
  time_logs: { created_at: string } | null
  log_entries: IncidentRow[]
}

interface IncidentRow {
  timestamp: string
  created_at: string
  content: string
  severity: string | null
  metadata: Record<string, unknown> | null
}

interface LateIncidentRow extends IncidentRow {
  user_id: string
  site_id: string | null
  profiles: { name: string | null } | null
  sites: { name: string; timezone: string | null } | null
  shifts: (ShiftClient & { shift_reports: ReportRow[] }) | null
}

interface ChangedRow {
  /** Each with what held until then. */
  earlier_times: { until: string }[]
}

interface WorkedRow extends ChangedRow {
  id: string
  user_id: string
  start_time: string
  end_time: string | null
  date: string
  first_date: string
  /** The payrolls that have told them. */
  told_by: string[]
  created_at: string
  status: string
  approved_hours: number
  metadata: Record<string, unknown> | null
  shifts: {
    officer_name: string | null
    original_site_id: string | null
    timezone: string | null
    shift_reports: { site_id: string | null }[]
  } | null
}

/** The API cuts longer answers without a word, and whose hours are left out is not paid. */
function unwrapWhole<Row>(answer: Parameters<typeof unwrap<Row[]>>[0]): Row[] {
  const rows = unwrap(answer)
  if (rows.length < MAX_ROWS) return rows
  throw new Refusal(400, 'There is too much for one report. Let it go out more often, or choose some of the sites.')
}

/** Only its reports still know a deleted site, whose last hours must be paid. */
function findSite({ shifts }: WorkedRow): string | null {
  return shifts?.original_site_id ?? shifts?.shift_reports[0]?.site_id ?? null
}

/** What a phone brings while the mail is on its way is told by the next one; this one says that something may be missing. */
function leaveLateIncidents(row: ShiftRow, due: Date): ShiftRow {
  if (!row.shifts?.log_entries) return row
  const inTime = row.shifts.log_entries.filter(({ created_at }) => Date.parse(created_at) < due.getTime())
  const is_unheard = row.shifts.is_unheard || inTime.length < row.shifts.log_entries.length
  return { ...row, shifts: { ...row.shifts, log_entries: inTime, is_unheard } }
}

function toShift(row: ShiftRow, usualZone: string): Shift {
  const timeZone = chooseTimeZone(row.timezone, usualZone)
  const times = readTimes(row)
  const { shiftStartTime: start = null, shiftEndTime: end = null } = times
  const hasTimes = start !== null && end !== null && end > start
  const hours = hasTimes ? (end - start) / HOUR_MS : (row.duration_hours ?? 0)
  const isUnfinished = row.shifts?.is_unheard === true
  return {
    officerId: row.guard_id,
    officer: row.guard_name || 'Unknown Officer',
    siteKey: row.site_id ?? row.site_name ?? '',
    site: row.site_name || 'Unknown Site',
    day: row.date,
    start,
    end,
    timeZone,
    isUnfinished,
    wasMoved: row.is_given_again === true,
    rounds: row.rounds_remark,
    remark:
      [describeCorrection(times, timeZone), row.rounds_remark, isUnfinished && UNFINISHED].filter(Boolean).join('\n') ||
      null,
    hours,
    compliance: row.compliance_score,
    trust: row.verification_confidence,
    incidents: row.shifts?.log_entries?.map((incident) => toIncident(incident, row.guard_id, row, timeZone)) ?? [],
  }
}

function toIncident(
  { metadata, ...row }: IncidentRow,
  officerId: string,
  place: Pick<ReportRow, 'guard_name' | 'site_name' | 'timezone'>,
  usualZone: string,
): Incident {
  const read = (key: string) => (typeof metadata?.[key] === 'string' ? metadata[key] : '')
  return {
    officerId,
    officer: place.guard_name || read('guardName') || 'Unknown Officer',
    site: place.site_name || read('siteName') || 'Unknown Site',
    time: Date.parse(row.timestamp),
    timeZone: chooseTimeZone(place.timezone, usualZone),
    severity: readSeverity({ metadata, ...row }),
    category: read('category') || 'OTHER',
    description: read('description') || row.content,
    actionTaken: read('actionTaken'),
    mediaCount: findEntryMedia({ ...row, type: 'INCIDENT', metadata }).length,
    isUploadPending: metadata?.isUploadPending === true,
    isReviewed: metadata?.reviewed === true,
  }
}

function readSeverity({ severity, metadata }: IncidentRow): string {
  const told = severity || metadata?.severity
  return typeof told === 'string' && told ? told.toUpperCase() : 'LOW'
}

/** As it was at a moment. */
function readAt<Row extends ChangedRow>(row: Row, moment: string): Row {
  return { ...row, ...row.earlier_times.find(({ until }) => Date.parse(until) >= Date.parse(moment)) }
}

function readShiftAt(row: ShiftRow & ChangedRow, moment: string): ShiftRow {
  const wasCorrected = row.corrected_at !== null && Date.parse(row.corrected_at) < Date.parse(moment)
  return { ...readAt(row, moment), corrected_at: wasCorrected ? row.corrected_at : null }
}

function countHours({ start_time: start, end_time: end }: WorkedRow): number {
  return Math.max(0, Date.parse(end ?? start) - Date.parse(start)) / HOUR_MS
}

function countWaitingHours(row: WorkedRow): number {
  return row.status === 'PENDING' ? round(round(countHours(row)) - round(row.approved_hours)) : 0
}

function toWorkedTime(row: WorkedRow, name: string | null | undefined, usualZone: string) {
  return {
    id: row.id,
    officerId: row.user_id,
    officer: name || 'Former Officer',
    day: row.date,
    start: Date.parse(row.start_time),
    end: Date.parse(row.end_time ?? row.start_time),
    hours: countHours(row),
    timeZone: chooseTimeZone(row.shifts?.timezone, usualZone),
    status: row.status,
    unrecordedEnd: describeUnrecordedEnd(row),
  }
}
