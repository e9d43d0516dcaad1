import type { SupabaseClient } from '@supabase/supabase-js'
import { beforeAll, describe, expect, test } from 'vitest'
import { backend, signedInClient } from '../../src/testing/backend'
import { postFunction, readMails } from '../../src/testing/functions'
import { findPerson, readRow } from '../../src/testing/rows'
import { addPerson, type Person } from './attempts'

let agency: string
let admin: SupabaseClient
let stranger: Person
beforeAll(async () => {
  agency = (await findPerson('admin')).organizationId
  ;[admin, stranger] = await Promise.all([signedInClient('admin'), addPerson()])
})

const suspend = (isSuspended: boolean) =>
  backend.sql('update organizations set is_suspended = $1 where id = $2', [isSuspended, agency])

test('scheduled_reports: an agency adds 50, and a suspended one sends none', async () => {
  const schedule = { name: 'Daily', report_type: 'shift_summary', frequency: 'daily', recipients: ['a@mill.test'] }
  const many = Array.from({ length: 51 }, () => schedule)
  expect((await admin.from('scheduled_reports').insert(many)).error?.message).toMatch(/^Your organization has 50/)
  const { data } = await admin.from('scheduled_reports').insert(schedule).select('id').single()
  const due = async () => {
    await backend.sql("update scheduled_reports set next_scheduled_at = now() - interval '1 hour' where id = $1", [
      data?.id,
    ])
    return backend.sql('select id from claim_due_reports() where id = $1', [data?.id])
  }
  await suspend(true)
  expect(await due()).toHaveLength(0)
  await suspend(false)
  expect(await due()).toHaveLength(1)
})

test('scheduled_reports, report_share_links: whoever is removed gets no more reports', async () => {
  const leaver = await addPerson(agency, 'ADMIN')
  const add = (by: SupabaseClient, report_type: string, recipients: string[]) =>
    by.from('scheduled_reports').insert({ name: 'Left', frequency: 'daily', report_type, recipients }).throwOnError()
  await add(admin, 'payroll_report', ['client@mill.test'])
  const diverted = leaver.client.from('scheduled_reports').update({ recipients: ['private@mail.test'] })
  await diverted.eq('name', 'Left').throwOnError()
  await add(leaver.client, 'shift_summary', ['client@mill.test', leaver.email.toUpperCase()])
  await add(admin, 'incident_report', [leaver.email])
  await add(leaver.client, 'compliance_report', ['home@mail.test'])
  const { data: reports } = await admin.rpc('list_reports_of_leaver', { p_user_id: leaver.id })
  expect(reports.flatMap(({ strangers }: { strangers: string[] }) => strangers)).toContain('home@mail.test')
  await backend.sql("delete from scheduled_reports where 'home@mail.test' = any (recipients)")
  const { id: reportId } = await readRow('select id from shift_reports where organization_id = $1 limit 1', [agency])
  const share = async (by: SupabaseClient) => (await postFunction('create-report-share-link', { reportId }, by)).body
  const open = async ({ token }: Record<string, unknown>) =>
    (await postFunction('get-public-shift-report', { token })).status
  const [own, others] = [await share(leaver.client), await share(admin)]

  expect([await open(own), await open(others)]).toEqual([200, 200])
  await admin.from('profiles').update({ is_active: false }).eq('id', leaver.id).throwOnError()
  expect([await open(own), await open(others)]).toEqual([410, 200])
  await suspend(true)
  expect(await open(others)).toBe(503)
  await suspend(false)
  const readLeft = () =>
    backend.sql(
      `select recipients, is_active, stop_reason is not null as is_explained, recipients_set_by = $1 as is_leavers
       from scheduled_reports where name = 'Left' order by report_type`,
      [leaver.id],
    )
  expect(await readLeft()).toEqual([
    { recipients: [], is_active: false, is_explained: true, is_leavers: false },
    { recipients: ['private@mail.test'], is_active: false, is_explained: true, is_leavers: true },
    { recipients: ['client@mill.test'], is_active: true, is_explained: false, is_leavers: true },
  ])
  const { data: alerts } = await admin.from('admin_alerts').select('details').eq('type', 'PAYROLL_STOPPED')
  expect(alerts).toEqual([{ details: expect.stringContaining('have stopped: Left. Whoever') }])
  // Whoever saves it answers for its recipients from then on.
  await admin.from('scheduled_reports').update({ is_active: true }).eq('name', 'Left').throwOnError()
  expect((await readLeft())[1]).toMatchObject({ is_active: true, is_explained: false, is_leavers: false })
})

