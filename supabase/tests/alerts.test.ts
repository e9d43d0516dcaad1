// @vitest-environment node
import { generateKeyPairSync } from 'node:crypto'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { backend, interceptRequests } from '../../src/testing/backend'
import { postFunction, readMails } from '../../src/testing/functions'
import { addShift, addSite, readRow } from '../../src/testing/rows'
import { addPerson, type Person } from './attempts'

let agency: string
let owner: Person
let manager: Person
let officer: Person

beforeAll(async () => {
  ;({ id: agency } = await readRow<{ id: string }>(
    "insert into organizations (name) values ('Night Watch') returning id",
  ))
  owner = await addPerson(agency, 'ADMIN')
  manager = await addPerson(agency, 'ADMIN')
  officer = await addPerson(agency)
  for (const { id } of [owner, manager, officer]) {
    await backend.sql("insert into device_tokens (user_id, token, platform) values ($1, $2, 'android')", [id, id])
  }
  await backend.sql("insert into device_tokens (user_id, token, platform) values ($1, 'tablet', 'android')", [owner.id])
})

beforeEach(async () => {
  await backend.sql('delete from outbox')
  await backend.sql('update organizations set push_notification_settings = null')
})

const describeAlert = (type: string, { id: officer_id }: Person = officer, metadata = {}) => ({
  id: crypto.randomUUID(),
  ...{ type, details: 'Ann at Mill: Smoke', officer_id, metadata },
})

/** Stores the alert as an older app does, and tells whom it is for. */
async function raise(type: string, by = officer, metadata = {}): Promise<string[]> {
  const alert = describeAlert(type, by, metadata)
  await by.client.from('admin_alerts').insert(alert).throwOnError()
  const rows = await backend.sql<{ payload: Record<string, string[]> }>(
    'select payload from outbox where alert_id = $1',
    [alert.id],
  )
  return rows.flatMap(({ payload }) => Object.values(payload)).flat()
}

test('an alert goes to each administrator by mail and to each of their phones, but not to whom it is about', async () => {
  const [ownersWays, managersWays] = [
    [owner.id, 'tablet', owner.email],
    [manager.id, manager.email],
  ]
  expect(new Set(await raise('EMERGENCY'))).toEqual(new Set([...ownersWays, ...managersWays]))
  expect(new Set(await raise('EMERGENCY', owner))).toEqual(new Set(managersWays))
})

test('the mail of a call for help says that an answer to it reaches nobody', async () => {
  await raise('EMERGENCY')
  await postFunction('run-task', { task: 'send_alerts' }, backend.serviceKey)
  const [mail] = await readMails()
  expect([mail?.replyTo, mail?.text]).toEqual([undefined, expect.stringContaining('Do not reply to this email')])
})

test('the colleagues are asked to look for an officer in need who is the only administrator', async () => {
  const { id } = await readRow<{ id: string }>("insert into organizations (name) values ('Small Watch') returning id")
  const [boss, colleague] = [await addPerson(id, 'ADMIN'), await addPerson(id)]
  expect([await raise('GUARD_UNRESPONSIVE', boss), await raise('GPS_OVERRIDE', boss)]).toEqual([[colleague.email], []])
  expect(await raise('EMERGENCY', boss)).toEqual([colleague.email])
  expect(await raise('GUARD_UNRESPONSIVE', colleague)).toEqual([boss.email])
})

test('the colleagues of an only administrator who has called for help hear that she has answered it herself', async () => {
  const { id } = await readRow<{ id: string }>("insert into organizations (name) values ('Lone Watch') returning id")
  const [boss, colleague] = [await addPerson(id, 'ADMIN'), await addPerson(id)]
  await raise('EMERGENCY', boss)
  const call = await readRow<{ id: string }>('select id from admin_alerts where officer_id = $1', [boss.id])
  await backend.sql('update outbox set due_at = null')
  await boss.client.rpc('answer_alert', { p_alert_id: call.id }).throwOnError()
  const told = await backend.sql("select payload from outbox where alert_id = $1 and key like '%, answered'", [call.id])
  expect(told).toEqual([{ payload: { to: [colleague.email] } }])
})

