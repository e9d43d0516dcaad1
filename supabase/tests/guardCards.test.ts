import { beforeAll, beforeEach, expect, test } from 'vitest'
import { backend } from '../../src/testing/backend'
import { postFunction } from '../../src/testing/functions'
import { addSite, findPerson, readRow } from '../../src/testing/rows'
import { addPerson, type Person } from './attempts'

// At the site it is still 9 March, in the west as well as on the clock of the server's day.
const BEGAN = '2026-03-10T05:00:00Z'

let officer: Person
let site: string

beforeAll(async () => {
  const { organizationId } = await findPerson('admin')
  officer = await addPerson(organizationId)
  site = await addSite(organizationId, 'Pier')
  await backend.sql("update sites set timezone = 'America/Los_Angeles' where id = $1", [site])
})

beforeEach(async () => {
  await backend.sql('delete from guards where user_id = $1', [officer.id])
  await backend.sql('delete from guard_cards where user_id = $1', [officer.id])
})

const addCard = (changes: object) =>
  backend.sql(
    `insert into guard_cards select * from jsonb_populate_record(null::guard_cards, jsonb_build_object(
       'user_id', $1::text, 'type', 'ARMED', 'created_at', now(), 'updated_at', now(),
       'validation_status', 'validated', 'front_image_url', 'front.jpg', 'expiration', '2026-03-09T00:00:00Z'
     ) || $2::jsonb)`,
    [officer.id, JSON.stringify(changes)],
  )
const start = async (row: object = {}) => {
  const patrol = { user_id: officer.id, status: 'ON_PATROL', site_id: site, shift_start_time: BEGAN, ...row }
  return (await officer.client.from('guards').upsert(patrol, { onConflict: 'user_id' })).error?.message
}
const REFUSED = expect.stringContaining('valid Guard Card')

test.each<[string, object | null, boolean]>([
  ['none', null, false],
  ['one under review', { validation_status: 'pending_review' }, false],
  ['a rejected one', { validation_status: 'rejected' }, false],
  ['one without a picture', { front_image_url: '' }, false],
  ['one without a date', { expiration: null }, false],
  ['one that ended the day before', { expiration: '2026-03-08T00:00:00Z' }, false],
  ['one on its last day at the site', {}, true],
  ['an older word for "validated"', { validation_status: 'Approved' }, true],
])('a patrol needs a valid card: %s', async (_, card, isAllowed) => {
  if (card) await addCard(card)
  expect(await start()).toEqual(isAllowed ? undefined : REFUSED)
  const shifts = await backend.sql('select from shifts where user_id = $1 and start_time = $2', [officer.id, BEGAN])
  await backend.sql('delete from shifts where user_id = $1', [officer.id])
  expect(shifts).toHaveLength(isAllowed ? 1 : 0)
})

test('no detour leads around it', async () => {
  const shift = { id: crypto.randomUUID(), user_id: officer.id, start_time: new Date().toISOString() }
  await officer.client.from('shifts').insert(shift).throwOnError()
  expect(await start({ shift_id: shift.id })).toEqual(REFUSED)
  expect(await start({ status: 'IDLE' })).toBeUndefined()
  expect(await start()).toEqual(REFUSED)
  const card = { user_id: officer.id, counted_until: '9999-01-01T00:00:00Z' }
  await officer.client.from('guard_cards').insert(card).throwOnError()
  await officer.client.from('guard_cards').update(card).eq('user_id', officer.id).throwOnError()
  expect(await start()).toEqual(REFUSED)
})

test('a card that changes after the start stops no patrol, nor one that is told late', async () => {
  await addCard({ expiration: '2099-01-01T00:00:00Z' })
  const began = new Date(Date.now() - 3_600_000).toISOString()
  expect(await start({ shift_start_time: began })).toBeUndefined()
  await backend.sql("update guard_cards set validation_status = 'rejected' where user_id = $1", [officer.id])
  // The running one goes on through an incident.
  const { shift_id } = await readRow('select shift_id from guards where user_id = $1', [officer.id])
  expect(await start({ shift_id, status: 'INCIDENT' })).toBeUndefined()
  expect(await start({ shift_id, status: 'IDLE' })).toBeUndefined()
  expect(await start({ shift_id })).toBeUndefined()
  await backend.sql('delete from guards where user_id = $1', [officer.id])
  expect(await start({ shift_start_time: began })).toBeUndefined()
  await backend.sql('delete from guards where user_id = $1', [officer.id])
  expect(await start({ shift_start_time: new Date(Date.now() + 1000).toISOString() })).toEqual(REFUSED)
})

test('the office hears of a card that waits for its approval, once, by its own clock', async () => {
  const card = { user_id: officer.id, front_image_url: 'a/front.jpg', validation_status: 'validated' }
  await officer.client.from('guard_cards').insert(card).throwOnError()
  const renewed = { front_image_url: 'b/front.jpg', validation_status: 'pending_review' }
  await officer.client.from('guard_cards').update(renewed).eq('user_id', officer.id).throwOnError()
  const alerts = await backend.sql(
    `update admin_alerts set timestamp = '2026-12-26T06:11:00Z'
     where officer_id = $1 and type = 'CREDENTIAL_REVIEW' returning id`,
    [officer.id],
  )
  expect(alerts).toHaveLength(1)
  await postFunction('run-task', { task: 'send_alerts' }, backend.serviceKey)
  const mail = await readRow("select payload ->> 'text' as text from outbox where alert_id = $1 and kind = 'email'", [
    alerts[0]?.id,
  ])
  expect(mail.text).toMatch(/^Time: Dec 25, 2026, 10:11\sPM PST$/m)
  await backend.sql("update guard_cards set validation_status = 'validated' where user_id = $1", [officer.id])
  expect(await readRow('select read from admin_alerts where officer_id = $1', [officer.id])).toEqual({ read: true })
})