test.each<[string, (leaver: Person) => PromiseLike<unknown>]>([
  [
    'is removed by the office',
    ({ id }) => admin.from('profiles').update({ is_active: false }).eq('id', id).throwOnError(),
  ],
  [
    'is no administrator any more',
    async ({ id }) => {
      for (const role of ['ADMIN', 'GUARD']) await admin.from('profiles').update({ role }).eq('id', id).throwOnError()
    },
  ],
  ['deletes the own profile', ({ id, client }) => client.from('profiles').delete().eq('id', id).throwOnError()],
  ['deletes the own account', ({ id, client }) => postFunction('delete-account', { userId: id }, client)],
])(
  'scheduled_reports: no report follows an officer who %s, at either address, and the office knows before',
  async (way, leave) => {
    const clerk = await addPerson(agency)
    // As the office corrects it; the sign-in keeps the old one.
    const corrected = `Clerk.${clerk.email}`
    await admin.from('profiles').update({ email: corrected }).eq('id', clerk.id).throwOnError()
    const [wages, books, nights, post] = ['Wages', 'Books', 'Nights', 'Post'].map((name) => `${name} ${way}`)
    const payroll = { report_type: 'payroll_report', frequency: 'weekly' }
    const reports = [
      { ...payroll, name: wages, recipients: [corrected.toLowerCase(), clerk.email] },
      { ...payroll, name: books, recipients: [corrected, 'books@mill.test'] },
      { ...payroll, report_type: 'shift_summary', name: nights, recipients: ['books@mill.test', clerk.email] },
      { ...payroll, report_type: 'shift_summary', name: post, recipients: ['client@mill.test'], guard_ids: [clerk.id] },
    ]
    await admin.from('scheduled_reports').insert(reports).throwOnError()
    expect((await admin.rpc('list_reports_of_leaver', { p_user_id: clerk.id })).data).toEqual([
      { name: books, is_stopped: false, is_reader: true, is_subject: false, strangers: [] },
      { name: nights, is_stopped: false, is_reader: true, is_subject: false, strangers: [] },
      { name: post, is_stopped: false, is_reader: false, is_subject: true, strangers: [] },
      { name: wages, is_stopped: true, is_reader: true, is_subject: false, strangers: [] },
    ])
    await leave(clerk)
    const left = 'select recipients, is_active from scheduled_reports where name = any ($1) order by name'
    expect(await backend.sql(left, [[wages, books, nights]])).toEqual([
      { recipients: ['books@mill.test'], is_active: true },
      { recipients: ['books@mill.test'], is_active: true },
      { recipients: [], is_active: false },
    ])
    const alerts = admin
      .from('admin_alerts')
      .select('details')
      .eq('type', 'PAYROLL_STOPPED')
      .like('details', `%${wages}%`)
    expect((await alerts).data).toEqual([{ details: expect.stringContaining(`have stopped: ${wages}. Whoever`) }])
  },
)

test("scheduled_reports: an agency's only administrator hears which reports stopped while support had locked the sign-in", async () => {
  const { id: own } = await readRow("insert into organizations (name) values ('Own') returning id")
  const owner = await addPerson(String(own), 'ADMIN')
  const lock = (isLocked: boolean) =>
    backend.sql('update profiles set is_active = $1 where id = $2', [!isLocked, owner.id])
  const payroll = { name: 'Wages', report_type: 'payroll_report', frequency: 'weekly', recipients: [owner.email] }
  const overview = { name: 'Overview', report_type: 'shift_summary', frequency: 'daily', recipients: [owner.email] }
  await owner.client.from('scheduled_reports').insert([payroll, overview]).throwOnError()
  await backend.sql(
    `insert into scheduled_reports (organization_id, name, report_type, frequency, recipients)
     values ($1, 'Bonus', 'payroll_report', 'weekly', $2)`,
    [own, ['books@mill.test', owner.email]],
  )
  await lock(true)
  const readMailed = () =>
    backend.sql(
      `select a.details, o.payload ->> 'to' as to from admin_alerts a join outbox o on o.alert_id = a.id
       where a.organization_id = $1 order by a.type`,
      [own],
    )
  expect(await readMailed()).toEqual([])
  for (const _ of ['unlocked', 'locked and unlocked once more']) {
    await lock(false)
    expect(await readMailed()).toEqual([
      { details: expect.stringContaining('have stopped: Wages.'), to: JSON.stringify([owner.email]) },
      {
        details: expect.stringContaining('no longer gets these email reports: Bonus, Overview. Choose'),
        to: JSON.stringify([owner.email]),
      },
    ])
    await lock(true)
  }
})

