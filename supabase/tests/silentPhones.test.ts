import { beforeAll, beforeEach, expect, test } from 'vitest'
import { backend } from '../../src/testing/backend'
import { postFunction } from '../../src/testing/functions'
import { addShift, readRow } from '../../src/testing/rows'
import { addPerson, type Person } from './attempts'

const MINUTE = 60_000
/** After a day, the jobs close a patrol. */
const SILENT_MINUTES = 25 * 60
const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * MINUTE).toISOString()

let agency: string
let officer: Person
let office: Person

beforeAll(async () => {
  ;({ id: agency } = await readRow<{ id: string }>(
    "insert into organizations (name) values ('Silent Watch') returning id",
  ))
  office = await addPerson(agency, 'ADMIN')
  officer = await addPerson(agency)
  await backend.sql("update profiles set name = 'Ann Reed' where id = $1", [officer.id])
  // Other people's patrols are not what these tests count.
  await backend.sql('delete from guards')
})

beforeEach(async () => {
  for (const [table, column] of [
    ['guards', 'user_id'],
    ['log_entries', 'user_id'],
    ['shift_reports', 'guard_id'],
    ['shifts', 'user_id'],
    ['admin_alerts', 'officer_id'],
  ]) {
    await backend.sql(`delete from ${table} where ${column} = $1`, [officer.id])
  }
  await backend.sql("update app.job_runs set ran_at = now(), unbroken_since = now() - interval '1 day'")
})

/** A patrol whose phone was last heard so many minutes ago; resolves to its shift. */
async function startPatrol(silentMinutes: number, cadenceMinutes: number | null = 15, timezone = 'Asia/Tokyo') {
  const site = await readRow<{ id: string }>(
    "insert into sites (organization_id, name, timezone) values ($1, 'Mill', $2) returning id",
    [agency, timezone],
  )
  await backend.sql(
    `insert into checkpoints (site_id, name, required_cadence_min, created_at)
     select $1, 'Gate', minutes, '2026-01-01' from unnest(array[$2::integer, 480]) minutes where $2 is not null`,
    [site.id, cadenceMinutes],
  )
  const person = { id: officer.id, organizationId: agency }
  const shift = await addShift(person, Date.now() - (silentMinutes + 60) * MINUTE, site.id)
  await backend.sql(
    "insert into guards (user_id, status, shift_id, site_id, updated_at) values ($1, 'ON_PATROL', $2, $3, $4)",
    [officer.id, shift, site.id, minutesAgo(silentMinutes)],
  )
  return shift
}

/** The alerts that one run of the jobs adds. */
async function findNews(): Promise<unknown[]> {
  const read = () =>
    backend.sql<{ type: string }>('select type from admin_alerts where officer_id = $1 order by timestamp', [
      officer.id,
    ])
  const known = await read()
  await backend.sql('select alert_silences()')
  return (await read()).slice(known.length).map(({ type }) => type)
}
const hear = (silentMinutes: number) =>
  backend.sql('update guards set updated_at = $2 where user_id = $1', [officer.id, minutesAgo(silentMinutes)])

test('a silent phone alerts the agency once, tells when it is back, and alerts again when it falls silent anew', async () => {
  await startPatrol(40)
  // All in one run: nobody waits for the mail until the next.
  const { body } = await postFunction('run-jobs', {}, backend.serviceKey)
  expect(body).toMatchObject({ sent_alert_messages: 1 })
  const alert = await readRow(
    `select a.type, a.details, a.occurred_at = g.updated_at as "isSinceThen", o.payload ->> 'subject' as subject
     from admin_alerts a join outbox o on o.alert_id = a.id join guards g on g.user_id = officer_id where officer_id = $1`,
    [officer.id],
  )
  expect(alert).toMatchObject({
    type: 'GUARD_UNRESPONSIVE',
    details: 'Ann Reed at Mill: phone silent. Please check on the officer.',
    subject: '[ALERT] Ann Reed at Mill: GUARD_UNRESPONSIVE',
    isSinceThen: true,
  })
  expect(await findNews()).toEqual([])
  await hear(0)
  expect([await findNews(), await findNews()]).toEqual([['GUARD_HEARD_AGAIN'], []])
  await hear(31)
  expect([await findNews(), await findNews()]).toEqual([['GUARD_UNRESPONSIVE'], []])
})

