import { beforeAll, expect, test } from 'vitest'
import { backend } from '../../src/testing/backend'
import { postFunction } from '../../src/testing/functions'
import { readRow } from '../../src/testing/rows'
import { addPerson, type Person } from './attempts'

// Limits keep floods away. An agency with 2,000 people, 20 administrators and 250 clients is none.

let agency: string
let admin: Person
let officer: Person

beforeAll(async () => {
  ;({ id: agency } = await readRow<{ id: string }>("insert into organizations (name) values ('Meridian') returning id"))
  admin = await addPerson(agency, 'ADMIN')
  officer = await addPerson(agency)
  await backend.sql(
    `insert into auth.users (id, email) select gen_random_uuid(), 'desk' || n || '@meridian.test' from generate_series(2, 20) n`,
  )
  await backend.sql(
    "update profiles set organization_id = $1, role = 'ADMIN', is_active = true where email like 'desk%@meridian.test'",
    [agency],
  )
})

/** Whatever else the agency has used today. */
const use = (service: string, used: number, id = agency) =>
  backend.sql('insert into daily_usage (id, service, used) values ($1, $2, $3)', [id, service, used])

const NIGHT = Date.now() - 12 * 3_600_000
const list = <Row>(count: number, write: (n: number) => Row) => Array.from({ length: count }, (_, n) => write(n))

test.each<[string, () => Promise<unknown>, unknown]>([
  [
    'an officer scans every two minutes for twelve hours, takes 60 photos, and is located every ten seconds',
    async () => {
      const shift = crypto.randomUUID()
      const at = (seconds: number) => new Date(NIGHT + seconds * 1000).toISOString()
      const { client, id } = officer
      await client
        .from('guards')
        .insert({ user_id: id, status: 'ON_PATROL', shift_id: shift, shift_start_time: at(0) })
        .throwOnError()
      const entry = { user_id: id, shift_id: shift, audience: 'both' }
      const scans = list(360, (n) => ({ ...entry, type: 'SCAN', content: 'Gate', timestamp: at(n * 120) }))
      const photos = list(60, (n) => ({
        ...{ ...entry, type: 'OBSERVATION', content: 'Photo', timestamp: at(n * 720) },
        metadata: { storagePaths: list(10, () => `${id}/${agency}/${crypto.randomUUID()}.jpg`) },
      }))
      await client.from('log_entries').insert(scans).throwOnError()
      await client.from('log_entries').insert(photos).throwOnError()
      await client
        .from('shift_events')
        .insert(scans.map(({ content }) => ({ shift_id: shift, event_type: 'SCAN', content })))
        .throwOnError()
      const points = list(4320, (n) => ({ shift_id: shift, lat: 37.8, lng: -122.3, timestamp: at(n * 10) }))
      await client.rpc('record_path', { p_points: points }).throwOnError()
      return readRow(
        `select (select count(*)::integer from log_entries where shift_id = $1) as entries,
           (select count(*)::integer from guard_paths where shift_id = $1) as positions,
           (select min(jsonb_array_length(metadata -> 'storagePaths')) from log_entries where shift_id = $1) as photos`,
        [shift],
      )
    },
    { entries: 420, positions: 4320, photos: 10 },
  ],
  [
    'one bad night of an officer is 40 alerts, and each is mailed to all administrators',
    async () => {
      const alerts = list(40, () => ({ type: 'FIRE', details: 'Smoke', officer_id: officer.id }))
      await officer.client.from('admin_alerts').insert(alerts).throwOnError()
      return readRow("select count(*)::integer as mails from outbox where kind = 'email' and alert_id is not null")
    },
    { mails: 800 },
  ],
  [
    "one administrator approves the month's 6,000 shifts in a day",
    async () => {
      const day = { date: '2026-03-02', start_time: '2026-03-02T08:00Z', end_time: '2026-03-02T16:00Z' }
      await officer.client
        .from('time_logs')
        .insert({ user_id: officer.id, ...day })
        .throwOnError()
      await use('audit_logs', 5999, admin.id)
      const hours = admin.client.from('time_logs').update({ status: 'APPROVED' }).eq('user_id', officer.id)
      return (await hours.eq('date', day.date).select('status').throwOnError()).data
    },
    [{ status: 'APPROVED' }],
  ],
  [
    'all 2,000 people are invited on the first day',
    async () => {
      await use('email', 1999)
      return (await postFunction('send-invite-email', { to: 'last@people.test', name: 'Last' }, admin.client)).status
    },
    200,
  ],
  [
    'each of 250 clients gets a letter in the first week',
    async () => {
      await use('letter', 249)
      return (
        await postFunction('send-email', { to: 'client@mill.test', subject: 'Hello', html: 'Hello' }, admin.client)
      ).status
    },
    200,
  ],
  [
    'each of 250 clients gets a report every day and every month',
    async () => {
      const schedules = list(500, (n) => ({
        ...{ organization_id: agency, name: `Client ${n}`, recipients: [`client${n}@mill.test`] },
        ...{ report_type: 'shift_summary', frequency: n % 2 === 0 ? 'daily' : 'monthly' },
      }))
      return (await admin.client.from('scheduled_reports').insert(schedules)).error
    },
    null,
  ],
])('%s', async (_, run, expected) => {
  expect(await run()).toEqual(expected)
})

test('two administrators set up a report for each of 150 sites', async () => {
  const { id } = await readRow<{ id: string }>("insert into organizations (name) values ('Harbor') returning id")
  const [owner] = await Promise.all([addPerson(id, 'ADMIN'), addPerson(id, 'ADMIN')])
  const sites = list(150, (n) => ({ id: crypto.randomUUID(), organization_id: id, name: `Site ${n}` }))
  await owner.client.from('sites').insert(sites).throwOnError()
  const schedules = sites.map(({ id: site, name }, n) => ({
    ...{ organization_id: id, name, recipients: [`client${n}@mill.test`], site_ids: [site] },
    ...{ report_type: 'shift_summary', frequency: 'daily' },
  }))
  expect((await owner.client.from('scheduled_reports').insert(schedules)).error).toBeNull()
})