test('a call for help that nobody answers goes out again every ten minutes, from the second time on to colleagues', async () => {
  const [caller, colleague] = [await addPerson(agency), await addPerson(agency)]
  const ways = await raise('EMERGENCY', caller)
  const count = async (minutes: number) => {
    await backend.sql('update admin_alerts set "timestamp" = now() - make_interval(mins => $2) where officer_id = $1', [
      caller.id,
      minutes,
    ])
    for (const _ of 'ab') await backend.sql('select alert_silences()')
    const told = await backend.sql<{ payload: object }>('select payload from outbox where user_id = $1', [caller.id])
    const people = told.flatMap(({ payload }) => Object.values(payload).flat())
    return [ways, [colleague.email]].map((group) => people.filter((one) => group.includes(one)).length / group.length)
  }
  expect([await count(5), await count(12), await count(23)]).toEqual([
    [1, 0],
    [2, 0],
    [3, 1],
  ])
  await backend.sql('update outbox set due_at = null where user_id = $1', [caller.id])
  await backend.sql('update admin_alerts set answered_at = now(), answered_by = $2 where officer_id = $1', [
    caller.id,
    owner.id,
  ])
  const answered = await backend.sql<{ to: string }>(
    "select coalesce(payload #>> '{to,0}', payload #>> '{tokens,0}') as to from outbox where user_id = $1 and key like '%, answered'",
    [caller.id],
  )
  const told = answered.map(({ to }) => to)
  expect(told).toEqual(expect.arrayContaining([manager.email, manager.id, colleague.email]))
  for (const way of [owner.email, owner.id, 'tablet']) expect(told, 'who has answered').not.toContain(way)
  await backend.sql("delete from outbox where key like '%, answered'")
  expect(await count(34)).toEqual([3, 1])
  expect(await backend.sql("select from claim_alert_messages(100) where payload ? 'unansweredMinutes'")).toEqual([])
})

test('a call that stays unanswered rings on the phones of colleagues, too, and so does its answer', async () => {
  const [caller, colleague, quiet] = [await addPerson(agency), await addPerson(agency), await addPerson(agency)]
  for (const { id } of [colleague, quiet]) {
    await backend.sql("insert into device_tokens (user_id, token, platform) values ($1, $2, 'android')", [id, id])
  }
  await backend.sql(`update profiles set settings = '{"pushNotifications": false}' where id = $1`, [quiet.id])
  await raise('EMERGENCY', caller)
  await backend.sql(`update admin_alerts set "timestamp" = now() - interval '21 minutes' where officer_id = $1`, [
    caller.id,
  ])
  await backend.sql('select alert_silences()')
  await backend.sql('update outbox set due_at = null')
  await backend.sql('update admin_alerts set answered_at = now() where officer_id = $1', [caller.id])
  const pushes = await backend.sql(
    `select (payload - 'tokens') as payload from outbox where payload #>> '{tokens,0}' = any ($1) order by id`,
    [[colleague.id, quiet.id]],
  )
  expect(pushes.map(({ payload }) => payload)).toEqual([{ unansweredMinutes: 20 }, {}])
})