test('mail and push of a silence say when the phone was last heard, not that the news itself is old', async () => {
  await startPatrol(300)
  await backend.sql("insert into device_tokens (user_id, token, platform) values ($1, 'desk', 'android')", [office.id])
  await postFunction('run-jobs', {}, backend.serviceKey)
  const messages = await backend.sql<{ words: string }>(
    `select coalesce(o.payload ->> 'body', o.payload ->> 'text') as words
     from outbox o join admin_alerts a on a.id = o.alert_id where a.officer_id = $1 order by o.kind`,
    [officer.id],
  )
  await backend.sql("delete from device_tokens where token = 'desk'")
  expect(messages.map(({ words }) => words)).toEqual([
    expect.stringMatching(/^Time: last heard [A-Z][a-z]{2} \d+/m),
    expect.stringMatching(/^Last heard 5h 0m ago: Ann Reed at Mill: phone silent/),
  ])
})

test('a mail that had failed sends nobody out to look for an officer who is back', async () => {
  await startPatrol(40)
  await findNews()
  await backend.sql("update outbox set error = 'Busy', due_at = now() where user_id = $1", [officer.id])
  await hear(0)
  expect(await findNews()).toEqual(['GUARD_HEARD_AGAIN'])
  const told = await backend.sql(
    "select alert ->> 'type' as type from claim_alert_messages(100) where alert ->> 'officer_id' = $1",
    [officer.id],
  )
  expect(told).toEqual([{ type: 'GUARD_HEARD_AGAIN' }])
})

test('the second push of a call for help says that nobody has answered', async () => {
  await backend.sql("insert into device_tokens (user_id, token, platform) values ($1, 'desk', 'android')", [office.id])
  const { id } = await readRow<{ id: string }>(
    `insert into admin_alerts (type, officer_id, organization_id, details) values ('EMERGENCY', $1, $2, 'Ann at Mill: Help')
     returning id`,
    [officer.id, agency],
  )
  await postFunction('run-jobs', {}, backend.serviceKey)
  await backend.sql(`update admin_alerts set "timestamp" = now() - interval '11 minutes' where id = $1`, [id])
  await postFunction('run-jobs', {}, backend.serviceKey)
  await backend.sql("delete from device_tokens where token = 'desk'")
  const pushes = await backend.sql<{ body: string }>(
    "select payload ->> 'body' as body from outbox where alert_id = $1 and kind = 'push' order by id",
    [id],
  )
  expect(pushes.map(({ body }) => body)).toEqual(['Ann at Mill: Help', 'Still unanswered. 11m ago: Ann at Mill: Help'])
})

