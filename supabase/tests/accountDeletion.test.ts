import { expect, test } from 'vitest'
import { backend, type DemoPerson, signedInClient } from '../../src/testing/backend'
import { postFunction } from '../../src/testing/functions'
import { addShift, findPerson, readRow } from '../../src/testing/rows'
import { addPerson, movePerson } from './attempts'

const hasAccount = async (id: string) => (await backend.sql('select id from auth.users where id = $1', [id])).length > 0

test('an account goes only at the wish of the person or an administrator of the own agency', async () => {
  const officer = await findPerson('officer')
  const ask = async (person: DemoPerson) =>
    (await postFunction('delete-account', { userId: officer.id }, await signedInClient(person))).body
  const admin = await findPerson('admin')
  const byOfficer = await postFunction('delete-account', { userId: admin.id }, await signedInClient('officer'))
  expect(byOfficer.body).toEqual({ error: expect.any(String) })

  // An entry of one's own in the audit trail does not give a right over strangers.
  const stranger = await signedInClient('otherAdmin')
  const { error } = await stranger.rpc('log_audit_event', {
    p_organization_id: null,
    p_actor_id: null,
    p_action: 'data_deleted',
    p_resource_type: 'user_data',
    p_resource_id: officer.id,
  })
  expect(error).toBeNull()
  expect(await ask('otherAdmin')).toEqual({ error: expect.any(String) })
  expect(await hasAccount(officer.id)).toBe(true)

  // The profile is gone by the time an administrator's app asks for the account.
  const { count } = await (await signedInClient('admin'))
    .from('profiles')
    .delete({ count: 'exact' })
    .eq('id', officer.id)
  expect(count).toBe(1)
  expect(await ask('admin')).toEqual({ success: true })
  expect(await hasAccount(officer.id)).toBe(false)
  expect(await ask('admin')).toEqual({ success: true })
})

test('nobody deletes the own account in the middle of a watch, and the hours stay to be approved', async () => {
  const { organizationId } = await findPerson('admin')
  const officer = await addPerson(organizationId)
  const ask = async () => (await postFunction('delete-account', { userId: officer.id }, officer.client)).body
  const shift = await addShift({ id: officer.id, organizationId }, Date.now() - 3_600_000)
  await backend.sql("insert into guards (user_id, status) values ($1, 'ON_PATROL')", [officer.id])
  await backend.sql(
    `insert into log_entries (user_id, shift_id, type, content, audience, metadata)
     values ($1, $2, 'INCIDENT', 'Door forced', 'both', '{"guardName": "Ann Lee", "severity": "HIGH"}')`,
    [officer.id, shift],
  )
  expect(await ask()).toEqual({ error: 'End your watch first.' })
  await backend.sql('select close_shift($1)', [officer.id])
  expect(await ask()).toEqual({ success: true })
  const { data } = await (await signedInClient('admin')).rpc('list_former_officers').eq('id', officer.id)
  expect(data).toEqual([{ id: officer.id, name: null, left_at: expect.any(String) }])
  const incident = await readRow('select metadata from log_entries where shift_id = $1', [shift])
  expect(incident.metadata).toEqual({ guardName: 'Deleted Officer', severity: 'HIGH' })
})

test('a deactivated person deletes nothing', async () => {
  const { id } = await findPerson('otherOfficer')
  const client = await signedInClient('otherOfficer')
  await backend.sql('update profiles set is_active = false where id = $1', [id])
  expect((await postFunction('delete-account', { userId: id }, client)).body).toEqual({ error: expect.any(String) })
  expect(await hasAccount(id)).toBe(true)
})

