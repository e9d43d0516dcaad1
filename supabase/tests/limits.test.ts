import { beforeAll, expect, test } from 'vitest'
import { backend } from '../../src/testing/backend'
import { readRow } from '../../src/testing/rows'
import { addPerson, type Person } from './attempts'

let agency: string
let admin: Person
let officer: Person
let shift: string

beforeAll(async () => {
  ;({ id: agency } = await readRow<{ id: string }>("insert into organizations (name) values ('Mill') returning id"))
  admin = await addPerson(agency, 'ADMIN')
  officer = await addPerson(agency)
  shift = crypto.randomUUID()
  const start = {
    user_id: officer.id,
    status: 'ON_PATROL',
    shift_id: shift,
    shift_start_time: new Date().toISOString(),
  }
  await officer.client.from('guards').insert(start).throwOnError()
})

const HUGE = 'é\n'.repeat(1_000_000)
const now = () => new Date().toISOString()
const newId = () => ({ id: crypto.randomUUID() as string })
const entry = (row = {}) => ({
  ...{ ...newId(), user_id: officer.id, type: 'INCIDENT', content: 'Smoke', audience: 'both' },
  ...row,
})
const report = (row = {}) => ({
  ...{ ...newId(), guard_id: officer.id, status: 'COMPLETED', date: now().slice(0, 10), shift_start_time: now() },
  ...row,
})

test.each([
  ['log_entries', () => entry({ content: HUGE, metadata: { description: HUGE, severity: 'HIGH' } }), 'severity'],
  ['shift_events', () => ({ shift_id: shift, event_type: 'NOTE', content: HUGE, metadata: { a: HUGE } }), 'NOTE'],
  ['shift_reports', () => report({ summary: HUGE, handoff_notes: `Armed man ${HUGE}` }), 'Armed man'],
  ['admin_alerts', () => ({ type: 'FIRE', officer_id: officer.id, details: HUGE, metadata: { a: [HUGE] } }), 'FIRE'],
  ['feedback_tickets', () => ({ type: 'support', subject: 'Help', message: HUGE, user_id: officer.id }), 'Help'],
])('what an officer sends to %s gets through, cut to a length that others can load', async (table, write, kept) => {
  const row: Record<string, unknown> = { ...newId(), ...write() }
  await officer.client.from(table).insert(row).throwOnError()
  const stored = await readRow<{ text: string }>(`select t::text as text from ${table} t where id = $1`, [row.id])
  expect(stored.text).toContain(kept)
  expect(stored.text.length).toBeLessThan(170_000)
})

test('what members add to records of the agency and of colleagues has an end, too', async () => {
  const event = { p_organization_id: agency, p_actor_id: officer.id, p_action: 'x', p_resource_type: 'user' }
  await officer.client.rpc('log_audit_event', { ...event, p_resource_name: HUGE }).throwOnError()
  const colleague = await addPerson(agency)
  const note = report({ guard_id: colleague.id, handoff_notes: 'Key is lost' })
  await colleague.client.from('shift_reports').insert(note).throwOnError()
  const acknowledged = { handoff_acknowledged_by: { [officer.id]: HUGE } }
  await officer.client.from('shift_reports').update(acknowledged).eq('id', note.id).throwOnError()
  const lengths = await backend.sql(
    `select length(resource_name) < 2e5 as is_short from audit_logs where actor_id = $1
     union all select length(handoff_acknowledged_by::text) < 100 from shift_reports where id = $2`,
    [officer.id, note.id],
  )
  expect(lengths).toEqual([{ is_short: true }, { is_short: true }])
})

test('of a record without end the short values stay whole, of a list the first', async () => {
  const photos = Array.from({ length: 1000 }, (_, n) => `${officer.id}/${n}.jpg`)
  const metadata = { photos, description: HUGE, actionTaken: 'Called', deep: { deeper: HUGE } }
  const row = entry({ metadata })
  await officer.client.from('log_entries').insert(row).throwOnError()
  const stored = await readRow<{ metadata: typeof metadata }>('select metadata from log_entries where id = $1', [
    row.id,
  ])
  expect(stored.metadata.actionTaken).toBe('Called')
  expect(photos).toEqual(expect.arrayContaining(stored.metadata.photos))
  expect(stored.metadata.photos.length).toBeGreaterThan(50)
})

test.each([
  ['settings of a person', () => officer, 'profiles', { settings: { a: HUGE } }, () => officer.id],
  ['the name of a person', () => officer, 'profiles', { name: HUGE }, () => officer.id],
  ['settings of an agency', () => admin, 'organizations', { session_settings: { a: HUGE } }, () => agency],
])('%s without end are refused', async (_, by, table, change, id) => {
  const { error } = await by().client.from(table).update(change).eq('id', id())
  expect(error?.code).toBe('23514')
})

