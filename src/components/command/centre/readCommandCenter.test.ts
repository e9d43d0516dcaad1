import { beforeAll, expect, it } from 'vitest'
import {
  fetchAnalyticsSummary,
  fetchComplianceTrends,
  fetchGuardPerformance,
  fetchHoursTracking,
  fetchIncidentHeatmap,
  fetchPatrolDurationsBySite,
} from '../../../services/analyticsService'
import { fetchIncidents } from '../../../services/incidentService'
import { backend, signIn, trackRequests } from '../../../testing/backend'
import { findPerson, readRow } from '../../../testing/rows'
import { daysAgo, toUtcDate } from '../../../utils/calendarDays'
import { readCommandCenter } from './readCommandCenter'

let organizationId: string
let requestsForFew: unknown[]

/** A thousand officers with five reports and twenty entries each, at all sites of the agency. */
beforeAll(async () => {
  await signIn('admin')
  ;({ organizationId } = await findPerson('admin'))
  requestsForFew = await trackRequests(() => readCommandCenter(organizationId))
  for (const table of ['shift_reports', 'log_entries', 'shift_events']) await backend.sql(`delete from ${table}`)
  for (const statement of [
    `insert into auth.users (id, email) select gen_random_uuid(), 'crowd' || n || '@demo.test' from generate_series(1, 1000) n`,
    `insert into profiles (id, email, name) select id, email, email from auth.users where email like 'crowd%' on conflict do nothing`,
    `update profiles set organization_id = '${organizationId}', name = email where email like 'crowd%'`,
    `insert into guards (user_id, organization_id, status, shift_start_time)
     select id, '${organizationId}', 'ON_PATROL', now() from profiles where email like 'crowd%'
     on conflict (user_id) do update set status = 'ON_PATROL'`,
    // All entries fall into it, and officers are judged by the entries of reported shifts.
    `insert into shifts (user_id, organization_id, start_time)
     select id, '${organizationId}', now() - interval '60 hours' from profiles where email like 'crowd%'`,
    `insert into shift_reports (organization_id, guard_id, guard_name, site_id, site_name, status, date, duration_hours, compliance_score, created_at, shift_id)
     select s.organization_id, p.id, p.name, s.id, s.name, 'COMPLETED', current_date - n, 6 + random() * 4, 60 + random() * 40, now() - n * interval '20 hours', f.id
     from profiles p cross join generate_series(0, 4) n left join shifts f on f.user_id = p.id and n = 0
     join (select *, row_number() over () place, count(*) over () places from sites where organization_id = '${organizationId}') s
       on s.place = n % s.places + 1
     where p.email like 'crowd%'`,
    `insert into log_entries (organization_id, user_id, type, content, metadata, audience, timestamp)
     select '${organizationId}', id, case when n in (0, 19) then 'INCIDENT' else 'SCAN' end, 'x',
       jsonb_build_object('severity', (array['LOW', 'MEDIUM', 'HIGH', 'CRITICAL'])[abs(hashtext(email)) % 4 + 1]),
       'both', now() - n * interval '3 hours'
     from profiles, generate_series(0, 19) n where email like 'crowd%'`,
  ]) {
    await backend.sql(statement)
  }
})

it('tells the figures of a thousand officers as the database does, in as many requests as those of a few', async () => {
  expect(requestsForFew.length).toBeLessThanOrEqual(14)
  let figures: Awaited<ReturnType<typeof readCommandCenter>> | undefined
  const requests = await trackRequests(async () => {
    figures = await readCommandCenter(organizationId)
  })
  expect(requests).toHaveLength(requestsForFew.length)

  const stored = await readRow<Record<string, number>>(
    `with reports as (select * from shift_reports where organization_id = $1),
       entries as (select type from log_entries where organization_id = $1 and timestamp > now() - interval '1 day')
     select (select count(*) from guards where organization_id = $1 and status in ('ON_PATROL', 'INCIDENT'))::int guards,
       (select count(*) from entries where type = 'INCIDENT')::int incidents,
       (select count(*) from entries where type = 'SCAN')::int scans,
       (select sum(duration_hours) from reports where created_at > now() - interval '1 day')::float hours_today,
       (select count(*) from reports)::int shifts,
       (select avg(compliance_score) from reports)::float compliance,
       (select avg(duration_hours) from reports)::float duration`,
    [organizationId],
  )
  expect(stored).toMatchObject({ shifts: 5000, incidents: 1000 })
  expect(figures).toMatchObject({
    activeGuardsCount: stored.guards,
    incidentCount: stored.incidents,
    todayScans: stored.scans,
    todayHours: expect.closeTo(stored.hours_today ?? 0, 0),
    complianceRate: expect.closeTo(stored.compliance ?? 0, 1),
    avgShiftDuration: expect.closeTo(stored.duration ?? 0, 1),
  })
})

const OFFICER = 'guard_id "officerId", min(guard_name) "officerName"'
const SITE = 'site_id "siteId", min(site_name) "siteName"'
const HOURS = 'round(sum(duration_hours)::numeric, 2)'
const AVERAGE_HOURS = 'round(avg(duration_hours)::numeric, 2)'
const AVERAGE_SCORE = 'round(avg(compliance_score)::numeric, 1)'

/** Whether the day is over in every time zone: the screen leaves out the administrator's own. */
const isPast = ({ date }: { date: string }) => date < toUtcDate(daysAgo(1))

