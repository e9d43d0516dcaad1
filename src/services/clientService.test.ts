import { beforeAll, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn } from '../testing/backend'
import { findPerson, readRow } from '../testing/rows'
import { deleteClient, fetchClientEmailsForSite, fetchClients, saveClient } from './clientService'

vi.mock('../utils/wait', () => ({ wait: async () => {} }))

let adminId: string
let organizationId: string

beforeAll(async () => {
  ;({ id: adminId, organizationId } = await findPerson('admin'))
  await signIn('admin')
})

const listNames = async () => (await fetchClients(organizationId)).map(({ name }) => name)

it('adds, changes and deletes a client, each seen at once and in the audit trail', async () => {
  await listNames()
  const created = await saveClient({ id: 'CL-1750000000000', name: 'Aachen Mills', contactPhone: '555' }, adminId)
  expect(created.id).not.toContain('CL-')
  expect(await listNames()).toContain('Aachen Mills')

  await saveClient({ ...created, name: 'Zwolle Mills' }, adminId)
  expect((await listNames()).at(-1)).toBe('Zwolle Mills')
  await deleteClient(created.id, adminId)
  expect(await listNames()).not.toContain('Zwolle Mills')

  const readTrail = () =>
    backend.sql('select action, changes from audit_logs where resource_id = $1 order by created_at', [created.id])
  // Nobody waits for the trail to be written.
  await vi.waitFor(async () =>
    expect(await readTrail()).toEqual([
      { action: 'client_created', changes: expect.objectContaining({ contactPhone: { old: null, new: '555' } }) },
      { action: 'client_updated', changes: { name: { old: 'Aachen Mills', new: 'Zwolle Mills' } } },
      { action: 'client_deleted', changes: {} },
    ]),
  )
})

it('keeps what others changed, and renames the sites of a client with it', async () => {
  const original = await saveClient({ name: 'Old Name', contactPhone: '555' }, adminId)
  await backend.sql("insert into sites (organization_id, name, client_name) values ($1, 'Quay', 'Old Name')", [
    organizationId,
  ])
  await saveClient({ ...original, contactPhone: '777' }, adminId, undefined, original)
  const saved = await saveClient({ ...original, name: 'New Name' }, adminId, undefined, original)
  expect(saved).toMatchObject({ name: 'New Name', contactPhone: '777' })
  expect(await readRow("select client_name from sites where name = 'Quay'")).toEqual({ client_name: 'New Name' })

  await backend.sql('delete from clients where id = $1', [saved.id])
  await expect(saveClient(saved, adminId, undefined, saved), 'deleted meanwhile').rejects.toThrow('Nothing was changed')
})

it('refuses the name of another client, whatever its case and blanks', async () => {
  await saveClient({ name: ' Bay Foods ' }, adminId)
  const other = await saveClient({ name: 'Harbor Group' }, adminId)
  const taken = 'There is a client named "BAY FOODS" already.'
  await expect(saveClient({ name: 'BAY FOODS' }, adminId)).rejects.toThrow(taken)
  await expect(saveClient({ ...other, name: 'BAY  FOODS ' }, adminId, undefined, other)).rejects.toThrow(taken)
})

it('lists a new client once and a deleted one no longer, also when the first answer is lost', async () => {
  const loseFirstAnswer = () => {
    let changes = 0
    interceptRequests(({ method }) => (method !== 'GET' && changes++ === 0 ? 'cut-after' : undefined))
  }
  loseFirstAnswer()
  const { id } = await saveClient({ name: 'Twin' }, undefined, organizationId)
  expect((await listNames()).filter((name) => name === 'Twin')).toHaveLength(1)

  loseFirstAnswer()
  await deleteClient(id, adminId)
  expect(await listNames()).not.toContain('Twin')
  await vi.waitFor(() =>
    readRow("select id from audit_logs where action = 'client_deleted' and resource_id = $1", [id]),
  )
})

it('refuses a client without organisation, and a deletion that the database hides', async () => {
  await expect(saveClient({ name: 'Nobody' })).rejects.toThrow('Organization is required to create a client')
  const { id } = await readRow<{ id: string }>('select id from clients where organization_id <> $1', [organizationId])
  await expect(deleteClient(id, adminId)).rejects.toThrow('Nothing was changed')
})

it('finds the addresses of the client behind a site or a shift, whatever it is called today', async () => {
  const addresses = ['a@post.test', 'b@post.test']
  const miller = await saveClient({ name: 'Miller', contactEmail: 'b@post.test; A@post.test, a@POST.test;' }, adminId)
  const baker = await saveClient({ name: 'Baker', contactEmail: 'c@post.test' }, adminId)
  const { id: siteId } = await readRow<{ id: string }>(
    "insert into sites (organization_id, name, client_name, created_at) values ($1, 'Mill', ' miller', '2026-01-01') returning id",
    [organizationId],
  )
  const { id: shiftId } = await readRow<{ id: string }>(
    'insert into shifts (user_id, site_id, start_time) values ($1, $2, now()) returning id',
    [adminId, siteId],
  )
  expect(await fetchClientEmailsForSite('S-4711', ' Miller ')).toEqual(addresses)

  await saveClient({ ...miller, name: 'Miller & Sons' }, adminId)
  expect(await fetchClientEmailsForSite(siteId, 'Miller')).toEqual(addresses)
  await backend.sql('update sites set client_name = $1 where id = $2', [baker.name, siteId])
  expect(await fetchClientEmailsForSite(siteId)).toEqual(['c@post.test'])
  expect(await fetchClientEmailsForSite(siteId, 'Miller', shiftId)).toEqual(addresses)
})
