import { expect, it } from 'vitest'
import { fetchAnalyticsSummary, fetchGuardPerformance, fetchHoursTracking } from '../../../services/analyticsService'
import { backend, signIn, trackRequests } from '../../../testing/backend'
import { findPerson, readRow } from '../../../testing/rows'
import { readCommandCenter } from './readCommandCenter'

it('tells the figures of a thousand officers as the database does, in as many requests as those of a few', async () => {
  await signIn('admin')
  const { organizationId } = await findPerson('admin')
  const requestsForFew = await trackRequests(() => readCommandCenter(organizationId))
  expect(requestsForFew.length).toBeLessThanOrEqual(14)

  for (const table of ['shift_reports', 'log_entries', 'shift_events']) await backend.sql(`delete from ${table}`)
  for (const statement of [
    `insert into auth.users (id, email) select gen_random_uuid(), 'crowd' || n || '@demo.test' from generate_series(1, 1000) n`,
    `insert into profiles (id, email, name) select id, email, email from auth.users where email like 'crowd%' on conflict do nothing`,
    `update profiles set organization_id = '${organizationId}' where email like 'crowd%'`,
    `insert into guards (user_id, organization_id, status, shift_start_time)
     select id, '${organizationId}', 'ON_PATROL', now() from profiles where email like 'crowd%'
     on conflict (user_id) do update set status = 'ON_PATROL'`,
    `insert into shift_reports (organization_id, guard_id, guard_name, status, date, duration_hours, compliance_score, created_at)
     select '${organizationId}', id, name, 'COMPLETED', current_date - n, 6 + random() * 4, 60 + random() * 40, now() - n * interval '20 hours'
     from profiles, generate_series(0, 4) n where email like 'crowd%'`,
    `insert into log_entries (organization_id, user_id, type, content, audience, timestamp)
     select '${organizationId}', id, case when n % 10 = 0 then 'INCIDENT' else 'SCAN' end, 'x', 'both', now() - n * interval '3 hours'
     from profiles, generate_series(0, 19) n where email like 'crowd%'`,
  ]) {
    await backend.sql(statement)
  }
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
       (select sum(duration_hours) from reports)::float hours,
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
  const summary = await fetchAnalyticsSummary(30, organizationId)
  expect(summary).toMatchObject({ totalPatrols: 5000, totalIncidents: 2000, activeGuards: 1000 })
  const { totalHours, byOfficer } = await fetchHoursTracking(30, organizationId)
  expect([totalHours, byOfficer.length]).toEqual([expect.closeTo(stored.hours ?? 0, 1), 1000])
  const officers = await fetchGuardPerformance(30, organizationId)
  const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)
  expect(sum(officers.map(({ checkpointsScanned }) => checkpointsScanned))).toBe(18_000)
})
