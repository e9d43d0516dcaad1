import { expect, it } from 'vitest'
import { backend, interceptRequests, signIn } from '../testing/backend'
import { addSite, findPerson, readRow } from '../testing/rows'
import { generateSiteReportSummary } from './siteReportService'

const officer = await findPerson('officer')
await signIn('admin')
const [start, end] = [new Date(2026, 2, 1), new Date(2026, 2, 31, 23, 59, 59, 999)]
const report = (siteId: string) => generateSiteReportSummary(siteId, start, end, officer.organizationId)

it('tells a whole busy month, without chats and internal notes', async () => {
  const siteId = await addSite(officer.organizationId, 'Terminal')
  // Somebody began at the wrong site, and saw it.
  await backend.sql(
    `insert into shift_reports (organization_id, guard_id, site_id, status, date, shift_start_time, shift_end_time)
     values ($1, gen_random_uuid(), $2, 'COMPLETED', '2026-03-05', '2026-03-05T12:00Z', '2026-03-05T12:00:02Z')`,
    [officer.organizationId, siteId],
  )
  expect(await report(siteId)).toBeNull()
  await backend.sql(
    `insert into shift_reports (organization_id, guard_id, guard_name, site_id, site_name, status, date, duration_hours,
       shift_start_time, shift_end_time)
     select $1, $2, 'Marcus Reed', $3, 'Terminal', 'INCIDENT_REVIEW', date '2026-03-01' + n / 18, 1,
       $4::timestamptz + n * interval '1 hour', $4::timestamptz + (n + 1) * interval '1 hour'
     from generate_series(0, 500) n`,
    [officer.organizationId, officer.id, siteId, start.toISOString()],
  )
  await backend.sql(
    `insert into log_entries (organization_id, user_id, site_id, type, content, audience, "timestamp")
     select $1, $2, $3, case n when 0 then 'CHAT' else 'SCAN' end, '', case n when 1 then 'internal' else 'both' end,
       $4::timestamptz + n * interval '1 minute'
     from generate_series(0, 2002) n`,
    [officer.organizationId, officer.id, siteId, start.toISOString()],
  )
  expect(await report(siteId)).toMatchObject({
    siteName: 'Terminal',
    totalShifts: 501,
    totalHours: 501,
    totalScans: 2001,
    totalIncidents: 501,
    coverageAnalysis: { hasGaps: false, hasOverlaps: false },
  })

  await backend.sql(
    `insert into shift_reports (organization_id, guard_id, site_id, status, date, shift_start_time, shift_end_time)
     values ($1, $2, $3, 'COMPLETED', '2026-04-02', '2026-04-02T12:00Z', '2026-04-02T20:00Z')`,
    [officer.organizationId, officer.id, siteId],
  )
  const april = await generateSiteReportSummary(siteId, new Date(2026, 3, 1), new Date(2026, 3, 30))
  expect(april?.coverageAnalysis.coverageGaps, 'over the first day').toHaveLength(1)
  expect((await report(siteId))?.coverageAnalysis.coverageGaps, 'over the last days').toHaveLength(1)

  interceptRequests(({ url }) =>
    url.pathname.endsWith('log_entries') ? Response.json({}, { status: 400 }) : undefined,
  )
  const broken = await report(siteId)
  expect(broken).toMatchObject({ totalShifts: 501, fieldEvents: [] })
  expect(broken?.incompleteShiftWarnings[0]).toMatch(/may be missing/)
})

it('tells one client of the own shifts, whole nights, and of those under way', async () => {
  const colleague = await readRow<{ id: string }>("select id from profiles where email = 'elena.torres@demo.test'")
  const { id: siteId } = await readRow<{ id: string }>(
    `insert into sites (organization_id, name, client_name, timezone) values ($1, 'Pier', 'Harbor', 'Asia/Tokyo')
     returning id`,
    [officer.organizationId],
  )
  const work = async (guardId: string, hour: string, entries: string[], isOver = true) => {
    const shift = await readRow<{ id: string; start: string }>(
      `insert into shifts (user_id, site_id, start_time, end_time, status) values ($1, $2, $3,
         case when $4 then $3::timestamptz + interval '8 hours' end, case when $4 then 'COMPLETED' else 'ACTIVE' end)
       returning id`,
      [guardId, siteId, `2026-04-${hour}:00+09`, isOver],
    )
    await backend.sql(
      `insert into log_entries (user_id, shift_id, site_id, type, content, audience, "timestamp")
       select $1, $2, $5, 'INCIDENT', content, 'both', $3::timestamptz + interval '6 hours' from unnest($4::text[]) content`,
      [guardId, shift.id, `2026-04-${hour}:00+09`, entries, siteId],
    )
    if (!isOver) return
    await backend.sql(
      `insert into shift_reports (guard_id, guard_name, shift_id, site_id, status, date, shift_start_time, client_name,
         duration_hours)
       select user_id, 'Marcus', id, site_id, 'INCIDENT_REVIEW', (start_time at time zone timezone)::date, start_time,
         client_name, 8 from shifts where id = $1`,
      [shift.id],
    )
  }
  await work(officer.id, '09 21', ['fire'])
  await backend.sql("update sites set client_name = 'Mill' where id = $1", [siteId])
  await work(officer.id, '10 21', ['theft'])
  await work(colleague.id, '10 22', ['noise'], false)
  await work(colleague.id, '11 07', ['flood'], false)
  await backend.sql(
    `insert into log_entries (user_id, organization_id, site_id, type, content, audience, "timestamp")
     values ($1, $2, $3, 'OBSERVATION', 'Only the wind.', 'both', '2026-04-11 05:00+09')`,
    [(await findPerson('admin')).id, officer.organizationId, siteId],
  )

  const tell = (day: number, client?: string) =>
    generateSiteReportSummary(siteId, new Date(2026, 3, 9), new Date(2026, 3, day), officer.organizationId, client)
  const summary = await tell(10)
  expect(summary).toMatchObject({ clientName: 'Mill', otherClients: ['Harbor'], totalShifts: 1, totalIncidents: 2 })
  const noise = {
    content: 'noise',
    guardName: 'Elena Torres',
    metadata: { actionTaken: 'Later notes: Only the wind.' },
  }
  expect(summary?.dailyBreakdown).toMatchObject([{ date: '2026-04-10', fieldEvents: [{ content: 'theft' }, noise] }])
  const former = { clientName: 'Harbor', fieldEvents: [{ content: 'fire' }] }
  expect(await tell(9)).toMatchObject({ ...former, otherClients: [] })
  expect(await tell(10, 'Harbor')).toMatchObject({ ...former, otherClients: ['Mill'] })

  await work(officer.id, '12 05', ['leak'])
  await work(officer.id, '11 09', [])
  const day = new Date(2026, 3, 11)
  const { incompleteShiftWarnings } = (await generateSiteReportSummary(siteId, day, day)) ?? {}
  expect(incompleteShiftWarnings, 'an open one').toContainEqual(
    expect.stringMatching(/on the day before.*: 1 incident/),
  )
  expect(incompleteShiftWarnings, 'the relief').toContainEqual(
    expect.stringMatching(/began after midnight .*: 1 incident/),
  )
  expect((await tell(10))?.incompleteShiftWarnings.join()).not.toContain('began after midnight')
})