test('colleagues are asked twenty minutes after the first call, however often its officer has called since', async () => {
  const [caller, colleague] = [await addPerson(agency), await addPerson(agency)]
  await raise('EMERGENCY', caller)
  await backend.sql(
    `update admin_alerts set details = 'Ann at Mill: A knife!', "timestamp" = now() - interval '21 minutes'
     where officer_id = $1`,
    [caller.id],
  )
  await raise('EMERGENCY', caller)
  // The phone stores a call as an incident of the same id.
  await backend.sql(
    `insert into log_entries (id, user_id, organization_id, site_id, type, content, audience, "timestamp")
     select coalesce(entry.id, a.id), officer_id, organization_id, $2, entry.type, entry.content, 'both', now()
     from admin_alerts a, (
       values (null, 'INCIDENT', 'Smoke'), (gen_random_uuid(), 'OBSERVATION', 'He has gone.')
     ) entry (id, type, content)
     where officer_id = $1 and details = 'Ann at Mill: Smoke'`,
    [caller.id, await addSite(agency, 'Mill')],
  )
  await backend.sql('select alert_silences()')
  const told = await backend.sql(
    "select payload ->> 'unansweredMinutes' as minutes from outbox where user_id = $1 and payload #>> '{to,0}' = $2",
    [caller.id, colleague.email],
  )
  expect(told).toEqual([{ minutes: '20' }])
  const messages = await backend.sql(
    "select distinct alert ->> 'details' as text from claim_alert_messages(100) where payload ? 'unansweredMinutes'",
  )
  expect(messages).toEqual([{ text: 'Ann at Mill: Smoke Before: Ann at Mill: A knife! Later notes: He has gone.' }])
})

test('a call for help names the site of the running watch, also from a phone that still shows the last one', async () => {
  const caller = await addPerson(agency)
  const [mill, dock] = [await addSite(agency, 'Mill'), await addSite(agency, 'Dock')]
  const person = { id: caller.id, organizationId: agency }
  const last = await addShift(person, Date.now() - 7_200_000, mill)
  await backend.sql("update shifts set status = 'COMPLETED', end_time = now() - interval '1 hour' where id = $1", [
    last,
  ])
  await addShift(person, Date.now() - 3_500_000, dock)
  const alert = describeAlert('EMERGENCY', caller, { incidentId: 'i', siteId: mill, siteName: 'Mill' })
  const details = 'Ann at Mill (phone 3.4km away, at 37.85000, -122.26690): Smoke at Millbrook'
  await caller.client
    .from('admin_alerts')
    .insert({ ...alert, details })
    .throwOnError()
  const stored = await readRow('select details, metadata from admin_alerts where id = $1', [alert.id])
  expect(stored).toMatchObject({
    details: 'Ann at Dock: Smoke at Millbrook',
    metadata: { siteId: dock, siteName: 'Dock' },
  })
})

test('feed and mails tell a missed round once, however many checkpoints it has', async () => {
  const shift = await addShift({ id: officer.id, organizationId: agency }, Date.now() - 7_200_000)
  await backend.sql("insert into guards (user_id, status, shift_id) values ($1, 'ON_PATROL', $2)", [officer.id, shift])
  const told = [await raise('MISSED_SCAN'), await raise('MISSED_SCAN')].map((targets) => targets.length)
  expect(told).toEqual([2, 0])
  const events = await backend.sql('select event_type, content from shift_events where shift_id = $1', [shift])
  expect(events).toEqual([{ event_type: 'ALERT', content: 'Ann at Mill: Smoke' }])
})

test('rounds that were missed hours apart are told one by one, also by a phone whose line is back only now', async () => {
  const walker = await addPerson(agency)
  const shift = await addShift({ id: walker.id, organizationId: agency }, Date.now() - 8 * 3_600_000)
  for (const [hoursAgo, details] of [
    [5, 'Missed at one'],
    [5, 'Missed at one, the next checkpoint'],
    [1, 'Missed at five'],
    [3, 'Missed at three'],
  ] as const) {
    const occurred_at = new Date(Date.now() - hoursAgo * 3_600_000).toISOString()
    const alert = { ...describeAlert('MISSED_SCAN', walker), details, occurred_at }
    await walker.client.from('admin_alerts').insert(alert).throwOnError()
  }
  const told = ['Missed at one', 'Missed at three', 'Missed at five']
  const mails = await backend.sql(
    `select a.details from outbox o join admin_alerts a on a.id = o.alert_id
     where a.officer_id = $1 and o.payload #>> '{to,0}' = $2 order by a.occurred_at`,
    [walker.id, owner.email],
  )
  expect(mails.map(({ details }) => details)).toEqual(told)
  const events = await backend.sql(
    "select content from shift_events where shift_id = $1 order by metadata ->> 'recordedAt'",
    [shift],
  )
  expect(events.map(({ content }) => content)).toEqual(told)
})