test('a phone that dies with a call for help is missed after a quarter of an hour, until its officer does something', async () => {
  const shift = await startPatrol(20, 60)
  expect(await findNews()).toEqual([])
  await backend.sql(
    `insert into admin_alerts (organization_id, officer_id, type, details, "timestamp") values ($1, $2, 'EMERGENCY', 'Help', $3)`,
    [agency, officer.id, minutesAgo(20)],
  )
  await backend.sql('update shifts set site_location_lat = 37.8, site_location_lng = -122.3 where id = $1', [shift])
  await backend.sql(
    `update guards set battery_level = 2, updated_at = updated_at, current_location_lat = 37.8, current_location_lng = -122.3,
       current_location_timestamp = $2 where user_id = $1`,
    [officer.id, minutesAgo(22)],
  )
  // That of the call.
  await backend.sql(
    `insert into log_entries (user_id, shift_id, type, content, audience, location_lat, location_lng, location_timestamp, "timestamp")
     values ($1, $2, 'INCIDENT', 'Help', 'both', 37.8, -122.28, $3, $3)`,
    [officer.id, shift, minutesAgo(21)],
  )
  expect(await findNews()).toEqual(['GUARD_UNRESPONSIVE'])
  const told =
    "select details, metadata -> 'hasCalled' as called from admin_alerts where officer_id = $1 and type = 'GUARD_UNRESPONSIVE'"
  expect(await readRow(told, [officer.id])).toEqual({
    details:
      'Ann Reed at Mill: phone silent after a call for help (phone 1.8km away, at 37.80000, -122.28000), its battery was at 2%. Please check on the officer.',
    called: true,
  })
  await hear(80)
  expect(await findNews(), 'a line that held for a moment says nothing of its officer').toEqual([])
  await hear(0)
  expect(await findNews(), 'nor does one that holds').toEqual([])
  // Hours later it was silent once more.
  await backend.sql(
    "insert into admin_alerts (organization_id, officer_id, type, details, metadata) values ($1, $2, 'GUARD_UNRESPONSIVE', 'Ann', '{}')",
    [agency, officer.id],
  )
  await hear(0)
  expect(await findNews(), 'from that silence').toEqual(['GUARD_HEARD_AGAIN'])
  // What waited on the phone.
  await handIn(shift, 'OBSERVATION', SILENT_MINUTES - 15)
  expect(await findNews()).toEqual(['GUARD_HEARD_AGAIN'])
})

test('a second call for help is followed by a search of its own, which ends the first as well', async () => {
  await startPatrol(40, 60)
  const call = async (minutes: number) => {
    await backend.sql(
      `insert into admin_alerts (organization_id, officer_id, type, details, "timestamp") values ($1, $2, 'EMERGENCY', 'Help', $3)`,
      [agency, officer.id, minutesAgo(minutes)],
    )
    return findNews()
  }
  expect(await call(40)).toEqual(['GUARD_UNRESPONSIVE'])
  const search = "select id from admin_alerts where type = 'GUARD_UNRESPONSIVE' order by timestamp desc limit 1"
  const first = await readRow<{ id: string }>(search)
  await backend.sql('update admin_alerts set "timestamp" = $2 where id = $1', [first.id, minutesAgo(20)])
  // Nothing else gets through.
  expect([await call(17), await findNews()]).toEqual([['GUARD_UNRESPONSIVE'], []])
  const { id } = await readRow<{ id: string }>(search)
  await office.client.rpc('answer_alert', { p_alert_id: id }).throwOnError()
  expect(await findNews(), 'one end for both').toEqual(['GUARD_HEARD_AGAIN'])
})

test.each([
  ['a call', 35],
  ['a call that waited on the phone', 18],
])('after %s that ended well, a phone in the pocket is missed no earlier', async (_, arrival) => {
  const shift = await startPatrol(20, 60)
  await backend.sql(
    `insert into admin_alerts (organization_id, officer_id, type, details, occurred_at, "timestamp")
     values ($1, $2, 'EMERGENCY', 'Help', $3, $4)`,
    [agency, officer.id, minutesAgo(35), minutesAgo(arrival)],
  )
  await handIn(shift, 'OBSERVATION', SILENT_MINUTES - 25)
  expect(await findNews()).toEqual([])
})

test('an incident after a call for help is no sign that its officer is well', async () => {
  const shift = await startPatrol(20, 60)
  await backend.sql(
    `insert into admin_alerts (organization_id, officer_id, type, details, "timestamp") values ($1, $2, 'EMERGENCY', 'Help', $3)`,
    [agency, officer.id, minutesAgo(35)],
  )
  await backend.sql(
    `insert into log_entries (user_id, shift_id, type, content, audience, "timestamp")
     values ($1, $2, 'INCIDENT', 'They are looking for me', 'both', $3)`,
    [officer.id, shift, minutesAgo(25)],
  )
  expect(await findNews()).toEqual(['GUARD_UNRESPONSIVE'])
})

