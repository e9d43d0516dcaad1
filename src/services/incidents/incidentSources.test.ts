import { expect, it } from 'vitest'
import { backend, signIn } from '../../testing/backend'
import { addShift, addSite, findPerson, readRow } from '../../testing/rows'
import { fetchIncidentById } from '../incidentService'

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
