// @vitest-environment node
import { expect, it } from 'vitest'
import { backend, signedInClient } from '../../src/testing/backend'
import { addShift, addSite, findPerson, readRow } from '../../src/testing/rows'

it('What the relief noted of an incident stays with it when the site is deleted', async () => {
  const admin = await signedInClient('admin')
  const { organizationId, id: adminId } = await findPerson('admin')
  const officer = await findPerson('officer')
  const site = await addSite(organizationId, 'Old Mill')
  const night = await addShift(officer, Date.parse('2026-03-02T06:00Z'), site)
  const morning = await addShift({ id: adminId, organizationId }, Date.parse('2026-03-02T14:00Z'), site)
  const { id } = await readRow<{ id: string }>(
    `insert into log_entries (user_id, shift_id, site_id, type, content, audience, "timestamp")
     values ($1, $2, $3, 'INCIDENT', 'Smell of gas', 'both', '2026-03-02T13:50Z') returning id`,
    [officer.id, night, site],
  )
  await backend.sql(
    `insert into log_entries (user_id, shift_id, site_id, type, content, audience, "timestamp")
     values ($1, $2, $3, 'OBSERVATION', 'The utility found no leak.', 'both', '2026-03-02T14:30Z')`,
    [adminId, morning, site],
  )
  const readNotes = async () =>
    (await admin.from('log_entries').select('later_notes').eq('id', id).single().throwOnError()).data
  expect(await readNotes()).toEqual({ later_notes: 'The utility found no leak.' })
  await admin.from('sites').delete().eq('id', site).throwOnError()
  expect(await readNotes()).toEqual({ later_notes: 'The utility found no leak.' })
})