test('a call for help is over once a colleague has found its officer safe', async () => {
  await startPatrol(20, 60)
  await backend.sql(
    `insert into admin_alerts (organization_id, officer_id, type, details, "timestamp") values ($1, $2, 'EMERGENCY', 'Help', $3)`,
    [agency, officer.id, minutesAgo(20)],
  )
  expect(await findNews()).toEqual(['GUARD_UNRESPONSIVE'])
  const { id } = await readRow<{ id: string }>("select id from admin_alerts where type = 'GUARD_UNRESPONSIVE'")
  await office.client.rpc('answer_alert', { p_alert_id: id }).throwOnError()
  await backend.sql('update admin_alerts set "timestamp" = $2, answered_at = $2 where id = $1', [id, minutesAgo(19)])
  await hear(18)
  expect(await findNews()).toEqual(['GUARD_HEARD_AGAIN'])
})

test('whoever was said to be safe before the call for help arrived is looked for', async () => {
  await startPatrol(40)
  await findNews()
  const { id } = await readRow<{ id: string }>('select id from admin_alerts where officer_id = $1', [officer.id])
  await office.client.rpc('answer_alert', { p_alert_id: id }).throwOnError()
  // In the moment in which the call comes.
  await backend.sql('update admin_alerts set "timestamp" = $2, answered_at = $3 where id = $1', [
    id,
    minutesAgo(20),
    minutesAgo(17.9),
  ])
  await backend.sql(
    `insert into admin_alerts (organization_id, officer_id, type, details, occurred_at, "timestamp")
     values ($1, $2, 'EMERGENCY', 'Fell down the stairs', $3, $4)`,
    [agency, officer.id, minutesAgo(60), minutesAgo(18)],
  )
  expect(await findNews()).toContain('GUARD_UNRESPONSIVE')
})

test.each([
  ['before the office ended the watch', 20],
  ['with the last sign of the phone, after that', 17],
])('somebody is missed, too, who has called for help %s', async (_, heard) => {
  const shift = await startPatrol(heard, 60)
  await backend.sql('select close_shift($1)', [officer.id])
  if (heard < 20) await backend.sql('update shifts set end_time = $2 where id = $1', [shift, minutesAgo(18)])
  expect(await findNews()).toEqual([])
  await backend.sql(
    `insert into admin_alerts (organization_id, officer_id, type, details, "timestamp") values ($1, $2, 'EMERGENCY', 'Help', $3)`,
    [agency, officer.id, minutesAgo(heard)],
  )
  expect(await findNews()).toEqual(['GUARD_UNRESPONSIVE'])
})

test('a call for help whose incident was reviewed is followed by no search, and a later review ends it', async () => {
  const shift = await startPatrol(20, 60)
  const call = crypto.randomUUID()
  await backend.sql(
    `insert into log_entries (id, user_id, shift_id, type, content, audience, "timestamp")
     values ($1, $2, $3, 'INCIDENT', 'Sat on the phone', 'both', $4)`,
    [call, officer.id, shift, minutesAgo(21)],
  )
  await backend.sql(
    `insert into admin_alerts (id, organization_id, officer_id, type, details, "timestamp")
     values ($1, $2, $3, 'EMERGENCY', 'Help', $4)`,
    [call, agency, officer.id, minutesAgo(21)],
  )
  await backend.sql(`update log_entries set metadata = '{"reviewed": true}' where id = $1`, [call])
  // People in danger press twice.
  await backend.sql(
    `insert into admin_alerts (organization_id, officer_id, type, details, "timestamp")
     values ($1, $2, 'EMERGENCY', 'Help', $3)`,
    [agency, officer.id, minutesAgo(22)],
  )
  expect(await findNews()).toEqual([])
  await backend.sql(`update log_entries set metadata = '{}' where id = $1`, [call])
  expect(await findNews()).toEqual(['GUARD_UNRESPONSIVE'])
  const later = crypto.randomUUID()
  await backend.sql(
    `insert into log_entries (id, user_id, shift_id, type, content, audience, metadata, "timestamp")
     values ($1, $2, $3, 'INCIDENT', 'Stabbed', 'both', '{}', $4)`,
    [later, officer.id, shift, minutesAgo(20)],
  )
  await backend.sql(
    `insert into admin_alerts (id, organization_id, officer_id, type, details, "timestamp")
     values ($1, $2, $3, 'EMERGENCY', 'Stabbed', $4)`,
    [later, agency, officer.id, minutesAgo(20)],
  )
  const review = (id: string) =>
    backend.sql(`update log_entries set metadata = '{"reviewed": true}' where id = $1`, [id])
  await review(call)
  expect(await findNews(), 'that was the earlier one').toEqual([])
  await review(later)
  expect(await findNews()).toEqual(['GUARD_HEARD_AGAIN'])
})