it('tells how an incident ended also in words that an officer wrote before it', async () => {
  const colleague = await readRow<{ id: string }>("select id from profiles where email = 'elena.torres@demo.test'")
  const { id: siteId } = await readRow<{ id: string }>(
    `insert into sites (organization_id, name, timezone) values ($1, 'Depot', 'America/Los_Angeles') returning id`,
    [officer.organizationId],
  )
  const work = async (guardId: string, start: string, entries: [type: string, time: string, content: string][]) => {
    const { id } = await readRow<{ id: string }>(
      `insert into shifts (user_id, site_id, start_time, end_time, status)
       values ($1, $2, $3::timestamptz, $3::timestamptz + interval '8 hours', 'COMPLETED') returning id`,
      [guardId, siteId, start],
    )
    for (const [type, time, content] of entries) {
      await backend.sql(
        `insert into log_entries (user_id, shift_id, site_id, type, content, audience, "timestamp")
         values ($1, $2, $3, $4, $5, 'both', $6)`,
        [guardId, id, siteId, type, content, time],
      )
    }
    await backend.sql(
      `insert into shift_reports (guard_id, guard_name, shift_id, site_id, status, date, shift_start_time, shift_end_time)
       select user_id, 'Marcus', id, site_id, 'INCIDENT_REVIEW', (start_time at time zone timezone)::date, start_time,
         end_time from shifts where id = $1`,
      [id],
    )
  }
  await work(officer.id, '2026-06-09T22:00-07', [
    ['OBSERVATION', '2026-06-09T23:10-07', '[GENERAL] All clear at the ramp'],
    ['INCIDENT', '2026-06-10T05:40-07', 'Alarm in hall B'],
    ['OBSERVATION', '2026-06-10T05:50-07', '[GENERAL] The neighbour says "Not mine"'],
  ])
  await work(colleague.id, '2026-06-10T06:00-07', [['OBSERVATION', '2026-06-10T06:20-07', '[GENERAL] All clear']])
  const day = new Date(2026, 5, 9)
  const night = await generateSiteReportSummary(siteId, day, day, officer.organizationId)
  const { metadata } = night?.fieldEvents.find(({ type }) => type === 'INCIDENT') ?? {}
  expect(metadata?.actionTaken).toBe('Later notes: All clear')
})

it('names incidents after midnight by the clock of a site that is hours ahead of the office', async () => {
  const { id: siteId } = await readRow<{ id: string }>(
    `insert into sites (organization_id, name, timezone) values ($1, 'Ferry Bar', 'Asia/Tokyo') returning id`,
    [officer.organizationId],
  )
  for (const day of ['04', '05']) {
    const shift = await readRow<{ id: string }>(
      `insert into shifts (user_id, site_id, start_time, end_time, status)
       values ($1, $2, $3::timestamptz, $3::timestamptz + interval '8 hours', 'COMPLETED') returning id`,
      [officer.id, siteId, `2026-05-${day} 18:00+09`],
    )
    await backend.sql(
      `insert into log_entries (user_id, shift_id, site_id, type, content, audience, "timestamp")
       values ($1, $2, $3, 'INCIDENT', 'brawl', 'both', $4::timestamptz + interval '7 hours')`,
      [officer.id, shift.id, siteId, `2026-05-${day} 18:00+09`],
    )
    await backend.sql(
      `insert into shift_reports (guard_id, guard_name, shift_id, site_id, status, date, shift_start_time, shift_end_time)
       select user_id, 'Marcus', id, site_id, 'INCIDENT_REVIEW', (start_time at time zone timezone)::date, start_time,
         end_time from shifts where id = $1`,
      [shift.id],
    )
  }
  const day = await generateSiteReportSummary(siteId, new Date(2026, 4, 5), new Date(2026, 4, 5, 23, 59, 59, 999))
  expect(day).toMatchObject({ totalShifts: 1, totalIncidents: 1 })
  expect(day?.incompleteShiftWarnings).toContainEqual(expect.stringMatching(/on the day before.*: 1 incident/))
})
