import { beforeAll, expect, it } from 'vitest'
import { backend, signIn, trackRequests } from '../testing/backend'
import { findPerson } from '../testing/rows'
import {
  fetchDashboardStats,
  getCheckpointScanCount,
  getCheckpointScanCountsBatch,
  getCheckpointScans,
} from './logStatisticsService'

let organizationId: string
const gate = crypto.randomUUID()
const yard = crypto.randomUUID()

beforeAll(async () => {
  await signIn('admin')
  const officer = await findPerson('officer')
  organizationId = officer.organizationId
  for (const table of ['log_entries', 'shift_events', 'checkpoints']) await backend.sql(`delete from ${table}`)
  for (const [type, metadata, age] of [
    ['SCAN', { checkpointId: gate }, '3 days'],
    ['SCAN', { checkpointId: gate }, '1 minute'],
    ['INCIDENT', {}, '23 hours'],
    ['INCIDENT', {}, '25 hours'],
  ] as const) {
    await backend.sql(
      `insert into log_entries (user_id, organization_id, type, content, audience, metadata, timestamp)
       values ($1, $2, $3, 'x', 'both', $4, now() - $5::interval)`,
      [officer.id, organizationId, type, JSON.stringify(metadata), age],
    )
  }
  await backend.sql(
    `with site as (insert into sites (organization_id, name) values ($1, 'Mill') returning id)
     insert into checkpoints (id, site_id, name, required_cadence_min, last_scanned)
     select gen_random_uuid(), id, 'c', 60, scanned
     from site, unnest(array[now(), now() - interval '61 minutes', null]) as scanned`,
    [organizationId],
  )
})

it('counts and lists the scans of checkpoints', async () => {
  const requests = await trackRequests(async () => {
    const counts = await getCheckpointScanCountsBatch([gate, yard], organizationId)
    expect([...counts]).toEqual([
      [gate, 2],
      [yard, 0],
    ])
  })
  expect(requests).toHaveLength(1)
  expect(await getCheckpointScanCount(gate, organizationId)).toBe(2)
  const scans = await getCheckpointScans(gate, organizationId, 1)
  expect(scans).toMatchObject([{ userName: expect.stringMatching(/\w/), location: null }])
  expect(scans[0]?.timestamp).toBeGreaterThan(Date.now() - 3_600_000)
  expect(await getCheckpointScanCountsBatch([gate], '')).toEqual(new Map())
})

it('gives the figures of the day with three requests, and none while they are fresh', async () => {
  const requests = await trackRequests(async () => {
    expect(await fetchDashboardStats(organizationId)).toEqual({ incidentCount: 1, scanCompliance: 33.3 })
    await fetchDashboardStats(organizationId)
  })
  expect(requests).toHaveLength(3)
})