test('nobody is told that an officer is safe who has called for help since', async () => {
  await startPatrol(40)
  await findNews()
  const search = await readRow<{ id: string }>('select id from admin_alerts where officer_id = $1', [officer.id])
  await office.client.rpc('answer_alert', { p_alert_id: search.id }).throwOnError()
  await backend.sql(
    "insert into admin_alerts (organization_id, officer_id, type, details) values ($1, $2, 'EMERGENCY', 'Stabbed')",
    [agency, officer.id],
  )
  expect(await findNews()).toEqual([])
})

test('whoever was told of a silent phone is told, too, that a colleague has found the officer safe', async () => {
  await startPatrol(40)
  expect(await findNews()).toEqual(['GUARD_UNRESPONSIVE'])
  const colleague = await addPerson(agency, 'ADMIN')
  await backend.sql("update profiles set name = 'Dana' where id = $1", [office.id])
  const silence = await readRow<{ id: string }>('select id from admin_alerts where officer_id = $1', [officer.id])
  await office.client.rpc('answer_alert', { p_alert_id: silence.id }).throwOnError()
  expect(await findNews()).toEqual(['GUARD_HEARD_AGAIN'])
  const news = await backend.sql(
    `select a.details, o.payload from admin_alerts a join outbox o on o.alert_id = a.id
     where a.type = 'GUARD_HEARD_AGAIN' and a.officer_id = $1`,
    [officer.id],
  )
  expect(news).toEqual([{ details: 'Ann Reed at Mill: safe. Dana said so.', payload: { to: [colleague.email] } }])
  await backend.sql('update admin_alerts set answered_at = $2 where id = $1', [silence.id, minutesAgo(250)])
  await hear(300)
  expect(await findNews(), 'hours later').toEqual(['GUARD_UNRESPONSIVE'])
  const latest = 'select details from admin_alerts where officer_id = $1 order by timestamp desc limit 1'
  expect(await readRow(latest, [officer.id])).toEqual({
    details: expect.stringMatching(
      /: phone still silent. Dana found the officer safe at \d+:\d\d .M. Please check again.$/,
    ),
  })
  expect(await findNews()).toEqual([])
  await hear(0)
  expect(await findNews(), 'for the second one alone').toEqual(['GUARD_HEARD_AGAIN'])
})

test('an officer whose phone is charged for the next watch is heard where that one is', async () => {
  await startPatrol(40)
  expect(await findNews()).toEqual(['GUARD_UNRESPONSIVE'])
  const quay = await readRow<{ id: string }>(
    "insert into sites (organization_id, name) values ($1, 'Quay') returning id",
    [agency],
  )
  const next = await addShift({ id: officer.id, organizationId: agency }, Date.now(), quay.id)
  await backend.sql('update guards set shift_id = $2, updated_at = now() where user_id = $1', [officer.id, next])
  expect(await findNews()).toEqual(['GUARD_HEARD_AGAIN'])
  expect(await readRow("select details from admin_alerts where type = 'GUARD_HEARD_AGAIN'")).toEqual({
    details: 'Ann Reed at Quay: phone heard again.',
  })
})