test.each([
  ['an emergency, switched off', 'EMERGENCY', {}, { notifyOnEmergency: false, notifyOnCriticalIncident: false }, 0, 2],
  ['an emergency, on as a critical incident', 'EMERGENCY', {}, { notifyOnEmergency: false }, 3, 2],
  ['a grave incident', 'FIRE', { severity: 'HIGH' }, null, 3, 2],
  ['a grave incident, switched off', 'FIRE', { severity: 'HIGH' }, { notifyOnHighIncident: false }, 0, 2],
  ['a missed checkpoint, by default', 'MISSED_SCAN', {}, null, 0, 2],
  ['a missed checkpoint, switched on', 'MISSED_SCAN', {}, { enabled: false, notifyOnMissedCadence: true }, 3, 2],
  ['a start elsewhere', 'LOCATION_MISMATCH', {}, { notifyOnEmergency: false }, 3, 0],
  ['an end elsewhere', 'SHIFT_ENDED_OFF_SITE', {}, null, 3, 2],
  ['a forgotten watch that is ended at home', 'SHIFT_ENDED_OFF_SITE', { isLongOver: true }, null, 0, 2],
  ['a longer shift', 'SHIFT_EXTENDED', {}, null, 0, 2],
  ['a silent phone, switched off', 'GUARD_UNRESPONSIVE', {}, { notifyOnGuardUnresponsive: false }, 0, 2],
  ['since a call', 'GUARD_UNRESPONSIVE', { hasCalled: true }, { notifyOnGuardUnresponsive: false }, 3, 2],
])('the kind and the switches decide: %s', async (_, type, metadata, settings, phones, mails) => {
  await backend.sql('update organizations set push_notification_settings = $1 where id = $2', [settings, agency])
  const targets = await raise(type, officer, metadata)
  const mailed = targets.filter((target) => target.includes('@'))
  expect([targets.length - mailed.length, mailed.length]).toEqual([phones, mails])
})

test('a start elsewhere is mailed where no phone takes the push', async () => {
  await backend.sql('update device_tokens set active = false')
  const targets = await raise('LOCATION_MISMATCH')
  await backend.sql('update device_tokens set active = true')
  expect(new Set(targets)).toEqual(new Set([owner.email, manager.email]))
})

test.each([
  ["email = ' Boss@Mill.test '", ['boss@mill.test']],
  ["email = 'boss@mill,test'", 'sign-in'],
  ['email = null', 'sign-in'],
  [`settings = '{"emailNotifications": false}'`, []],
  ['is_active = false', []],
])('mails reach an administrator whose profile has %s', async (state, expected) => {
  const boss = await addPerson(agency, 'ADMIN')
  await backend.sql(`update profiles set ${state} where id = $1`, [boss.id])
  const others = [owner.email, manager.email]
  const mails = (await raise('GPS_OVERRIDE')).filter((target) => target.includes('@') && !others.includes(target))
  await backend.sql('update profiles set organization_id = null where id = $1', [boss.id])
  expect(mails).toEqual(expected === 'sign-in' ? [boss.email] : expected)
})

test('a call for help or a search that reaches nobody else goes also to those who have switched mails off', async () => {
  const team = [owner.id, manager.id]
  const switchMails = (isOn: boolean) =>
    backend.sql('update profiles set settings = $2 where id = any ($1)', [team, { emailNotifications: isOn }])
  await backend.sql('update device_tokens set active = false')
  await switchMails(false)
  const targets = [await raise('EMERGENCY'), await raise('GUARD_UNRESPONSIVE'), await raise('GPS_OVERRIDE')]
  await switchMails(true)
  await backend.sql('update device_tokens set active = true')
  const both = expect.arrayContaining([owner.email, manager.email])
  expect(targets).toEqual([both, both, []])
})

