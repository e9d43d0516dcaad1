import type { SupabaseClient } from '@supabase/supabase-js'
import { beforeEach, expect, test } from 'vitest'
import { backend } from '../../src/testing/backend'
import { addShift, findPerson, readRow } from '../../src/testing/rows'
import { addPerson, movePerson } from './attempts'

const HOUR = 3_600_000
const PHOTO = new Blob([new Uint8Array([1])], { type: 'image/jpeg' })
const toTime = (time: number) => new Date(time).toISOString()

let agency: string
let other: string
let phone: SupabaseClient
let officer: string
let shift: string
let start: number

/** An officer whose phone has had no network for most of a shift that the office has ended. */
beforeEach(async () => {
  agency = (await findPerson('admin')).organizationId
  other = (await findPerson('otherAdmin')).organizationId
  const person = await addPerson(agency)
  phone = person.client
  officer = person.id
  start = Date.now() - 3 * HOUR
  shift = await addShift({ id: officer, organizationId: agency }, start)
  await backend.sql('insert into guards (user_id, organization_id) values ($1, $2)', [officer, agency])
  await backend.sql('select close_shift($1, $2)', [officer, toTime(start + HOUR)])
})

const leave = {
  'has joined another agency': () => movePerson(officer, other),
  'was removed': () => backend.sql('update profiles set is_active = false where id = $1', [officer]),
}
const departures = Object.entries(leave)

/** What the phone sends as soon as it has a network, as the app does; resolves to the refusals. */
async function sendAll(time: number) {
  const id = crypto.randomUUID()
  const once = { onConflict: 'id', ignoreDuplicates: true }
  const happened = { user_id: officer, shift_id: shift, timestamp: toTime(time) }
  const entry = { id, ...happened, type: 'INCIDENT', content: 'Safe found open', audience: 'both' }
  const metadata = { photos: [], videos: [], isUploadPending: true }
  const alert = { id, type: 'THEFT', details: 'Safe', officer_id: officer, occurred_at: toTime(time) }
  const report = { guard_id: officer, shift_id: shift, status: 'COMPLETED', date: toTime(start).slice(0, 10) }
  const times = { shift_start_time: toTime(start), shift_end_time: toTime(time) }
  const path = `${officer}/${agency}/incidents/${id}.jpg`
  const answers = {
    entry: await phone.from('log_entries').upsert({ ...entry, metadata }, once),
    alert: await phone.from('admin_alerts').upsert({ ...alert, metadata: { shiftId: shift } }, once),
    report: await phone
      .from('shift_reports')
      .insert({ ...report, ...times })
      .select('*')
      .single(),
    position: await phone.rpc('record_path', { p_points: [{ ...happened, lat: 1, lng: 1 }] }),
    photo: await phone.storage.from('incidents').upload(path, PHOTO, { upsert: true }),
    link: await phone.rpc('add_entry_files', { p_entry_id: id, p_photos: [path], p_is_last: true }),
  }
  const refused = Object.entries(answers).flatMap(([name, { error }]) => (error ? [name] : []))
  return { id, path, refused }
}

const countRows = (table: string, column: string, organization: string) =>
  readRow<{ count: number }>(`select count(*)::int from ${table} where ${column} = $1 and organization_id = $2`, [
    officer,
    organization,
  ])

