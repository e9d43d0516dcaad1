import { expect, it } from 'vitest'
import { backend, signIn } from '../../testing/backend'
import { addShift, addSite, findPerson, readRow } from '../../testing/rows'
import { fetchIncidentById, fetchIncidents } from '../incidentService'

it('tells where an incident was, also after its site was deleted', async () => {
  await signIn('admin')
  const officer = await findPerson('officer')
  const site = await addSite(officer.organizationId, 'Old Mill')
  await backend.sql("update sites set address = '12 Quay Street, Oakland' where id = $1", [site])
  const shift = await addShift(officer, Date.now() - 3_600_000, site)
  const { id } = await readRow<{ id: string }>(
    `insert into log_entries (user_id, shift_id, site_id, type, content, metadata, audience)
     values ($1, $2, $3, 'INCIDENT', 'Burglary', '{"siteName": "Old Mill"}', 'both') returning id`,
    [officer.id, shift, site],
  )
  const place = { siteName: 'Old Mill', siteAddress: '12 Quay Street, Oakland' }
  expect(await fetchIncidentById(officer.organizationId, id)).toMatchObject(place)
  await backend.sql('delete from sites where id = $1', [site])
  expect(await fetchIncidentById(officer.organizationId, id)).toMatchObject(place)
})

it('finds an incident by what was noted of it later', async () => {
  await signIn('admin')
  const officer = await findPerson('officer')
  const site = await addSite(officer.organizationId, 'Mill')
  const shift = await addShift(officer, Date.now() - 3_600_000, site)
  await backend.sql(
    `insert into log_entries (user_id, shift_id, site_id, type, content, audience, "timestamp") values
       ($1, $2, $3, 'INCIDENT', 'Door open', 'both', now() - interval '55 minutes'),
       ($1, $2, $3, 'INCIDENT', 'Padlock cut', 'both', now() - interval '50 minutes'),
       ($1, $2, $3, 'OBSERVATION', 'Police were here, case 27-4711', 'both', now() - interval '20 minutes')`,
    [officer.id, shift, site],
  )
  const { incidents } = await fetchIncidents(officer.organizationId, { searchQuery: '27-4711' })
  expect(incidents.map(({ description }) => description)).toEqual(['Padlock cut'])
})

it('finds it in the chosen days, however often the same words were noted since', async () => {
  await signIn('admin')
  const officer = await findPerson('officer')
  const site = await addSite(officer.organizationId, 'Quay')
  const shift = await addShift(officer, Date.now() - 100 * 3_600_000, site)
  await backend.sql(
    `insert into log_entries (user_id, shift_id, site_id, type, content, audience, "timestamp")
     select $1::uuid, $2::uuid, $3::uuid, 'INCIDENT', 'Fence cut', 'both', now() - interval '99 hours'
     union all select $1, $2, $3, 'OBSERVATION', 'Sheriff came by', 'both', now() - interval '98 hours'
     union all select $1, $2, $3, 'OBSERVATION', 'Sheriff drove past', 'both', now() - n * interval '1 minute'
       from generate_series(1, 10) n`,
    [officer.id, shift, site],
  )
  const dateRange = { start: new Date(Date.now() - 110 * 3_600_000), end: new Date(Date.now() - 90 * 3_600_000) }
  const { incidents } = await fetchIncidents(officer.organizationId, { searchQuery: 'sheriff', dateRange })
  expect(incidents.map(({ description }) => description)).toEqual(['Fence cut'])
})

it('finds it among all, however often the same words were noted elsewhere since', async () => {
  await signIn('admin')
  const officer = await findPerson('officer')
  const site = await addSite(officer.organizationId, 'Pier')
  const shift = await addShift(officer, Date.now() - 100 * 3_600_000, site)
  await backend.sql(
    `insert into log_entries (user_id, shift_id, site_id, type, content, audience, "timestamp")
     select $1::uuid, $2::uuid, $3::uuid, 'INCIDENT', 'Truck blocks the gate', 'both', now() - interval '99 hours'
     union all select $1, $2, $3, 'OBSERVATION', 'Towed away', 'both', now() - interval '98 hours'
     union all select $1, $2, $3, 'OBSERVATION', 'A car was towed away from bay ' || n, 'both', now() - n * interval '1 minute'
       from generate_series(1, 10) n`,
    [officer.id, shift, site],
  )
  const { incidents } = await fetchIncidents(officer.organizationId, { searchQuery: 'towed' })
  expect(incidents.map(({ description }) => description)).toEqual(['Truck blocks the gate'])
})
