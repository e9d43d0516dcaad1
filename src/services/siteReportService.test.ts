import { expect, it } from 'vitest'
import { backend, interceptRequests, signIn } from '../testing/backend'
import { addSite, findPerson } from '../testing/rows'
import { generateSiteReportSummary } from './siteReportService'

const officer = await findPerson('officer')
await signIn('admin')
const [start, end] = [new Date(2026, 2, 1), new Date(2026, 2, 31, 23, 59, 59, 999)]
const report = (siteId: string) => generateSiteReportSummary(siteId, start, end, officer.organizationId)

it('tells a whole busy month, without chats and internal notes', async () => {
  const siteId = await addSite(officer.organizationId, 'Terminal')
  expect(await report(siteId)).toBeNull()
  await backend.sql(
    `insert into shift_reports (organization_id, guard_id, guard_name, site_id, site_name, status, date, duration_hours,
       shift_start_time, shift_end_time)
     select $1, $2, 'Marcus Reed', $3, 'Terminal', 'INCIDENT_REVIEW', date '2026-03-01' + n / 20, 1,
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

  interceptRequests(({ url }) =>
    url.pathname.endsWith('log_entries') ? Response.json({}, { status: 400 }) : undefined,
  )
  expect(await report(siteId)).toMatchObject({ totalShifts: 501, fieldEvents: [] })
})