test.each([
  [
    'time_logs',
    100,
    (n: number) => ({ user_id: officer.id, date: '2026-01-05', start_time: minute(n), end_time: minute(n + 1) }),
  ],
  ['log_entries', 5000, () => entry({ metadata: null })],
  ['shifts', 100, (n: number) => ({ user_id: officer.id, start_time: minute(n) })],
  ['admin_alerts', 500, () => ({ type: 'FIRE', officer_id: officer.id, details: 'Smoke' })],
  ['feedback_tickets', 20, () => ({ type: 'support', subject: 'Help', message: 'Help', user_id: officer.id })],
])('one person adds no flood to %s, and may go on the next day', async (table, limit, write) => {
  await backend.sql('delete from daily_usage')
  await backend.sql('insert into daily_usage (id, service, used) values ($1, $2, $3)', [officer.id, table, limit - 9])
  let written = 0
  const send = (count: number) =>
    officer.client.from(table).insert(Array.from({ length: count }, () => write(written++)))
  // The phone keeps what is answered so, and tries again.
  expect((await send(10)).status).toBe(503)
  expect((await send(9)).error).toBeNull()
  expect((await send(1)).status).toBe(503)
  await backend.sql('update daily_usage set day = day - 1')
  expect((await send(1)).error).toBeNull()
})

const minute = (n: number) => new Date(Date.UTC(2026, 0, 5, 0, n)).toISOString()

test('a phone that was dead for a busy month gets all of it through in one day', async () => {
  await backend.sql('delete from daily_usage')
  const worker = await addPerson(agency)
  const days = Array.from({ length: 31 }, (_, n) => Date.UTC(2026, 0, 1 + n, 20))
  const at = (time: number) => new Date(time).toISOString()
  const person = { user_id: worker.id }
  const rows: Record<string, Record<string, unknown>[]> = {
    log_entries: days.flatMap((day) =>
      Array.from({ length: 150 }, (_, n) => ({ ...entry(person), timestamp: at(day + n * 240_000) })),
    ),
    time_logs: days.map((day) => ({
      ...person,
      date: at(day).slice(0, 10),
      start_time: at(day),
      end_time: at(day + 4e7),
    })),
    shift_reports: days.map((day) =>
      report({ guard_id: worker.id, shift_start_time: at(day), shift_end_time: at(day + 4e7) }),
    ),
  }
  for (const [table, sent] of Object.entries(rows)) {
    expect((await worker.client.from(table).insert(sent)).error, table).toBeNull()
  }
}, 60_000)

test('a person stores few public pictures, and adds none to an entry of long ago', async () => {
  const picture = new Blob(['a'], { type: 'image/png' })
  const add = async (n: number) =>
    (await officer.client.storage.from('avatars').upload(`${officer.id}/${n}.png`, picture)).error
  for (let n = 0; n < 20; n++) expect(await add(n)).toBeNull()
  expect(await add(20)).not.toBeNull()

  const waiting = entry({ metadata: { photos: [], isUploadPending: true } })
  await officer.client.from('log_entries').insert(waiting).throwOnError()
  const complete = async () =>
    (await officer.client.rpc('add_entry_files', { p_entry_id: waiting.id, p_photos: ['a.jpg'] })).data
  expect(await complete()).toHaveLength(1)
  await backend.sql("update log_entries set created_at = now() - interval '61 days' where id = $1", [waiting.id])
  expect(await complete()).toHaveLength(0)
})

test('of too many phones of one person the newest count', async () => {
  const phones = Array.from({ length: 1000 }, (_, n) => ({
    user_id: officer.id,
    token: `invented-${n}`,
    platform: 'web',
  }))
  await officer.client.from('device_tokens').insert(phones).throwOnError()
  await officer.client
    .from('device_tokens')
    .upsert({ user_id: officer.id, token: 'new', platform: 'ios' }, { onConflict: 'user_id,token' })
    .throwOnError()
  const kept = await backend.sql('select token from device_tokens where user_id = $1 order by token', [officer.id])
  expect(kept).toHaveLength(20)
  expect(kept.at(-1)).toEqual({ token: 'new' })
})

test('no word of a device lengthens its sign-in or keeps a silent patrol open', async () => {
  const [watcher, patroller] = [await addPerson(agency), await addPerson(agency)]
  const settings = { session_timeout_minutes: 480, idle_timeout_minutes: 1440 }
  await backend.sql('update organizations set session_settings = $1 where id = $2', [settings, agency])
  const far = '9999-01-01T00:00:00Z'
  const row = { user_id: watcher.id, created_at: far, last_active_at: far }
  const report = () =>
    watcher.client
      .from('user_sessions')
      .insert({ ...row, browser: crypto.randomUUID() })
      .throwOnError()
  await report()
  await backend.sql("update auth.sessions set created_at = now() - interval '3 days' where user_id = $1", [watcher.id])
  await backend.sql('select run_jobs()')
  await report()
  // One that says it is over has had its notice.
  const isSignedIn = async () => (await watcher.client.auth.getUser()).error === null
  const [open] = await backend.sql('select sign_out_at from user_sessions where user_id = $1 and is_active', [
    watcher.id,
  ])
  expect([open?.sign_out_at, await isSignedIn()]).toEqual([expect.anything(), true])
  const over = { is_active: false, created_at: far, last_active_at: far }
  await watcher.client.from('user_sessions').update(over).eq('user_id', watcher.id).throwOnError()

  const { client, id } = patroller
  await client.from('guards').insert({ user_id: id, status: 'ON_PATROL', updated_at: far }).throwOnError()
  await client.from('guards').update({ updated_at: far }).eq('user_id', id).throwOnError()
  const heard = await readRow('select updated_at <= now() as is_past from guards where user_id = $1', [id])
  expect(heard).toEqual({ is_past: true })
  await backend.sql('select run_jobs()')
  expect(await isSignedIn()).toBe(false)
})