test('an office without mails and phones is mailed all the same what no screen tells the next morning', async () => {
  const { id } = await readRow<{ id: string }>("insert into organizations (name) values ('Desk Watch') returning id")
  const boss = await addPerson(id, 'ADMIN')
  await backend.sql(`update profiles set settings = '{"emailNotifications": false}' where id = $1`, [boss.id])
  const types = ['REPORT_UNDELIVERED', 'PAYROLL_STOPPED', 'CREDENTIAL_REVIEW', 'SHIFT_EXTENDED']
  await backend.sql(
    `insert into admin_alerts (type, details, organization_id, "timestamp")
     select type, 'News', $1, now() - interval '2 hours' from unnest($2::text[]) type`,
    [id, types],
  )
  expect((await boss.client.rpc('read_alerts').throwOnError()).data).toEqual([])
  const mailed = await backend.sql(
    `select a.type from outbox o join admin_alerts a on a.id = o.alert_id
     where a.organization_id = $1 and o.payload #>> '{to,0}' = $2`,
    [id, boss.email],
  )
  expect(mailed.map(({ type }) => type).sort()).toEqual(types.slice(0, 3).sort())
})

test('a call for help goes also to the address that is known to be right', async () => {
  const boss = await addPerson(agency, 'ADMIN')
  await backend.sql("update profiles set email = 'bos@mill.test' where id = $1", [boss.id])
  const targets = await raise('EMERGENCY')
  await backend.sql('update profiles set organization_id = null where id = $1', [boss.id])
  expect(targets).toEqual(expect.arrayContaining(['bos@mill.test', boss.email]))
})

test.each([
  ['GPS_OVERRIDE', 'alert', 'EMERGENCY'],
  ['MISSED_SCAN', 'missed scan', 'GUARD_UNRESPONSIVE'],
])(
  'many alerts of one officer with %s end in no more mails, but never those of what is worse',
  async (type, service, worse) => {
    await raise(type)
    await backend.sql('update daily_usage set used = 100 where id = $1 and service = $2', [officer.id, service])
    expect([await raise(type), (await raise(worse)).length]).toEqual([[], 5])
    await backend.sql('delete from daily_usage')
  },
)

test('the many calls of one officer hold up no messages of others', async () => {
  const greedy = await addPerson(agency)
  const calls = Array.from({ length: 300 }, () => describeAlert('EMERGENCY', greedy))
  await greedy.client.from('admin_alerts').insert(calls).throwOnError()
  const [{ count } = { count: 0 }] = await backend.sql<{ count: number }>('select count(*)::integer from outbox')
  expect([count, (await raise('EMERGENCY')).length]).toEqual([50, 5])
})

/** Runs the functions in this process, where the services outside can fail. */
async function openFunctions() {
  const { privateKey } = generateKeyPairSync('rsa', { modulusLength: 2048 })
  const settings: Record<string, string> = {
    SUPABASE_URL: backend.url,
    SUPABASE_ANON_KEY: backend.anonKey,
    SUPABASE_SERVICE_ROLE_KEY: backend.serviceKey,
    APP_URL: 'https://app.test',
    RESEND_API_KEY: 'key',
    MAIL_FROM: 'desk@app.test',
    FCM_SERVICE_ACCOUNT: JSON.stringify({
      project_id: 'demo',
      private_key: privateKey.export({ type: 'pkcs8', format: 'pem' }),
      token_uri: 'https://oauth2.googleapis.com/token',
    }),
  }
  const background: Promise<unknown>[] = []
  let handler: (request: Request) => Promise<Response> = async () => Response.error()
  vi.stubGlobal('EdgeRuntime', { waitUntil: (work: Promise<unknown>) => background.push(work) })
  vi.stubGlobal('Deno', {
    env: { get: (name: string) => settings[name] },
    serve: (given: typeof handler) => {
      handler = given
    },
  })
  await import('../functions/raise-alert/index.ts')
  const { sendAlertMessages } = await import('../functions/_shared/alertMessages.ts')
  return { background, raiseAlert: handler, sendAlertMessages }
}