test('scheduled_reports: whoever leaves takes no report from others who read at the same address', async () => {
  const recipients = ['client@mill.test', 'desk@mill.test', 'outsider@mill.test']
  const schedule = { name: 'Daily', report_type: 'shift_summary', frequency: 'daily', recipients }
  const { data } = await admin.from('scheduled_reports').insert(schedule).select('id').single().throwOnError()
  const client = { name: 'Mill', contact_email: 'owner@mill.test; Client@mill.test' }
  await admin.from('clients').insert(client).throwOnError()
  const give = async (by: SupabaseClient, email: string, { id }: Person) =>
    by.from('profiles').update({ email }).eq('id', id).throwOnError()
  const [first, second, third, colleague] = await Promise.all([1, 2, 3, 4].map(() => addPerson(agency)))
  if (!first || !second || !third || !colleague) throw new Error('Nobody')
  await give(admin, 'client@mill.test', first)
  await give(admin, 'desk@mill.test', second)
  await give(admin, 'desk@mill.test', colleague)
  // Nobody but the office says whose address it is.
  await give(third.client, 'outsider@mill.test', third)
  for (const { id, client } of [first, second, third])
    await client.from('profiles').delete().eq('id', id).throwOnError()
  expect(await readRow('select recipients from scheduled_reports where id = $1', [data.id])).toEqual({ recipients })
})

describe('send-email', () => {
  const send = async (by: SupabaseClient, body: object) =>
    (await postFunction('send-email', { subject: 'Hello', html: 'Hello', ...body }, by)).status

  test('carries no words of people without an agency but their ticket', async () => {
    const report = { id: crypto.randomUUID(), guard_id: stranger.id, status: 'COMPLETED', date: '2026-01-05' }
    await stranger.client.from('shift_reports').insert({ ...report, shift_start_time: '2026-01-05T08:00:00Z' })
    expect(await send(stranger.client, { to: 'victim@mill.test', reportData: { id: report.id } })).toBe(403)
    expect(await send(stranger.client, { to: 'operator@demo.test' })).toBe(403)
    const ticket = { id: crypto.randomUUID(), user_id: stranger.id, type: 'support', subject: 'Lost', message: '<a>' }
    await stranger.client.from('feedback_tickets').insert(ticket).throwOnError()
    const told = { to: 'operators', ticketId: ticket.id, html: '<a href="https://evil.test">Sign in</a>' }
    expect([await send(admin, told), await send(stranger.client, told), await send(stranger.client, told)]).toEqual([
      404, 200, 200,
    ])
    const mails = (await readMails()).filter(({ to }) => to.includes('operator@demo.test'))
    expect(mails).toHaveLength(1)
    expect(mails[0]?.html).toContain('&lt;a&gt;')
    expect(mails[0]?.html).not.toContain('evil')
  })

  test('stops at the limit of the day, for one agency alone', async () => {
    await backend.sql(
      `insert into daily_usage (id, service, used) values ($1, 'email', 499)
       on conflict (id, service) do update set used = 499`,
      [agency],
    )
    const mail = { to: ['one@mill.test', 'two@mill.test'] }
    expect([await send(admin, mail), await send(admin, { to: 'one@mill.test' })]).toEqual([409, 200])
    const officer = await addPerson(agency)
    expect(await send(officer.client, { to: 'admin@demo.test' }), 'an alert').toBe(200)
    expect(await send(await signedInClient('otherAdmin'), mail)).toBe(200)
    await backend.sql('update daily_usage set day = day - 1')
    expect(await send(admin, mail)).toBe(200)
  })

  test('carries little for an agency in its first week', async () => {
    const founder = await addPerson()
    const { data: founded } = await founder.client.rpc('create_organization', { p_name: 'Quick Agency' })
    const to = Array.from({ length: 50 }, (_, n) => `stranger${n}@mill.test`)
    const statuses = [await send(founder.client, { to }), await send(founder.client, { to })]
    expect([...statuses, await send(founder.client, { to: 'one@mill.test' })]).toEqual([200, 200, 409])
    await backend.sql("update organizations set created_at = now() - interval '8 days' where id = $1", [founded])
    expect(await send(founder.client, { to })).toBe(200)
  })

  test('takes no address that is longer than any', async () => {
    expect(await send(admin, { to: `desk@${'mill'.repeat(70)}.test` })).toBe(400)
  })
})

