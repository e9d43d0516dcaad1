import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn, trackRequests } from '../testing/backend'
import { addSite, findPerson, readRow } from '../testing/rows'
import { fetchIncidentBadgeCount, fetchIncidentById, fetchIncidents, setIncidentReviewed } from './incidentService'

let officer: { id: string; organizationId: string }
let siteId: string
let shiftId: string

beforeAll(async () => {
  await signIn('admin')
  officer = await findPerson('officer')
  siteId = await addSite(officer.organizationId, 'Mill')
  const shift = await readRow<{ id: string }>(
    'insert into shifts (user_id, organization_id, site_id, start_time) values ($1, $2, $3, now()) returning id',
    [officer.id, officer.organizationId, siteId],
  )
  shiftId = shift.id
})

beforeEach(async () => {
  await backend.sql("delete from log_entries where type = 'INCIDENT'")
  await backend.sql("delete from shift_events where event_type = 'INCIDENT'")
})

/** Reports them one a minute, the first one newest, each in both of its places. */
async function report(count: number, severity = 'LOW', startMinute = 0): Promise<void> {
  const common = `$1::uuid, 'INCIDENT', '[FIRE] Smoke ' || n,
    now() - n * interval '1 minute', jsonb_build_object('severity', $2::text, 'category', 'FIRE', 'siteName', 'Mill')
    from generate_series($3::int, $4::int) n`
  const numbers = [severity, startMinute, startMinute + count - 1]
  await backend.sql(
    `insert into log_entries (organization_id, type, content, timestamp, metadata, user_id, site_id, audience)
     select ${common.replace(' from ', ", $5::uuid, $6::uuid, 'both' from ")}`,
    [officer.organizationId, ...numbers, officer.id, siteId],
  )
  await backend.sql(
    `insert into shift_events (organization_id, event_type, content, timestamp, metadata, shift_id)
     select ${common.replace(' from ', ', $5::uuid from ')}`,
    [officer.organizationId, ...numbers, shiftId],
  )
}

it('pages through the incidents and counts each once', async () => {
  await report(100)
  const counts = []
  const ids = new Set<string>()
  for (let offset = 0; offset < 100; offset += 20) {
    const { incidents, totalCount } = await fetchIncidents(officer.organizationId, {}, offset)
    for (const { id } of incidents) ids.add(id)
    counts.push(totalCount)
  }
  expect([counts[0], counts.at(-1), ids.size]).toEqual([100, 100, 100])
  expect([...ids].some((id) => id.startsWith('shift-event-'))).toBe(false)
  expect(await fetchIncidentBadgeCount(officer.organizationId)).toBe(100)
})

it('finds a critical incident behind many small ones, and by officer, site, text and day', async () => {
  await report(60)
  await report(1, 'CRITICAL', 60)
  await backend.sql(`update log_entries set metadata = metadata - 'severity' where content = '[FIRE] Smoke 0'`)
  const count = async (filters: Parameters<typeof fetchIncidents>[1]) =>
    (await fetchIncidents(officer.organizationId, filters)).totalCount
  const now = Date.now()
  expect(await count({ severity: ['CRITICAL'] })).toBe(1)
  expect(await count({ severity: ['LOW'], category: ['FIRE', 'OTHER'] })).toBe(60)
  expect(await count({ category: ['MEDICAL'] })).toBe(0)
  expect(await count({ guardId: officer.id, siteId })).toBe(61)
  expect(await count({ guardId: crypto.randomUUID() })).toBe(0)
  expect(await count({ searchQuery: ' sMoke 59' })).toBe(1)
  expect(await count({ searchQuery: 'mill' }), 'also at a site that is closed by now').toBe(61)
  const { name } = await readRow<{ name: string }>('select name from sites where id = $1', [siteId])
  expect(await count({ searchQuery: name }), 'by the name that is listed').toBe(61)
  expect(await count({ searchQuery: '%' })).toBe(0)
  await backend.sql("update log_entries set content = 'The driver’s door was open' where content = '[FIRE] Smoke 58'")
  expect(await count({ searchQuery: "driver's door" }), 'as a phone writes it').toBe(1)
  const action = JSON.stringify({ actionTaken: 'Police came, report 26-118843' })
  await backend.sql(`update log_entries set metadata = metadata || $1 where content = '[FIRE] Smoke 7'`, [action])
  expect(await count({ searchQuery: '26-118843' }), 'by what was done').toBe(1)
  const dateRange = { start: new Date(now - 10.5 * 60_000), end: new Date(now + 60_000) }
  expect(await count({ dateRange })).toBe(11)
})

