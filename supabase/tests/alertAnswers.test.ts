import { beforeEach, expect, test } from 'vitest'
import { backend, signedInClient } from '../../src/testing/backend'
import { findPerson } from '../../src/testing/rows'

const [admin, officer, stranger] = await Promise.all([
  signedInClient('admin'),
  signedInClient('officer'),
  signedInClient('otherAdmin'),
])
const { id: officerId } = await findPerson('officer')

beforeEach(async () => {
  await backend.sql('delete from admin_alerts')
})

async function raise(row = {}): Promise<string> {
  const id = crypto.randomUUID()
  const call = { id, type: 'EMERGENCY', details: 'Help', officer_id: officerId, ...row }
  await officer.from('admin_alerts').insert(call).throwOnError()
  return id
}

test('one administrator of the agency answers, and the first answer stays', async () => {
  const forged = { answered_at: new Date().toISOString(), answered_by_name: 'Nobody' }
  const answer = { p_alert_id: await raise(forged) }
  expect((await officer.rpc('answer_alert', answer)).error?.code).toBe('42501')
  expect((await stranger.rpc('answer_alert', answer)).data?.id ?? null).toBeNull()
  const [stored] = await backend.sql('select answered_at from admin_alerts')
  expect(stored).toEqual({ answered_at: null })

  const first = await admin.rpc('answer_alert', answer)
  expect(first.data).toMatchObject({ read: true, answered_by_name: 'Dana Whitfield' })
  expect((await admin.rpc('answer_alert', answer)).data).toEqual(first.data)
})

test('who answers at the desk of the caller, who is out on patrol, is not taken for the caller', async () => {
  const { id } = await findPerson('admin')
  const call = { type: 'EMERGENCY', details: 'Help', officer_id: id }
  const { data: raised } = await admin.from('admin_alerts').insert(call).select('id').single().throwOnError()
  const { data } = await admin.rpc('answer_alert', { p_alert_id: raised.id })
  expect(data.answered_by_name).toBe("Somebody at Dana Whitfield's screen")
})

test('neither a huge alert nor a flood of lesser ones keeps a call for help from the screens', async () => {
  const call = await raise({ details: 'x'.repeat(1e6), metadata: { phone: '555', photo: 'y'.repeat(1e6) } })
  const incident = await raise({ type: 'FIRE', metadata: { incidentId: 'gate' } })
  await backend.sql(
    `insert into admin_alerts (type, details, officer_id, organization_id)
     select 'GUARD_UNRESPONSIVE', 'Flood', officer_id, organization_id from admin_alerts, generate_series(1, 400)`,
  )
  const { data } = await admin.rpc('read_alerts')
  expect(data).toHaveLength(300)
  expect(data).toMatchObject([{ id: call, metadata: { phone: '555' } }, { id: incident }, ...data.slice(2)])
  expect(JSON.stringify(data[0]).length).toBeLessThan(7000)
  // Nor do the many calls of somebody else, which are younger.
  await backend.sql(
    `insert into admin_alerts (type, details, organization_id) select 'EMERGENCY', 'Flood', organization_id
     from admin_alerts, generate_series(1, 400) where id = $1`,
    [call],
  )
  expect((await admin.rpc('read_alerts')).data.slice(0, 2)).toContainEqual(expect.objectContaining({ id: call }))
  expect((await stranger.rpc('read_alerts')).data).toEqual([])
})