type SignOfLife = (shift_id: string) => PromiseLike<unknown>
const learnOfEnd: SignOfLife = () =>
  officer.client.from('guards').update({ battery_level: 5 }).eq('user_id', officer.id).throwOnError()
/** Of an end that was confirmed without a network: the phone is on no patrol any more. */
const sendReport: SignOfLife = (shift_id) => {
  const times = { shift_start_time: minutesAgo(100), shift_end_time: minutesAgo(35) }
  return officer.client
    .from('shift_reports')
    .insert({ guard_id: officer.id, shift_id, status: 'COMPLETED', ...times })
    .throwOnError()
}

test.each<[string, string, SignOfLife, string?]>([
  ['the office does', 'select close_shift($1)', learnOfEnd],
  ['the office does', 'select close_shift($1)', sendReport],
  [
    'the jobs do',
    "update guards set updated_at = now() - interval '25 hours' where user_id = $1",
    learnOfEnd,
    'select run_jobs()',
  ],
])('what %s is no sign of life, not even the end of the watch', async (_, end, giveSign, closing = 'select 1') => {
  const shift = await startPatrol(40)
  expect(await findNews()).toEqual(['GUARD_UNRESPONSIVE'])
  await backend.sql("delete from sites where name = 'Mill' and organization_id = $1", [agency])
  await backend.sql(end, [officer.id])
  await backend.sql(closing)
  expect(await readRow('select status from guards where user_id = $1', [officer.id])).toEqual({ status: 'OFF_DUTY' })
  expect(await findNews()).toEqual([])
  // The phone is charged again.
  await giveSign(shift)
  expect(await findNews()).toEqual(['GUARD_HEARD_AGAIN'])
  expect(await readRow("select details from admin_alerts where type = 'GUARD_HEARD_AGAIN'")).toEqual({
    details: 'Ann Reed at Mill: heard again. The watch has ended.',
  })
})

test('a site that gets another name keeps its officers, which is no sign of life either', async () => {
  await startPatrol(40)
  await backend.sql("update sites set name = 'Old Mill' where name = 'Mill' and organization_id = $1", [agency])
  expect(await readRow('select site_name from guards where user_id = $1', [officer.id])).toEqual({
    site_name: 'Old Mill',
  })
  expect(await findNews()).toEqual(['GUARD_UNRESPONSIVE'])
})

test('a phone that does not know of the end of its watch warns nobody of the rounds since then', async () => {
  await startPatrol(60)
  await backend.sql("select close_shift($1, now() - interval '20 minutes')", [officer.id])
  for (const [type, details, minutes] of [
    ['MISSED_SCAN', 'on watch', 30],
    ['MISSED_SCAN', 'at home', 10],
    ['EMERGENCY', 'at home', 5],
  ] as const) {
    const alert = { type, details, officer_id: officer.id, occurred_at: minutesAgo(minutes) }
    await officer.client.from('admin_alerts').insert(alert).throwOnError()
  }
  const told = await backend.sql('select type, details from admin_alerts where officer_id = $1 order by occurred_at', [
    officer.id,
  ])
  expect(told).toEqual([
    { type: 'MISSED_SCAN', details: 'on watch' },
    { type: 'EMERGENCY', details: 'at home' },
  ])
})

test('a silent phone stays signed in after its watch until it is heard: a call for help may wait on it', async () => {
  await startPatrol(120)
  expect(await findNews()).toEqual(['GUARD_UNRESPONSIVE'])
  await backend.sql('select close_shift($1)', [officer.id])
  await backend.sql("update organizations set session_settings = '{}' where id = $1", [agency])
  await backend.sql("insert into user_sessions (user_id, last_active_at) values ($1, now() - interval '2 hours')", [
    officer.id,
  ])
  const isSignedIn = async () => {
    await backend.sql('select run_jobs()')
    return (
      await readRow<{ is_active: boolean }>('select is_active from user_sessions where user_id = $1', [officer.id])
    ).is_active
  }
  expect(await isSignedIn()).toBe(true)
  await hear(0)
  expect(await isSignedIn()).toBe(false)
  await backend.sql('update organizations set session_settings = null where id = $1', [agency])
})