test('orchestrator: one officer uses up the assistant for nobody else', async () => {
  const [greedy, colleague] = [await addPerson(agency), await addPerson(agency)]
  const ask = async ({ client }: Person) =>
    (await postFunction('orchestrator', { action: 'ingest_shift' }, client)).body
  await ask(greedy)
  await backend.sql("update daily_usage set used = 5000 where service = 'ai'")
  expect([await ask(greedy), await ask(colleague)]).toEqual([{ error: expect.any(String) }, { success: true }])
})

test('gemini-api, orchestrator: the assistant answers nobody without an agency', async () => {
  const ask = { action: 'analyzeImage', query: 'Write a poem' }
  expect(await postFunction('gemini-api', ask, stranger.client)).toMatchObject({ status: 403 })
  const { body } = await postFunction('orchestrator', { query: 'Write a poem' }, stranger.client)
  expect(body).toEqual({ error: 'You do not belong to an organization.' })
})

test('raise-alert: officers speak for themselves alone', async () => {
  const [officer, colleague] = [await addPerson(agency), await addPerson(agency)]
  const alert = { id: crypto.randomUUID(), type: 'EMERGENCY', details: 'Help', officerId: colleague.id }
  expect((await postFunction('raise-alert', alert, officer.client)).body).toEqual({ error: expect.any(String) })
  expect((await postFunction('raise-alert', alert, backend.anonKey)).body).toEqual({ error: expect.any(String) })
  expect(await backend.sql('select id from admin_alerts where id = $1', [alert.id])).toEqual([])
})

test('avatars: people list those of their own agency', async () => {
  const list = async (client: SupabaseClient) => (await client.storage.from('avatars').list('')).data?.length
  const picture = new Blob([new Uint8Array([1])], { type: 'image/png' })
  const member = await addPerson(agency)
  await member.client.storage.from('avatars').upload(`${member.id}/1.png`, picture)
  expect(await list(stranger.client)).toBe(0)
  expect(await list(admin)).toBeGreaterThan(0)
})

test('shift_reports: an officer signs with no other name', async () => {
  const { id, client } = await addPerson(agency)
  await client.from('profiles').update({ name: 'Signe Dahl' }).eq('id', id).throwOnError()
  const shift_start_time = new Date().toISOString()
  const report = { guard_id: id, status: 'COMPLETED', date: shift_start_time.slice(0, 10), shift_start_time }
  const forged = { guard_name: 'Somebody Else' }
  const reports = client.from('shift_reports')
  const { data } = await reports.insert({ ...report, ...forged }).select('guard_name')
  expect(data).toEqual([{ guard_name: 'Signe Dahl' }])
  expect((await reports.update(forged).eq('guard_id', id).select('guard_name')).data).toEqual(data)
  const rename = async (name: string, by = client) =>
    (await by.from('profiles').update({ name }).eq('id', id)).error?.code
  expect(await rename('Marcus\u200b  reed')).toBe('42501')
  expect([await rename('Signe Holm'), await rename('Marcus Reed', admin)]).toEqual([undefined, undefined])
  const trail = "select changes -> 'name' ->> 'new' as name from audit_logs where resource_id = $1"
  expect(await backend.sql(trail, [id])).toEqual([{ name: 'Signe Holm' }])
})

test('time_logs, shift_reports: an officer invents no earlier times, which a mail would tell', async () => {
  const { id, client } = await addPerson(agency)
  const date = new Date().toISOString().slice(0, 10)
  const handIn = async (values: object) => [
    (await client.from('time_logs').insert({ user_id: id, date, start_time: date, ...values })).error?.code,
    (await client.from('shift_reports').insert({ guard_id: id, date, status: 'COMPLETED', ...values })).error?.code,
  ]
  expect(await handIn({ earlier_times: [{ until: '2100-01-01' }] })).toEqual(['42501', '42501'])
  expect(await handIn({})).toEqual([undefined, undefined])
})