test('a bad night: every alert reaches each who should have it once, calls for help first', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { background, raiseAlert, sendAlertMessages } = await openFunctions()
  const sent: { to: string; text: string }[] = []
  let isMailDown = true
  interceptRequests(({ url, body }) => {
    if (url.host === 'oauth2.googleapis.com') return Response.json({ access_token: 'access' })
    if (url.host === 'fcm.googleapis.com') {
      const { token, notification, data } = JSON.parse(String(body)).message
      // A tapped push hands the app nothing but its data.
      expect(data.text).toBe(notification.body)
      sent.push({ to: token, text: notification.body })
      return Response.json({ name: 'message' })
    }
    if (url.host !== 'api.resend.com') return undefined
    if (isMailDown) return new Response('', { status: 503 })
    const { to, text } = JSON.parse(String(body))
    sent.push({ to: to[0], text })
    return Response.json({ id: 'mail' })
  })

  const officers = await Promise.all(Array.from({ length: 20 }, () => addPerson(agency)))
  const site = await readRow<{ id: string }>(
    "insert into sites (organization_id, name, address) values ($1, 'Mill', '9 Fir Avenue') returning id",
    [agency],
  )
  // The owner is on patrol herself.
  const callers = [owner, ...officers.slice(1)]
  const alerts = Array.from({ length: 40 }, (_, n) => ({
    by: callers[n % 20] ?? owner,
    body: {
      id: crypto.randomUUID(),
      type: n % 10 === 9 ? 'EMERGENCY' : 'FIRE',
      details: `Officer ${n} at Mill.`,
      metadata: { severity: 'HIGH', siteId: site.id, siteName: 'Mill' },
    },
  }))
  const [late] = alerts
  Object.assign(late?.body ?? {}, { occurredAt: new Date(Date.now() - 52 * 60_000).toISOString() })
  const send = async ({ by, body }: (typeof alerts)[number]) => {
    const token = (await by.client.auth.getSession()).data.session?.access_token
    const request = new Request('https://functions.test/raise-alert', {
      method: 'POST',
      headers: { authorization: `Bearer ${token}` },
      body: JSON.stringify({ ...body, officerId: by.id }),
    })
    expect(await (await raiseAlert(request)).json()).toEqual({ id: body.id })
  }
  await Promise.all(alerts.map(send))
  // Two phones were ended before they had their answer, and send again when they are switched on.
  await Promise.all(alerts.slice(8, 10).map(send))
  await Promise.all(background)
  const [pushes, failed] = [sent.splice(0), await sendAlertMessages()]
  expect([pushes.length, failed]).toEqual([40 * 3 - 2 * 2, 0])
  expect(pushes.filter(({ text }) => text.startsWith('52m ago: Officer 0 at Mill'))).not.toEqual([])

  // Minutes later two runs of the jobs meet.
  await backend.sql('update outbox set due_at = now() where due_at is not null')
  isMailDown = false
  await Promise.all([sendAlertMessages(), sendAlertMessages()])
  const expected = alerts.flatMap(({ by, body }) =>
    [owner, manager].filter((admin) => admin !== by).map((admin) => `${admin.email} ${body.details}`),
  )
  const mails = sent.map(({ to, text }) => `${to} ${/Officer \d+ at Mill\./.exec(text)}`)
  expect(mails.toSorted()).toEqual(expected.toSorted())
  // Help must not drive to another client's site of the same name.
  expect(sent.every(({ text }) => text.includes('Site: Mill, 9 Fir Avenue'))).toBe(true)
  const lastCall = sent.findLastIndex(({ text }) => text.includes('EMERGENCY'))
  // Four calls for help to two people, taken by both runs at once.
  expect(lastCall).toBeLessThan(16)
  expect(await backend.sql('select id from outbox where sent_at is null or due_at is not null')).toEqual([])
}, 60_000)