test('a suspension is not told as the silence of everybody on patrol', async () => {
  await startPatrol(40)
  await backend.sql('update organizations set is_suspended = true where id = $1', [agency])
  expect(await findNews()).toEqual([])
  await backend.sql('update organizations set is_suspended = false where id = $1', [agency])
})

test.each([
  ['a cellar', 29, 15, 0],
  ['a phone that sleeps between two rounds', 70, 60, 0],
  ['a round that is missed', 76, 60, 1],
  ['a site without rounds', 250, null, 0],
  ['a site without rounds, for longer', 256, null, 1],
])('how long a phone may be silent: %s', async (_, minutes, cadence, expected) => {
  await startPatrol(minutes, cadence, 'Nowhere/Unknown')
  expect(await findNews()).toHaveLength(expected)
})

test('a failure of the whole platform wakes nobody, and a phone that stays silent after it does', async () => {
  await startPatrol(300)
  await backend.sql("update app.job_runs set ran_at = now() - interval '4 hours'")
  expect([await findNews(), await findNews()]).toEqual([[], []])
  await backend.sql("update app.job_runs set unbroken_since = now() - interval '31 minutes'")
  expect(await findNews()).toHaveLength(1)
})

/** What waited on the phone, recorded so many minutes after it was last heard. */
async function handIn(shift: string, type: string, minutes: number, metadata = {}): Promise<string> {
  const timestamp = minutesAgo(SILENT_MINUTES - minutes)
  const entry = { user_id: officer.id, shift_id: shift, type, content: 'Found', audience: 'both', metadata, timestamp }
  await officer.client.from('log_entries').insert(entry).throwOnError()
  return timestamp
}

const readEnds = (shift: string) =>
  readRow(
    `select s.end_time as shift, t.end_time as hours, t.status, r.shift_end_time as report, e.timestamp as event
     from shifts s left join time_logs t on t.shift_id = s.id left join shift_reports r on r.shift_id = s.id
     left join shift_events e on e.shift_id = s.id and e.event_type = 'SHIFT_END' where s.id = $1`,
    [shift],
  )

test('a scan is a sign of life, though the phone was put away before it told anything else', async () => {
  const shift = await startPatrol(40)
  await findNews()
  await handIn(shift, 'SCAN', SILENT_MINUTES)
  expect([await findNews(), await findNews()]).toEqual([['GUARD_HEARD_AGAIN'], []])
})

test.each([
  ['the same checkpoint', 'gate', []],
  ['another one', 'roof', ['GUARD_UNRESPONSIVE']],
])('a phone rests in the pocket while a colleague has walked the round between to %s', async (_, checkpoint, news) => {
  const shift = await startPatrol(100, 60)
  const colleague = await addPerson(agency)
  await backend.sql(
    `insert into log_entries (user_id, shift_id, site_id, type, content, audience, metadata, "timestamp")
     select person, case person when s.user_id then s.id end, s.site_id, 'SCAN', 'Scan', 'both',
       jsonb_build_object('checkpointId', checkpoint), at
     from shifts s cross join (values ($1::uuid, 'gate', $2::timestamptz), ($3::uuid, $4, $5::timestamptz)) scan (person, checkpoint, at)
     where s.id = $6`,
    [officer.id, minutesAgo(101), colleague.id, checkpoint, minutesAgo(40), shift],
  )
  expect(await findNews()).toEqual(news)
  await backend.sql('delete from admin_alerts where officer_id = $1', [officer.id])
  await backend.sql('update log_entries set "timestamp" = $2 where user_id = $1', [officer.id, minutesAgo(137)])
  await hear(136)
  expect(await findNews(), 'the own next round is over').toEqual(['GUARD_UNRESPONSIVE'])
})