it('tells none of another day because it arrived on this one', async () => {
  await report(1)
  const entry = await readRow<{ id: string }>(
    "update log_entries set timestamp = now() - interval '3 hours' where type = 'INCIDENT' returning id",
  )
  await backend.sql(
    `update shift_events set metadata = metadata || jsonb_build_object('originalLogId', $1::text)
     where event_type = 'INCIDENT'`,
    [entry.id],
  )
  const dateRange = { start: new Date(Date.now() - 3_600_000), end: new Date(Date.now() + 60_000) }
  expect(await fetchIncidents(officer.organizationId, { dateRange })).toEqual({ incidents: [], totalCount: 0 })
})

it('shows one source when the other fails, and fails when both do', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await report(3)
  const refuse = () => new Response('{"message":"Overloaded"}', { status: 400 })
  interceptRequests(({ url }) => (url.pathname.endsWith('/log_entries') ? refuse() : undefined))
  expect((await fetchIncidents(officer.organizationId)).incidents).toHaveLength(3)
  interceptRequests(refuse)
  await expect(fetchIncidents(officer.organizationId)).rejects.toThrow('Overloaded')
})

it('opens one incident by its id, with the name of its site also after that is gone', async () => {
  const doomed = await addSite(officer.organizationId, 'Old Mill')
  const { id } = await readRow<{ id: string }>(
    `insert into log_entries (user_id, organization_id, site_id, type, content, metadata, audience)
     values ($1, $2, $3, 'INCIDENT', 'x', '{"siteName": "Old Mill"}', 'both') returning id`,
    [officer.id, officer.organizationId, doomed],
  )
  await backend.sql('delete from sites where id = $1', [doomed])
  expect(await fetchIncidentById(officer.organizationId, id)).toMatchObject({
    siteName: 'Old Mill',
    siteId: '',
    arrivedAt: expect.any(Number),
  })
  const requests = await trackRequests(async () => {
    expect(await fetchIncidentById(officer.organizationId, `shift-event-${id}`)).toBeNull()
    expect(await fetchIncidentById(officer.organizationId, 'abc')).toBeNull()
  })
  expect(requests).toEqual([])
})

it('marks an incident as reviewed and takes the mark back, in the copy that is shown', async () => {
  await report(1)
  const { id } = await readRow<{ id: string }>("select id from shift_events where event_type = 'INCIDENT'")
  const readMetadata = async () =>
    (await readRow<{ metadata: object }>('select metadata from shift_events where id = $1', [id])).metadata
  const before = await readMetadata()
  await setIncidentReviewed(`shift-event-${id}`, 'me', 'Dana', true)
  expect(await readMetadata()).toEqual({
    ...before,
    reviewed: true,
    reviewedAt: expect.any(String),
    reviewedBy: 'me',
    reviewedByName: 'Dana',
  })
  await setIncidentReviewed(`shift-event-${id}`, 'me', 'Dana', false)
  const none = { reviewed: false, reviewedAt: null, reviewedBy: null, reviewedByName: null }
  expect(await readMetadata()).toEqual({ ...before, ...none })
  await expect(setIncidentReviewed(crypto.randomUUID(), 'me', 'Dana', true)).rejects.toThrow('Incident not found')
})
