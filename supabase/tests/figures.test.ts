import { beforeAll, expect, it } from 'vitest'
import { backend, signedInClient } from '../../src/testing/backend'
import { addSite, findPerson } from '../../src/testing/rows'

let organizationId: string
let officerId: string
let site: string
beforeAll(async () => {
  ;({ id: officerId, organizationId } = await findPerson('officer'))
  await backend.sql('delete from shift_reports')
  await backend.sql('delete from log_entries')
  site = await addSite(organizationId, 'Pier')
  const reports: [site: string | null, name: string, date: string, hours: number | null, score: number | null][] = [
    [site, 'Old Pier', '2026-01-01', 8, 130],
    [site, 'Pier', '2026-01-02', null, 40],
    [site, 'Pier', '2026-01-02', 6, 80],
    [null, 'Gone', '2026-01-02', 2, null],
  ]
  for (const [index, [siteId, name, date, hours, score]] of reports.entries()) {
    await backend.sql(
      `insert into shift_reports (organization_id, guard_id, guard_name, site_id, site_name, status, date,
         duration_hours, compliance_score, shift_start_time)
       values ($1, $2, 'Officer', $3, $4, 'COMPLETED', $5::date, $6, $7, $5::date + make_interval(hours => $8))`,
      [organizationId, officerId, siteId, name, date, hours, score, index],
    )
  }
  // Of another agency.
  const stranger = await findPerson('otherOfficer')
  await backend.sql(
    `insert into shift_reports (guard_id, status, date, duration_hours, compliance_score)
     values ($1, 'COMPLETED', '2026-01-02', 5, 90)`,
    [stranger.id],
  )
  await backend.sql("insert into log_entries (user_id, type, content, audience) values ($1, 'SCAN', 'x', 'both')", [
    stranger.id,
  ])
})

const ask = async (name: string, parameters: object) => {
  const client = await signedInClient('admin')
  const { data, error } = await client.rpc(name, { p_organization_id: organizationId, ...parameters })
  if (error) throw error
  return data
}

it('adds up shifts by officer and site', async () => {
  const totals = await ask('get_shift_totals', { p_start_date: '2026-01-01', p_end_date: '2026-01-02' })
  expect(totals).toHaveLength(2)
  expect(totals).toContainEqual({
    guard_id: officerId,
    guard_name: 'Officer',
    site_id: site,
    site_name: 'Pier',
    shift_count: 3,
    total_hours: 14,
    min_hours: 0,
    max_hours: 8,
    scored_count: 3,
    score_sum: 220,
    last_date: '2026-01-02',
  })
  expect(await ask('get_shift_totals', { p_start_date: '2026-01-02', p_site_id: site })).toMatchObject([
    { shift_count: 2 },
  ])
})

it('adds up scores by day', async () => {
  expect(await ask('get_daily_compliance', { p_start_date: '2026-01-01' })).toEqual([
    { report_date: '2026-01-01', scored_count: 1, score_sum: 100, compliant_count: 1 },
    { report_date: '2026-01-02', scored_count: 2, score_sum: 120, compliant_count: 1 },
  ])
})

it('counts incidents and scans of the same shifts by officer', async () => {
  // The last one happened after midnight, in the shift of the day before.
  for (const [type, time] of [
    ...['SCAN', 'SCAN', 'INCIDENT', 'CHAT'].map((type) => [type, '2026-01-02T04:00Z']),
    ['INCIDENT', '2026-01-02T00:30Z'],
  ]) {
    await backend.sql(
      `insert into log_entries (organization_id, user_id, type, content, audience, "timestamp")
       values ($1, $2, $3, 'x', 'both', $4)`,
      [organizationId, officerId, type, time],
    )
  }
  expect(await ask('get_officer_entry_counts', { p_start_date: '2026-01-02' })).toEqual([
    { user_id: officerId, incident_count: 1, scan_count: 2 },
  ])
})

it('counts the scans of checkpoints', async () => {
  const [gate, yard] = [crypto.randomUUID(), crypto.randomUUID()]
  for (const [type, checkpointId] of [
    ['SCAN', gate],
    ['SCAN', gate],
    ['SCAN', yard],
    ['ALERT', gate],
  ]) {
    await backend.sql(
      `insert into log_entries (organization_id, user_id, type, content, audience, metadata)
       values ($1, $2, $3, 'x', 'both', $4)`,
      [organizationId, officerId, type, { checkpointId }],
    )
  }
  expect(await ask('get_checkpoint_scan_counts', { p_checkpoint_ids: [gate, crypto.randomUUID()] })).toEqual([
    { checkpoint_id: gate, scan_count: 2 },
  ])
})

it('tells them to nobody else', async () => {
  const client = await signedInClient('officer')
  const { error } = await client.rpc('get_shift_totals', {
    p_organization_id: organizationId,
    p_start_date: '2026-01-01',
  })
  expect(error?.code).toBe('42501')
})