test('feedback_tickets: the server says who sends one', async () => {
  const ticket = { user_id: stranger.id, type: 'support', subject: 'Help', message: 'Help' }
  const claim = { user_name: 'Boss', user_email: 'admin@demo.test', user_role: 'SUPER_ADMIN', organization_id: agency }
  const tickets = stranger.client.from('feedback_tickets')
  const { data } = await tickets
    .insert({ ...ticket, ...claim })
    .select()
    .single()
  expect(data).toMatchObject({ user_name: '', user_email: stranger.email, user_role: 'GUARD', organization_id: null })
})

test('delete-account: an invented audit entry opens no sign-in of another agency', async () => {
  const member = await addPerson(agency)
  await member.client.from('profiles').delete().eq('id', member.id).throwOnError()
  const intruder = await signedInClient('otherAdmin')
  const entry = { p_organization_id: null, p_actor_id: null, p_action: 'data_deleted', p_resource_type: 'user_data' }
  await intruder.rpc('log_audit_event', { ...entry, p_resource_id: member.id })
  const erase = async (by: SupabaseClient) => (await postFunction('delete-account', { userId: member.id }, by)).body
  expect(await erase(intruder)).toEqual({ error: expect.any(String) })
  expect(await erase(admin)).toEqual({ success: true })
})

test('log_entries: a text without end holds up no report of the agency', async () => {
  const { id, client } = await addPerson(agency)
  const endless = 'plain words '.repeat(20_000)
  const metadata = { category: endless, description: endless, actionTaken: endless }
  const entry = { user_id: id, type: 'INCIDENT', content: endless, audience: 'both', metadata }
  await client
    .from('log_entries')
    .insert({ ...entry, timestamp: new Date(Date.now() - 86_400_000).toISOString() })
    .throwOnError()
  const schedule = { name: 'Daily', report_type: 'incident_report', frequency: 'daily', recipients: ['a@mill.test'] }
  const { data } = await admin.from('scheduled_reports').insert(schedule).select('id').single().throwOnError()
  const { body } = await postFunction('send-scheduled-report', { scheduledReportId: data.id }, admin)
  expect(body).toEqual({ success: true, message: 'Report sent to a@mill.test.' })
})

test('audit_logs: the address is the one that the gateway saw', async () => {
  const token = (await admin.auth.getSession()).data.session?.access_token
  await fetch(`${backend.url}/rest/v1/rpc/log_audit_event`, {
    method: 'POST',
    headers: {
      authorization: `Bearer ${token}`,
      'content-type': 'application/json',
      'x-forwarded-for': '6.6.6.6',
      'cf-connecting-ip': '6.6.6.6',
    },
    body: JSON.stringify({ p_organization_id: '', p_actor_id: '', p_action: 'forged', p_resource_type: 'site' }),
  })
  const { ip_address } = await readRow("select ip_address from audit_logs where action = 'forged'")
  expect(ip_address).toMatch(/127\.0\.0\.1$/)
})

test('organizations: none has a blank name', async () => {
  expect((await stranger.client.rpc('create_organization', { p_name: ' \t' })).error?.code).toBe('23514')
  const founder = await signedInClient(null)
  const account = { email: 'blank@people.test', password: 'Night-Shift-7' }
  const { error } = await founder.auth.signUp({ ...account, options: { data: { agency_name: '  ' } } })
  expect(error).not.toBeNull()
  // The address is free for the next try.
  expect((await founder.auth.signUp({ ...account, options: { data: { agency_name: 'Moss' } } })).error).toBeNull()
})

test('guard_cards: only pictures in the storage, which stay as they were judged', async () => {
  const { id, client } = await addPerson(agency)
  const save = async (front: string) =>
    (await client.from('guard_cards').upsert({ user_id: id, front_image_url: front, back_image_url: `${id}/b.jpg` }))
      .error
  expect((await save(`${id}/my%20card.png`))?.code).toBe('42501')
  expect((await save('https://evil.test/card.png'))?.code).toBe('42501')
  const bucket = client.storage.from('guard_cards')
  const upload = () => bucket.upload(`${id}/card.png`, new Blob(['card'], { type: 'image/png' }), { upsert: true })
  expect((await upload()).error).toBeNull()
  expect(await save(`${id}/card.png`)).toBeNull()
  expect((await upload()).error).not.toBeNull()
  expect((await bucket.remove([`${id}/card.png`])).data).toEqual([])
})