test('a phone that dies after an entry was heard until then: so the silence is told, and the shift is paid', async () => {
  const shift = await startPatrol(SILENT_MINUTES)
  const scan = await handIn(shift, 'SCAN', 4)
  await findNews()
  expect(await readRow('select occurred_at as at from admin_alerts where officer_id = $1', [officer.id])).toEqual({
    at: scan,
  })
  await backend.sql('select run_jobs()')
  expect(await readEnds(shift)).toMatchObject({ shift: scan, hours: scan })
})

const byJobs = 'select run_jobs()'
const byOffice = 'select close_shift(user_id, updated_at) from guards'
test.each([
  ['nobody', byJobs],
  ['the office', byOffice],
])(
  'a night in a dead spot that %s ended is paid until its last entry, and every document tells that end',
  async (_, close) => {
    const shift = await startPatrol(SILENT_MINUTES)
    await backend.sql("update shifts set start_time = start_time + interval '59 minutes 30 seconds' where id = $1", [
      shift,
    ])
    await backend.sql(close)
    expect(await readEnds(shift)).toMatchObject({ hours: null, report: null })

    const scan = await handIn(shift, 'SCAN', 300)
    await handIn(shift, 'OBSERVATION', 200)
    // The phone warned of missed scans when its officer was at home.
    await handIn(shift, 'SYSTEM', 900)
    // Whoever is back on the next evening may record something before the phone knows of the end.
    await handIn(shift, 'SCAN', 1460)
    await postFunction('run-jobs', {}, backend.serviceKey)
    expect(await readEnds(shift)).toEqual({ shift: scan, hours: scan, status: 'PENDING', report: scan, event: scan })

    await backend.sql("update time_logs set status = 'APPROVED' where shift_id = $1", [shift])
    const photo = await handIn(shift, 'IMAGE', 480)
    await postFunction('run-jobs', {}, backend.serviceKey)
    expect(await readEnds(shift)).toEqual({
      shift: photo,
      hours: photo,
      status: 'PENDING',
      report: photo,
      event: photo,
    })
    expect(await readRow('select duration_hours, summary from shift_reports where shift_id = $1', [shift])).toEqual({
      duration_hours: 8.01,
      // Between the minutes that are shown.
      summary: expect.stringMatching(/\(8 h 0[01] min\)/),
    })
  },
)

test.each([
  ['has adjusted hours', "update time_logs set status = 'ADJUSTED' where shift_id = $1", 0],
  [
    'was followed by another',
    `insert into shifts (user_id, start_time) select user_id, end_time + interval '2 hours' from shifts where id = $1`,
    120,
  ],
])('late entries do not move the end of a shift that %s any further', async (_, change, expected) => {
  const shift = await startPatrol(SILENT_MINUTES)
  await backend.sql(byJobs)
  const { shift: heard } = await readEnds(shift)
  await backend.sql(change, [shift])
  await handIn(shift, 'SCAN', 300)
  const end = new Date(Date.parse(String(heard)) + expected * MINUTE).toISOString()
  expect(await readEnds(shift)).toMatchObject({ shift: end, hours: end })
})

test('a dead phone is missed after one interval where both officers walk every round', async () => {
  const shift = await startPatrol(100, 60)
  const colleague = await addPerson(agency)
  await backend.sql(
    `insert into log_entries (user_id, shift_id, site_id, type, content, audience, metadata, "timestamp")
     select person, case person when s.user_id then s.id end, s.site_id, 'SCAN', 'Scan', 'both', '{"checkpointId": "gate"}', at
     from shifts s cross join (values ($1::uuid, $2::timestamptz), ($1, $3), ($4, $5), ($4, $6)) scan (person, at)
     where s.id = $7`,
    [officer.id, minutesAgo(158), minutesAgo(101), colleague.id, minutesAgo(130), minutesAgo(70), shift],
  )
  expect(await findNews()).toEqual(['GUARD_UNRESPONSIVE'])
})