test('mails that fail again and again hold up no push of a later alert', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { sendAlertMessages } = await openFunctions()
  const tried: string[] = []
  interceptRequests(({ url }) => {
    if (url.host === 'oauth2.googleapis.com') return Response.json({ access_token: 'access' })
    if (!['fcm.googleapis.com', 'api.resend.com'].includes(url.host)) return undefined
    tried.push(url.host)
    return url.host === 'fcm.googleapis.com' ? Response.json({ name: 'message' }) : new Response('', { status: 403 })
  })
  for (let n = 0; n < 10; n++) await raise('GPS_OVERRIDE')
  await sendAlertMessages()
  await backend.sql('update outbox set due_at = now() where due_at is not null')
  tried.length = 0
  await raise('GUARD_UNRESPONSIVE')
  await sendAlertMessages()
  expect(tried.lastIndexOf('fcm.googleapis.com')).toBeLessThan(8)
}, 20_000)

test('a call for help whose mail had failed until somebody answered does not read like a new one', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { sendAlertMessages } = await openFunctions()
  const subjects: string[] = []
  interceptRequests(({ url, body }) => {
    if (url.host === 'oauth2.googleapis.com') return Response.json({ access_token: 'access' })
    if (url.host === 'fcm.googleapis.com') return Response.json({ name: 'message' })
    if (url.host !== 'api.resend.com') return undefined
    subjects.push(JSON.parse(String(body)).subject)
    return Response.json({ id: 'mail' })
  })
  await raise('EMERGENCY')
  const call = await readRow<{ alert_id: string }>('select alert_id from outbox limit 1')
  await owner.client.rpc('answer_alert', { p_alert_id: call.alert_id }).throwOnError()
  await sendAlertMessages()
  expect(subjects).toEqual(Array(2).fill(expect.stringMatching(/EMERGENCY, answered by /)))
})

test('a call for help that has failed goes out again before all lesser news', async () => {
  await raise('EMERGENCY')
  await backend.sql("update outbox set error = 'No line'")
  await raise('GPS_OVERRIDE')
  const [first] = await backend.sql("select alert ->> 'type' as type from claim_alert_messages(1)")
  expect(first).toEqual({ type: 'EMERGENCY' })
})

test('whoever is asked late for help reads on the phone what was noted since, however long the call was', async () => {
  const [caller, colleague] = [await addPerson(agency), await addPerson(agency)]
  await backend.sql("insert into device_tokens (user_id, token, platform) values ($1, $2, 'android')", [
    colleague.id,
    colleague.id,
  ])
  const call =
    'Daniel Ruiz at Riverside Logistics Center: Two men at the rear gate, one of them with a knife. They shout at a driver who has locked himself into his truck, and will not leave.'
  await raise('EMERGENCY', caller)
  await backend.sql(
    `update admin_alerts set details = $2, "timestamp" = now() - interval '21 minutes' where officer_id = $1`,
    [caller.id, call],
  )
  await backend.sql(
    `insert into log_entries (id, user_id, organization_id, site_id, type, content, audience, "timestamp")
     select coalesce(entry.id, a.id), officer_id, organization_id, $2, entry.type, entry.content, 'both', entry.time
     from admin_alerts a, (
       values (null, 'INCIDENT', 'Knife', now() - interval '21 minutes'),
         (gen_random_uuid(), 'OBSERVATION', 'Police have taken both away.', now())
     ) entry (id, type, content, time)
     where officer_id = $1`,
    [caller.id, await addSite(agency, 'Riverside')],
  )
  await backend.sql('select alert_silences()')
  await postFunction('run-task', { task: 'send_alerts' }, backend.serviceKey)
  const { payload } = await readRow<{ payload: { body: string; data: { text: string } } }>(
    `select payload from outbox join admin_alerts a on a.id = alert_id
     where kind = 'push' and payload #>> '{tokens,0}' = $1 and a.officer_id = $2`,
    [colleague.id, caller.id],
  )
  const words = `Still unanswered. 21m ago: ${call} Later notes: Police have taken both away.`
  expect([payload.body, payload.data.text]).toEqual([words, words])
})