test('an agency that closes leaves the others what its people did there', async () => {
  const { organizationId } = await findPerson('admin')
  const [officer, owner] = [await addPerson(organizationId), await addPerson()]
  const shift = await addShift({ id: officer.id, organizationId })
  await backend.sql('insert into guards (user_id) values ($1)', [officer.id])
  await officer.client.rpc('record_path', { p_points: [{ shift_id: shift, lat: 1, lng: 1, timestamp: new Date() }] })
  await officer.client.from('admin_alerts').insert({ officer_id: officer.id, type: 'EMERGENCY', details: 'Help' })
  const report = { guard_id: officer.id, shift_id: shift, status: 'COMPLETED', date: '2026-01-05' }
  await officer.client.from('shift_reports').insert({ ...report, shift_start_time: new Date() })
  const countRecords = () =>
    readRow(
      `select (select count(*) from guard_paths where user_id = $1) as path,
         (select count(*) from admin_alerts where officer_id = $1) as alerts, guard_name, profile_ref
       from shift_reports where guard_id = $1`,
      [officer.id],
    )
  const before = await countRecords()
  expect(before).toMatchObject({ path: 1, alerts: 1, profile_ref: officer.id })

  await owner.client.rpc('create_organization', { p_name: 'Sham' })
  const sham = (await readRow<{ id: string }>("select id from organizations where name = 'Sham'")).id
  await movePerson(officer.id, sham)
  const close = () => postFunction('delete-organization', { userId: owner.id }, owner.client)
  expect((await close()).body).toEqual({ success: true })
  expect(await countRecords()).toEqual(before)
  expect(await readRow('select organization_id from profiles where id = $1', [officer.id])).toEqual({
    organization_id: null,
  })
  expect(await hasAccount(owner.id)).toBe(false)
})

test('an agency goes with all its people, files and records, but not the operator', async () => {
  const admin = await findPerson('otherAdmin')
  const operator = await findPerson('operator')
  const officer = await findPerson('otherOfficer')
  const client = await signedInClient('otherAdmin')
  await backend.sql('update profiles set organization_id = $1 where id = $2', [admin.organizationId, operator.id])
  await backend.sql(
    'insert into guard_chat_history (user_id, conversation_id, role, content) values ($1, $2, $3, $4)',
    [officer.id, 'c', 'user', 'Hello'],
  )
  const files = client.storage.from('incidents')
  await files.upload(
    `${admin.id}/${admin.organizationId}/incidents/1_door.jpg`,
    new Blob(['x'], { type: 'image/jpeg' }),
  )
  const countOthers = () =>
    readRow('select count(*) from log_entries where organization_id <> $1', [admin.organizationId])
  const others = await countOthers()

  const foreign = await postFunction('delete-organization', { userId: officer.id }, client)
  expect(foreign.body).toEqual({ error: expect.any(String) })

  expect((await postFunction('delete-organization', { userId: admin.id }, client)).body).toEqual({ success: true })
  for (const id of [admin.id, officer.id]) expect(await hasAccount(id)).toBe(false)
  expect(await findPerson('operator')).toEqual({ id: operator.id, organizationId: null })
  expect(await countOthers()).toEqual(others)
  const traces = await backend.sql(
    `select 1 from organizations where id = $1 union all select 1 from log_entries where organization_id = $1
     union all select 1 from guard_chat_history where user_id = $2
     union all select 1 from storage.objects where name like $3`,
    [admin.organizationId, officer.id, `${admin.id}/%`],
  )
  expect(traces).toEqual([])
  expect(await readRow('select action, actor_email from platform_audit_logs order by created_at desc limit 1')).toEqual(
    {
      action: 'delete_organization',
      actor_email: 'admin@other.test',
    },
  )
})

test('hours of a former officer that nobody has approved are never out of reach', async () => {
  const { organizationId } = await findPerson('admin')
  const listed = async () => {
    const { data } = await (await signedInClient('admin')).rpc('list_former_officers')
    return (data ?? []).map(({ id }: { id: string }) => id)
  }
  const add = async (status: string) => {
    const id = crypto.randomUUID()
    await backend.sql(
      `insert into time_logs (user_id, organization_id, date, start_time, end_time, status)
       values ($1, $2, current_date - 100, now() - interval '100 days', now() - interval '99.7 days', $3)`,
      [id, organizationId, status],
    )
    return id
  }
  const [waiting, approved] = [await add('PENDING'), await add('APPROVED')]
  const ids = await listed()
  expect(ids).toContain(waiting)
  expect(ids).not.toContain(approved)
})