/** What the analytics screen shows, and the rows that hold the same. */
const ANALYTICS: [shown: string, read: () => Promise<unknown>, rows: string][] = [
  [
    'cards',
    async () => [await fetchAnalyticsSummary(30, organizationId)],
    `select count(*) "totalPatrols", ${AVERAGE_SCORE} "avgComplianceRate",
       (select count(*) from entries where type = 'INCIDENT') "totalIncidents", count(distinct guard_id) "activeGuards",
       (select count(*) from sites where organization_id = $1) "totalSites", ${AVERAGE_HOURS} "avgPatrolDuration"
     from reports`,
  ],
  [
    'compliance trend',
    async () =>
      (await fetchComplianceTrends(30, organizationId)).filter((day) => isPast(day) && day.totalCheckpoints > 0),
    `select date, ${AVERAGE_SCORE} "complianceRate", count(*) "totalCheckpoints",
       count(*) filter (where compliance_score >= 80) "compliantCheckpoints"
     from reports where date < current_date - 1 group by date`,
  ],
  [
    'patrol durations',
    () => fetchPatrolDurationsBySite(30, organizationId),
    `select ${SITE}, ${AVERAGE_HOURS} "avgDurationHours", count(*) "totalPatrols", min(duration_hours) "minDuration",
       max(duration_hours) "maxDuration"
     from reports group by site_id`,
  ],
  [
    'incident calendar',
    async () => (await fetchIncidentHeatmap(90, organizationId)).filter((day) => isPast(day) && day.count > 0),
    `select timestamp::date date, count(*) count, json_build_object(
         'low', count(*) filter (where metadata ->> 'severity' = 'LOW'),
         'medium', count(*) filter (where metadata ->> 'severity' = 'MEDIUM'),
         'high', count(*) filter (where metadata ->> 'severity' = 'HIGH'),
         'critical', count(*) filter (where metadata ->> 'severity' = 'CRITICAL')) severity
     from entries where type = 'INCIDENT' and timestamp::date < current_date - 1 group by 1`,
  ],
  [
    'scorecards',
    () => fetchGuardPerformance(30, organizationId),
    `select guard_id "guardId", min(guard_name) "guardName", count(*) "totalShifts", ${AVERAGE_SCORE} "avgComplianceScore",
       count(compliance_score) "ratedShifts",
       max(incidents) "totalIncidents", ${AVERAGE_HOURS} "avgPatrolDuration", max(scans) "checkpointsScanned",
       max(date) "lastActiveDate"
     from reports join (
       select user_id, count(*) filter (where type = 'INCIDENT') incidents, count(*) filter (where type = 'SCAN') scans
       from entries group by user_id) e on user_id = guard_id
     group by guard_id`,
  ],
  [
    'hours',
    async () => [await fetchHoursTracking(30, organizationId)],
    `select ${HOURS} "totalHours", count(*) "totalShifts", ${AVERAGE_HOURS} "avgShiftDuration",
       (select json_agg(o) from (
         select ${OFFICER}, ${HOURS} "totalHours", count(*) "shiftCount", ${AVERAGE_HOURS} "avgShiftDuration",
           max(date) "lastShiftDate", (select json_agg(s) from (
             select ${SITE}, ${HOURS} hours from reports r where r.guard_id = reports.guard_id group by site_id) s) sites
         from reports group by guard_id) o) "byOfficer",
       (select json_agg(s) from (
         select ${SITE}, ${HOURS} "totalHours", count(*) "shiftCount", ${AVERAGE_HOURS} "avgShiftDuration",
           (select json_agg(o) from (
             select ${OFFICER}, ${HOURS} hours from reports r where r.site_id = reports.site_id group by guard_id) o) officers
         from reports group by site_id) s) "bySite"
     from reports`,
  ],
]

/** Sorts each list by what its records begin with: an id or a date. */
function sortLists(value: unknown): unknown {
  if (Array.isArray(value)) {
    const firstOf = (record: object) => String(Object.values(record)[0])
    return value.map(sortLists).sort((one, other) => (firstOf(one as object) < firstOf(other as object) ? -1 : 1))
  }
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, sortLists(part)]))
}

/** Sums that were added up in another order may be rounded the other way. */
function allowRounding(value: unknown): unknown {
  if (typeof value === 'number') return Number.isInteger(value) ? value : expect.closeTo(value, 1)
  if (Array.isArray(value)) return value.map(allowRounding)
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, allowRounding(part)]))
}

it.each(ANALYTICS)('shows the %s of a thousand officers as the database has them', async (_, read, rows) => {
  const stored = await readRow<{ rows: unknown[] }>(
    `with reports as (select * from shift_reports where organization_id = $1),
       entries as (select * from log_entries where organization_id = $1)
     select json_agg(f) rows from (${rows}) f`,
    [organizationId],
  )
  expect(stored.rows.length).toBeGreaterThan(0)
  expect(sortLists(await read())).toEqual(allowRounding(sortLists(stored.rows)))
})

it('counts the incidents of a range right once the last page of the log is there', async () => {
  await backend.sql(`delete from log_entries where type = 'INCIDENT' and id not in (
    select id from log_entries where type = 'INCIDENT' order by timestamp desc, id limit 490)`)
  // Each also stands in its officer's shift.
  await backend.sql(`insert into shift_events (organization_id, shift_id, event_type, content, timestamp, metadata)
    select e.organization_id, s.id, 'INCIDENT', content, timestamp, e.metadata || jsonb_build_object('originalLogId', e.id)
    from log_entries e join shifts s using (user_id) where type = 'INCIDENT'`)
  const dateRange = { start: new Date(Date.now() - 30 * 86_400_000), end: new Date() }
  const seen = new Set<string>()
  let totalCount = 1
  while (seen.size < totalCount) {
    const page = await fetchIncidents(organizationId, { dateRange }, seen.size)
    for (const { id } of page.incidents) seen.add(id)
    totalCount = page.totalCount
    if (page.incidents.length === 0) break
  }
  expect([totalCount, seen.size]).toEqual([490, 490])
})