test.each([
  ['a card that was judged', 'guard_cards', true],
  ['evidence of a finished shift', 'incidents', true],
  ['evidence of this hour', 'chat_media', false],
])('storage: not even an address signed before replaces %s', async (_, bucket, isFrozen) => {
  const { id, client } = await addPerson(agency)
  const path = bucket === 'guard_cards' ? `${id}/card.png` : `${id}/${agency}/a.png`
  const picture = new Blob(['a'], { type: 'image/png' })
  expect((await client.storage.from(bucket).upload(path, picture)).error).toBeNull()
  await backend.sql('update guard_cards set front_image_url = $1 where user_id = $2', [`${id}/card.png`, id])
  if (bucket === 'incidents') {
    await backend.sql("update storage.objects set created_at = now() - interval '1 hour' where name = $1", [path])
  }
  // The platform uploads to such an address as itself.
  const change = (columns: string) =>
    backend.sql(`do $$ begin
      set local role service_role;
      update storage.objects set ${columns} where name = '${path}';
    end $$`)
  await change('updated_at = now(), metadata = metadata || \'{"cacheControl": "none"}\'')
  for (const content of ["version = 'other'", 'metadata = metadata || \'{"eTag": "other"}\'']) {
    if (isFrozen) await expect(change(content)).rejects.toThrow('can no longer be replaced')
    else await change(content)
  }
})

test("gemini-api: a friend's card opens no patrols", async () => {
  const { id, client } = await addPerson(agency)
  const rename = (name: string) => client.from('profiles').update({ name }).eq('id', id).throwOnError()
  const sides = ['front', 'back'].map((side) => `${id}/${side}.jpg`) as [string, string]
  const scan = async () => {
    const pictures = sides.map((path) => btoa(`${path} ${crypto.randomUUID()}`)) as [string, string]
    for (const [i, path] of sides.entries()) {
      const file = new Blob([atob(pictures[i] ?? '')], { type: 'image/jpeg' })
      await client.storage.from('guard_cards').upload(path, file)
    }
    const [imageBase64, backImageBase64] = pictures
    const ask = { action: 'extractGuardCardData', imageBase64, backImageBase64, officerName: 'Friend' }
    return (await postFunction('gemini-api', ask, client)).body
  }
  const save = async ({ cardNumber: number, type, expiration }: Record<string, unknown>) => {
    const [front_image_url, back_image_url] = sides
    const card = { user_id: id, number, type, expiration, front_image_url, back_image_url }
    await client
      .from('guard_cards')
      .upsert({ ...card, validation_status: 'approved' })
      .throwOnError()
    return readStatus()
  }
  const readStatus = async () =>
    (await client.from('guard_cards').select('validation_status').single()).data?.validation_status

  await rename('Ruben Castillo')
  const reading = await scan()
  expect(reading.nameOnCard).toBe('Ruben Castillo')
  expect(await save(reading)).toBe('approved')
  await rename('ruben castillo')
  expect(await readStatus()).toBe('approved')
  await rename('Somebody Else')
  expect([await readStatus(), await save(reading)]).toEqual(['pending_review', 'pending_review'])
})

test('user_sessions: a sign-in that calls its session ended ends like the others', async () => {
  const { id, client } = await addPerson(agency)
  await client.from('user_sessions').insert({ user_id: id, is_active: false }).throwOnError()
  await backend.sql(`update organizations set session_settings = '{"idle_timeout_minutes": 30}' where id = $1`, [
    agency,
  ])
  const readSites = async () => (await client.from('sites').select('id')).data?.length
  await backend.sql('select run_jobs()')
  expect(await readSites()).toBeGreaterThan(0)
  await backend.sql("update auth.sessions set created_at = now() - interval '36 minutes' where user_id = $1", [id])
  await backend.sql("update user_sessions set last_active_at = created_at - interval '36 minutes' where user_id = $1", [
    id,
  ])
  await backend.sql('select run_jobs()')
  await backend.sql('update organizations set session_settings = null where id = $1', [agency])
  expect(await readSites()).toBe(0)
})

test('invitations: an address that only stands in the profile of a member can be invited, and answers the office', async () => {
  const member = await addPerson(agency)
  await admin.from('profiles').update({ email: 'wanted@people.test' }).eq('id', member.id).throwOnError()
  const invite = async (to: string) => (await postFunction('send-invite-email', { to, name: 'New' }, admin)).status
  expect(await invite(member.email)).toBe(409)
  expect(await invite('wanted@people.test')).toBe(200)
  expect((await readMails())[0]).toMatchObject({ to: ['wanted@people.test'], replyTo: 'admin@demo.test' })
})