test('no desk hears of a missed round that was walked since, neither at first nor when it asks for news', async () => {
  const { id, organizationId } = await findPerson('officer')
  await backend.sql(
    `insert into guards (user_id, organization_id, status, shift_start_time)
     values ($1, $2, 'ON_PATROL', now() - interval '2 hours')
     on conflict (user_id) do update set status = excluded.status, shift_start_time = excluded.shift_start_time`,
    [id, organizationId],
  )
  // The demo's watches have all ended.
  await backend.sql('delete from shifts where user_id = $1', [id])
  // The phone had no line for ten minutes.
  const occurred_at = new Date(Date.now() - 600_000).toISOString()
  await raise({ type: 'MISSED_SCAN', occurred_at, metadata: { checkpointId: 'gate' } })
  const readMissed = async () => {
    const desks = [{}, { p_since: new Date(Date.now() - 60_000).toISOString() }]
    const answers = await Promise.all(desks.map((desk) => admin.rpc('read_alerts', desk).throwOnError()))
    return answers.map(({ data }) => data.length)
  }
  const record = (userId: string, type: string, metadata = {}, minutesAgo = 5) =>
    backend.sql(
      `insert into log_entries (user_id, organization_id, type, content, audience, "timestamp", metadata)
       values ($1, $2, $3, '', 'both', now() - $5 * interval '1 minute', $4)`,
      [userId, organizationId, type, JSON.stringify(metadata), minutesAgo],
    )
  await record(id, 'SCAN', { checkpointId: 'roof' })
  expect(await readMissed()).toEqual([1, 1])
  const colleague = (await findPerson('admin')).id
  await record(colleague, 'SCAN', { checkpointId: 'gate' }, 150)
  expect(await readMissed()).toEqual([1, 1])
  await record(colleague, 'SCAN', { checkpointId: 'gate' }, 40)
  expect(await readMissed(), 'by a colleague whose phone had no line').toEqual([0, 0])

  // Of somebody beside a walking colleague, any word takes it back.
  await backend.sql('delete from log_entries where user_id = $1 and "timestamp" > $2', [id, occurred_at])
  await raise({ type: 'MISSED_SCAN', occurred_at, details: 'Ann has recorded nothing' })
  await record(id, 'SYSTEM')
  expect(await readMissed()).toEqual([1, 1])
  await record(id, 'OBSERVATION')
  expect(await readMissed()).toEqual([0, 0])
})

test('whoever takes over the desk learns of officers who are silent for days, and of those last heard again', async () => {
  await backend.sql(
    `insert into admin_alerts (type, details, officer_id, organization_id, timestamp)
     select type, 'Ann', p.id, p.organization_id, now() - make_interval(hours => hours) from profiles p, (
       values ('GUARD_UNRESPONSIVE', 170), ('GUARD_UNRESPONSIVE', 60), ('GUARD_HEARD_AGAIN', 50), ('FIRE', 4),
         ('GUARD_HEARD_AGAIN', 3), ('GUARD_UNRESPONSIVE', 2)
     ) earlier (type, hours) where p.id = $1`,
    [officerId],
  )
  const { data } = await admin.rpc('read_alerts')
  expect(data.map(({ type }: { type: string }) => type)).toEqual(['GUARD_UNRESPONSIVE', 'GUARD_HEARD_AGAIN'])
  const week = { p_since: new Date(Date.now() - 150 * 3_600_000).toISOString() }
  expect((await admin.rpc('read_alerts', week)).data, 'nor does one that has slept').toHaveLength(3)

  // A colleague has found the officer while this desk was closed.
  await backend.sql(
    `update admin_alerts set answered_at = now(), timestamp = now() - make_interval(hours => case type when 'GUARD_HEARD_AGAIN' then 2 else 3 end)
     where type <> 'FIRE' and timestamp > now() - interval '4 hours'`,
  )
  const rows = (await admin.rpc('read_alerts')).data as Record<string, unknown>[]
  expect(rows.filter((row) => row.type === 'GUARD_UNRESPONSIVE' && row.answered_at)).toHaveLength(1)
})

test('whoever is said to be safe has no call for help left open, but for a later one', async () => {
  await raise()
  const search = await raise({ type: 'GUARD_UNRESPONSIVE' })
  const later = await raise()
  await admin.rpc('answer_alert', { p_alert_id: search })
  expect(await backend.sql('select id from admin_alerts where answered_at is null')).toEqual([{ id: later }])
})

test('the audit trail tells who called off the search for a silent officer', async () => {
  await backend.sql("delete from audit_logs where action = 'silence_answered'")
  const silence = { type: 'GUARD_UNRESPONSIVE', details: 'Ann Reed at Mill: phone silent.' }
  for (const id of [await raise(silence), await raise()]) await admin.rpc('answer_alert', { p_alert_id: id })
  const lines = await backend.sql("select actor_email, resource_name from audit_logs where action = 'silence_answered'")
  expect(lines).toEqual([{ actor_email: 'admin@demo.test', resource_name: silence.details }])
})
