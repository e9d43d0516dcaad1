import { beforeAll, beforeEach, expect, test } from 'vitest'
import { backend, signedInClient } from '../../src/testing/backend'
import { addShift, addSite, findPerson, readRow } from '../../src/testing/rows'

const HOUR = 3_600_000
const toTime = (time: number) => new Date(time).toISOString()

let client: Awaited<ReturnType<typeof signedInClient>>
let officer: Awaited<ReturnType<typeof findPerson>>
let guardId: string

beforeAll(async () => {
  client = await signedInClient('officer')
  officer = await findPerson('officer')
})

beforeEach(async () => {
  for (const table of ['guards', 'log_entries', 'shifts']) {
    await backend.sql(`delete from ${table} where user_id = $1`, [officer.id])
  }
  const guard = await readRow<{ id: string }>('insert into guards (user_id) values ($1) returning id', [officer.id])
  guardId = guard.id
})

/** An entry and a position of one moment, as the backend has stored them. */
async function record(time: number, shiftId?: string, refusal?: string) {
  const id = crypto.randomUUID()
  const row = { shift_id: shiftId, timestamp: toTime(time) }
  const entry = { ...row, id, user_id: officer.id, type: 'INCIDENT', content: 'Safe found open', audience: 'both' }
  expect((await client.from('log_entries').insert(entry)).error).toBeNull()
  expect((await client.rpc('record_path', { p_points: [{ ...row, lat: 1, lng: 1 }] })).error?.code).toBe(refusal)
  return backend.sql(
    `select shift_id, organization_id from log_entries where id = $1
     union select shift_id, organization_id from guard_paths where guard_id = $2 and "timestamp" = $3`,
    [id, guardId, row.timestamp],
  )
}

test('a patrol begins together with its shift, which keeps the site as it was', async () => {
  const siteId = await addSite(officer.organizationId, 'Mill')
  await backend.sql(`insert into checkpoints (site_id, name) values ($1, 'Gate')`, [siteId])
  const shiftId = crypto.randomUUID()
  const claim = { status: 'ON_PATROL', site_id: siteId, shift_id: shiftId, shift_start_time: toTime(Date.now()) }
  await client.from('guards').update(claim).eq('user_id', officer.id)
  await backend.sql(`update sites set name = 'Sold', timezone = 'Asia/Tokyo' where id = $1`, [siteId])
  await backend.sql(`insert into checkpoints (site_id, name) values ($1, 'New door')`, [siteId])
  await client.from('guards').update({ status: 'OFF_DUTY' }).eq('user_id', officer.id)

  const shift = await readRow('select * from shifts where id = $1', [shiftId])
  expect(shift).toMatchObject({ status: 'COMPLETED', site_name: 'Mill', checkpoints: [{ name: 'Gate' }] })
  expect(shift.timezone).not.toBe('Asia/Tokyo')
  expect(await readRow('select shift_id from guards where user_id = $1', [officer.id])).toEqual({ shift_id: null })
})

test('what is recorded belongs to the shift that it names, however close the next one is', async () => {
  const start = Date.now() - HOUR
  const [first, second] = [await addShift(officer, start), await addShift(officer, start + 1000)]
  const foreign = await addShift(await findPerson('admin'), start)
  const rows = {
    'the first, recorded after the second had begun': await record(start + 2000, first),
    'the second, with a position from before': await record(start + 500, second),
    'none, from an older app': await record(start + 3000),
    "somebody else's, whose positions stay on the phone": await record(start + 4000, foreign, '42501'),
    'one that was taken back': await record(start + 5000, crypto.randomUUID()),
  }
  const of = (shift: string | null) => [{ shift_id: shift, organization_id: officer.organizationId }]
  expect(rows).toEqual({
    'the first, recorded after the second had begun': of(first),
    'the second, with a position from before': of(second),
    'none, from an older app': of(second),
    "somebody else's, whose positions stay on the phone": of(null),
    'one that was taken back': of(null),
  })
})

test('hours of a patrol that was never recorded take along what belongs to it', async () => {
  const start = Date.now() - 8 * HOUR
  const before = await addShift(officer, start - HOUR)
  const [own] = await record(start + HOUR)
  expect(own).toMatchObject({ shift_id: before })
  const hours = {
    user_id: officer.id,
    date: '2026-01-01',
    start_time: toTime(start),
    end_time: toTime(start + 2 * HOUR),
  }
  expect((await client.from('time_logs').insert(hours)).error).toBeNull()
  const { shift_id: shiftId } = await readRow('select shift_id from time_logs where start_time = $1', [
    hours.start_time,
  ])
  expect(await backend.sql('select shift_id from log_entries where user_id = $1', [officer.id])).toEqual([
    { shift_id: shiftId },
  ])
})

// Last, for the officer has left.
test('what waited on the phone of somebody who has joined another agency reaches the one that it happened in', async () => {
  const shiftId = await addShift(officer, Date.now() - HOUR)
  const { id } = await readRow<{ id: string }>(`insert into organizations (name) values ('Other') returning id`)
  await backend.sql('update profiles set organization_id = $1 where id = $2', [id, officer.id])
  expect(await record(Date.now() - 1000, shiftId)).toEqual([
    { shift_id: shiftId, organization_id: officer.organizationId },
  ])
  expect(await record(Date.now())).toEqual([{ shift_id: null, organization_id: id }])
})

test('a path ends with its watch, wherever its end was put, and whatever the phone sends later', async () => {
  const start = Date.now() - 9 * HOUR
  const shift = await addShift(officer, start)
  const pass = (hours: number) =>
    client.rpc('record_path', {
      p_points: [{ shift_id: shift, timestamp: toTime(start + hours * HOUR), lat: 1, lng: 1 }],
    })
  for (const hours of [1, 2, 4]) await pass(hours)
  const report = { guard_id: officer.id, shift_id: shift, status: 'COMPLETED', date: toTime(start).slice(0, 10) }
  const times = { shift_start_time: toTime(start), shift_end_time: toTime(start + 3 * HOUR) }
  await client
    .from('shift_reports')
    .insert({ ...report, ...times, end_location_lat: 1 })
    .throwOnError()
  await pass(5)
  const end = async (hours: number) => {
    await backend.sql(
      `update shift_reports set original_shift_end_time = shift_end_time, shift_end_time = $2 where shift_id = $1`,
      [shift, toTime(start + hours * HOUR)],
    )
    return readPath()
  }
  const readPath = async () => (await backend.sql('select from guard_paths where shift_id = $1', [shift])).length
  expect([await readPath(), await end(4.5), await end(1.5)]).toEqual([2, 3, 1])
  expect(await readRow('select end_location_lat from shift_reports where shift_id = $1', [shift])).toEqual({
    end_location_lat: null,
  })
})