test('what is recorded on a phone that slept through the change to the next site belongs there', async () => {
  const site = await readRow<{ id: string }>('select id from sites where organization_id = $1 limit 1', [agency])
  const next = await addShift({ id: officer, organizationId: agency }, start + 1.5 * HOUR, site.id)
  const record = async (hours: number, type: string) => {
    const [id, timestamp] = [crypto.randomUUID(), toTime(start + hours * HOUR)]
    const metadata = { offSiteWarning: true }
    const entry = { id, user_id: officer, shift_id: shift, timestamp, type, content: 'x', audience: 'both', metadata }
    await phone.from('log_entries').insert(entry).throwOnError()
    const event = { shift_id: shift, event_type: type, metadata: { originalLogId: id } }
    await phone.from('shift_events').insert(event).throwOnError()
    return readRow(
      `select e.shift_id, e.site_id, v.shift_id as event, e.metadata ? 'offSiteWarning' as is_off_site from log_entries e
       join shift_events v on v.metadata ->> 'originalLogId' = e.id::text where e.id = $1`,
      [id],
    )
  }
  expect(await record(2, 'INCIDENT')).toEqual({ shift_id: next, site_id: site.id, event: next, is_off_site: false })
  const last = { shift_id: shift, site_id: null, event: shift, is_off_site: true }
  expect(await record(0.5, 'INCIDENT')).toEqual(last)
  expect(await record(1.2, 'INCIDENT'), 'the office has ended it too early').toEqual(last)
  expect(await record(2, 'SCAN'), 'read where it hangs').toEqual(last)
})

test.each(departures)(
  'what waited on the phone of an officer who %s goes to the agency of its shift',
  async (_, go) => {
    await go()
    const { id, path, refused } = await sendAll(start + 1.5 * HOUR)
    expect(refused).toEqual([])
    for (const [table, column] of [
      ['log_entries', 'user_id'],
      ['admin_alerts', 'officer_id'],
      ['shift_reports', 'guard_id'],
      ['guard_paths', 'user_id'],
    ] as const) {
      expect([await countRows(table, column, agency), await countRows(table, column, other)], table).toEqual([
        { count: 1 },
        { count: 0 },
      ])
    }
    expect(await readRow('select metadata from log_entries where id = $1', [id])).toEqual({
      metadata: { photos: [path], videos: [] },
    })

    for (const table of ['log_entries', 'shift_reports', 'admin_alerts', 'shifts', 'shift_events']) {
      expect((await phone.from(table).select('id')).data, table).toEqual([])
    }
    expect((await phone.storage.from('incidents').download(path)).error).not.toBeNull()
  },
)

test.each([
  ['1 hour', [], 1],
  ['25 hours', ['entry', 'alert'], 0],
])('what an officer records %s after the removal, not knowing of it: %j refused', async (ago, expected, positions) => {
  await leave['was removed']()
  await backend.sql('update profiles set deactivated_at = now() - $2::interval where id = $1', [officer, ago])
  const { refused } = await sendAll(Date.now())
  expect(refused).toEqual(expected)
  expect(await countRows('guard_paths', 'user_id', agency)).toEqual({ count: positions })
})

test('the own hours stay with whoever has left', async () => {
  await leave['has joined another agency']()
  const { data } = await phone.from('time_logs').select('shift_id')
  expect(data).toEqual([{ shift_id: shift }])
})

test.each([
  [{ storagePath: 'a' }, { storagePath: 'new' }],
  [{ storagePaths: ['a'] }, { storagePaths: ['a', 'new'] }],
  [
    { photos: ['new'], videos: [] },
    { photos: ['new'], videos: ['film'] },
  ],
])('late files join those of the entry: %j', async (known, expected) => {
  const { id } = await readRow<{ id: string }>(
    `insert into log_entries (user_id, type, content, audience, metadata)
     values ($1, 'IMAGE', 'Gate', 'both', $2) returning id`,
    [officer, { ...known, note: 'open', isUploadPending: true }],
  )
  const add = async (files: object) => (await phone.rpc('add_entry_files', { p_entry_id: id, ...files }).single()).data
  expect(await add({})).toEqual({ organization_id: agency, is_pending: true })
  const videos = 'photos' in expected ? {} : { videoStoragePaths: ['film'], videoCount: 1 }
  expect(await add({ p_photos: ['new'], p_videos: ['film'], p_is_last: true })).toMatchObject({ is_pending: false })
  expect(await add({ p_photos: ['later'] })).toMatchObject({ is_pending: false })
  expect(await readRow('select metadata from log_entries where id = $1', [id])).toEqual({
    metadata: { ...expected, ...videos, note: 'open' },
  })
})
