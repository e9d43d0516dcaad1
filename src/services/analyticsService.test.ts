import { beforeAll, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn } from '../testing/backend'
import { addSite, findPerson, readRow } from '../testing/rows'
import {
  fetchAnalyticsSummary,
  fetchComplianceTrends,
  fetchGuardPerformance,
  fetchHoursTracking,
  fetchIncidentHeatmap,
  fetchPatrolDurationsBySite,
  fetchSiteComplianceForCertificate,
} from './analyticsService'
import { cacheService } from './cacheService'

let organizationId: string
let mill: string

const addReports = (values: string) =>
  backend.sql(
    `insert into shift_reports
       (organization_id, guard_id, guard_name, site_id, site_name, date, shift_start_time, shift_end_time, duration_hours,
         compliance_score, status)
     select '${organizationId}', guard::uuid, name, site::uuid, site_name, (now() at time zone 'UTC')::date - days_ago,
       now() - days_ago * interval '1 day', now() - days_ago * interval '1 day' + hours * interval '1 hour', hours, score,
       'COMPLETED'
     from (values ${values}) r (guard, name, site, site_name, days_ago, hours, score)`,
  )
const ann = '11111111-1111-4111-8111-111111111111'
const bob = '22222222-2222-4222-8222-222222222222'

beforeAll(async () => {
  await signIn('admin')
  ;({ organizationId } = await findPerson('admin'))
  for (const table of ['shift_reports', 'log_entries', 'shift_events']) await backend.sql(`delete from ${table}`)
  mill = await addSite(organizationId, 'Mill')
  await addReports(`
    ('${ann}', 'Ann Old', '${mill}', 'Old Mill', 5, 8, 120),
    ('${ann}', 'Ann', '${mill}', 'Mill', 2, 7.333, 70),
    ('${ann}', 'Ann', null, null, 3, 4, null),
    ('${bob}', 'Bob', '${mill}', 'Old Mill', 3, null, null),
    ('${bob}', 'Bob', '${mill}', 'Old Mill', 40, 9, 10)`)
  await backend.sql(
    `insert into log_entries (user_id, organization_id, site_id, type, content, metadata, audience, timestamp)
     select '${ann}', '${organizationId}', '${mill}', type, 'x', jsonb_build_object('severity', severity), 'both',
       now() - interval '2 days'
     from (values ('INCIDENT', 'HIGH'), ('INCIDENT', 'odd'), ('INCIDENT', null), ('SCAN', null)) e (type, severity)`,
  )
})

it('adds up the hours by officer and by site', async () => {
  expect(await fetchHoursTracking(30, organizationId)).toEqual({
    totalHours: 19.33,
    totalShifts: 4,
    avgShiftDuration: 4.83,
    byOfficer: [
      {
        officerId: ann,
        officerName: 'Ann',
        avatar: undefined,
        totalHours: 19.33,
        shiftCount: 3,
        avgShiftDuration: 6.44,
        sites: [{ siteId: mill, siteName: 'Mill', hours: 15.33 }],
        lastShiftDate: expect.any(String),
      },
      expect.objectContaining({ officerName: 'Bob', totalHours: 0, shiftCount: 1 }),
    ],
    bySite: [
      {
        siteId: mill,
        siteName: 'Mill',
        totalHours: 15.33,
        shiftCount: 3,
        avgShiftDuration: 5.11,
        officers: [
          { officerId: ann, officerName: 'Ann', hours: 15.33 },
          { officerId: bob, officerName: 'Bob', hours: 0 },
        ],
      },
    ],
  })
})

it('rates officers, sites and days by the reports that have a score', async () => {
  expect(await fetchGuardPerformance(30, organizationId)).toMatchObject([
    {
      guardName: 'Ann',
      totalShifts: 3,
      avgComplianceScore: 85,
      ratedShifts: 2,
      totalIncidents: 3,
      checkpointsScanned: 1,
    },
    { guardName: 'Bob', totalShifts: 1, avgComplianceScore: null, totalIncidents: 0, checkpointsScanned: 0 },
  ])
  expect(await fetchPatrolDurationsBySite(30, organizationId)).toEqual([
    { siteId: mill, siteName: 'Mill', avgDurationHours: 5.11, totalPatrols: 3, minDuration: 0, maxDuration: 8 },
  ])
  const trend = await fetchComplianceTrends(7, organizationId)
  expect(trend).toHaveLength(7)
  expect(trend.filter(({ totalCheckpoints }) => totalCheckpoints > 0)).toMatchObject([
    { complianceRate: 100, compliantCheckpoints: 1 },
    { complianceRate: 70, compliantCheckpoints: 0 },
  ])
  const sites = await readRow<{ count: number }>('select count(*)::int from sites where organization_id = $1', [
    organizationId,
  ])
  expect(await fetchAnalyticsSummary(30, organizationId)).toEqual({
    totalPatrols: 4,
    avgComplianceRate: 85,
    totalIncidents: 3,
    activeGuards: 2,
    totalSites: sites.count,
    avgPatrolDuration: 4.83,
  })
  expect(await fetchSiteComplianceForCertificate(mill)).toMatchObject({
    siteName: 'Mill',
    clientName: 'N/A',
    avgComplianceScore: 85,
    totalPatrols: 3,
    checkpointScans: 1,
    incidentCount: 3,
  })
  expect(await fetchSiteComplianceForCertificate(crypto.randomUUID())).toBeNull()
})

it.each([true, false])('counts the incidents of each day (for one agency: %s)', async (isForAgency) => {
  const days = await fetchIncidentHeatmap(90, isForAgency ? organizationId : undefined)
  expect(days).toHaveLength(90)
  expect(days.filter(({ count }) => count > 0)).toEqual([
    { date: expect.any(String), count: 3, severity: { low: 1, medium: 0, high: 1, critical: 0 } },
  ])
})

it('never answers a failure with zeros, and keeps none of it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  for (const prefix of ['analytics:', 'shift_totals:']) cacheService.invalidatePrefix(prefix)
  interceptRequests(() => new Response('{"message":"Overloaded"}', { status: 400 }))
  const reads = [
    fetchHoursTracking,
    fetchComplianceTrends,
    fetchPatrolDurationsBySite,
    fetchIncidentHeatmap,
    fetchGuardPerformance,
    fetchAnalyticsSummary,
  ]
  for (const read of reads) await expect(read(30, organizationId)).rejects.toThrow('Overloaded')
  interceptRequests(null)
  expect((await fetchAnalyticsSummary(30, organizationId)).totalPatrols).toBe(4)
})
