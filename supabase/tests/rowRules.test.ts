import type { SupabaseClient } from '@supabase/supabase-js'
import { beforeAll, describe, expect, test } from 'vitest'
import { backend, DEMO_PASSWORD, signedInClient } from '../../src/testing/backend'
import { createFixtures, type Fixture, type People, type TableName } from './fixtures'

/**
 * What the API lets each person do with a row that is about the officer, or without such a column belongs to the
 * agency: S select, I insert, U update, D delete. The colleague is another officer of the agency. People of other
 * agencies, deactivated people, members of a suspended agency and signed-out callers are tested on the same rows.
 */
const RIGHTS = `
  table                   officer  colleague  admin  operator
  organizations           S        S          SU     S
  profiles                SUD      -          SUD    S
  guard_cards             SIU      -          SIU    S
  guard_card_readings     -        -          -      -
  certifications          S        -          S      S
  user_sessions           SIU      -          SU     S
  invitations             -        -          SUD    -
  device_tokens           SIU      -          -      -
  clients                 -        -          SIUD   S
  sites                   S        S          SIUD   S
  checkpoints             SU       SU         SIUD   S
  guards                  SIU      -          SU     S
  guard_paths             S        -          S      S
  shifts                  SIU      -          S      S
  shift_events            SI       -          SU     S
  time_logs               SI       -          SU     S
  log_entries             SIUD     -          SU     S
  admin_alerts            SI       -          SI     S
  speed_anomalies         I        -          -      S
  geofence_events         -        -          -      -
  guard_activity_alerts   S        -          S      S
  emergency_alerts        S        -          S      S
  guard_training_records  S        -          S      S
  shift_reports           SIU      -          SIU    S
  report_share_links      S        -          S      -
  scheduled_reports       -        -          SIUD   S
  scheduled_report_logs   -        -          S      S
  guard_chat_history      S        -          S      S
  admin_chat_history      S        -          -      -
  ai_tool_calls           S        -          -      S
  audit_logs              -        -          S      S
  data_retention_jobs     -        -          SIU    S
  feedback_tickets        SI       -          -      SU
  feedback_responses      S        -          -      SI
  defect_audits           -        -          -      SIUD
  defect_audit_findings   -        -          -      SIUD
  platform_audit_logs     -        -          -      -
  outbox                  -        -          -      -
  daily_usage             -        -          -      -
  unfinished_erasures     -        -          -      -
`
const [, ...rights] = RIGHTS.trim()
  .split('\n')
  .map((line) => line.trim().split(/\s+/) as [TableName, ...string[]])

let officer: SupabaseClient
let colleague: SupabaseClient
let admin: SupabaseClient
let operator: SupabaseClient
let stranger: SupabaseClient
let signedOut: SupabaseClient
let people: People
let fixtures: Record<TableName, Fixture>

beforeAll(async () => {
  ;[officer, colleague, admin, operator, stranger, signedOut] = await Promise.all([
    signedInClient('officer'),
    signedInClient('otherOfficer'),
    signedInClient('admin'),
    signedInClient('operator'),
    signedInClient('otherAdmin'),
    signedInClient(null),
  ])
  const idOf = async (client: SupabaseClient) => (await client.auth.getUser()).data.user?.id ?? ''
  const organizationOf = async (userId: string) =>
    (await backend.sql<{ id: string }>('select organization_id as id from profiles where id = $1', [userId]))[0]?.id ??
    ''
  const officerId = await idOf(officer)
  people = {
    officer: officerId,
    colleague: await idOf(colleague),
    operator: await idOf(operator),
    organization: await organizationOf(officerId),
    otherOrganization: await organizationOf(await idOf(stranger)),
  }
  await backend.sql('update profiles set organization_id = $1 where id = $2', [people.organization, people.colleague])
  await backend.sql('update profiles set organization_id = null where id = $1', [people.operator])
  await backend.sql('delete from guards where user_id = $1', [people.officer])
  fixtures = createFixtures(people)
  await restoreRows()
})

test('every table is in the list', async () => {
  const tables = await backend.sql<{ name: string; secured: boolean }>(
    `select relname as name, relrowsecurity as secured from pg_class
     where relnamespace = 'public'::regnamespace and relkind in ('r', 'p')`,
  )
  expect(tables.map(({ name }) => name).sort()).toEqual(rights.map(([table]) => table).sort())
  expect(tables.filter(({ secured }) => !secured)).toEqual([])
})

describe.each(rights)('%s', (table, ...allowed) => {
  test('members and operators', async () => {
    const clients = [officer, colleague, admin, operator]
    const reached: string[] = []
    for (const client of clients) reached.push(await reach(client, table))
    expect(reached).toEqual(allowed)
  })

  test('everybody else', async () => {
    expect(await reach(stranger, table), 'another agency').toBe('-')
    expect(await reach(signedOut, table), 'signed out').toBe('-')

    await backend.sql(
      "update profiles set is_active = false, deactivated_at = now() - interval '2 days' where id = $1",
      [people.officer],
    )
    // The app learns from the own profile that it is deactivated.
    expect(await reach(officer, table), 'deactivated').toBe(table === 'profiles' ? 'S' : '-')
    await backend.sql('update profiles set is_active = true where id = $1', [people.officer])

    await backend.sql('update organizations set is_suspended = true where id = $1', [people.organization])
    expect(await reach(officer, table), 'suspended').toBe('-')
    await backend.sql('update organizations set is_suspended = false where id = $1', [people.organization])
  })
})

test('the list of sites shows nobody more than their table', async () => {
  for (const client of [officer, admin, operator, stranger, signedOut]) {
    const read = async (table: string) => (await client.from(table).select('id').order('id')).data ?? []
    expect(await read('listed_sites')).toEqual(await read('sites'))
  }
  expect((await officer.from('listed_sites').select('id')).data?.length).toBeGreaterThan(0)
})

describe('attacks', () => {
  test('an officer reads nobody else: profiles name phones and emergency contacts', async () => {
    expect((await officer.from('profiles').select('id')).data).toEqual([{ id: people.officer }])
  })

  test('nobody raises the own rights', async () => {
    const wish = {
      role: 'ADMIN',
      is_super_admin: true,
      organization_id: people.otherOrganization,
      owner_id: people.colleague,
      name: 'New Name',
    }
    const { data } = await officer.from('profiles').update(wish).eq('id', people.officer).select().single()
    expect(data).toMatchObject({
      role: 'GUARD',
      is_super_admin: false,
      organization_id: people.organization,
      owner_id: null,
      name: 'New Name',
    })
    const { error } = await officer.from('profiles').update({ is_active: false }).eq('id', people.officer)
    expect(error?.code).toBe('42501')
  })

  test('an administrator neither makes nor unmakes an operator', async () => {
    const change = { role: 'SUPER_ADMIN', is_super_admin: true }
    const { data } = await admin.from('profiles').update(change).eq('id', people.colleague).select().single()
    expect(data).toMatchObject({ role: 'GUARD', is_super_admin: false })

    await backend.sql('update profiles set is_super_admin = true where id = $1', [people.colleague])
    const colleague = () => admin.from('profiles')
    // Tickets of all agencies are mailed there.
    const diverted = await colleague().update({ email: 'admin@demo.test' }).eq('id', people.colleague).select('email')
    const deactivated = await colleague().update({ is_active: false }).eq('id', people.colleague)
    const deleted = await colleague().delete({ count: 'exact' }).eq('id', people.colleague)
    const erased = await admin.functions.invoke('delete-account', { body: { userId: people.colleague } })
    await backend.sql('update profiles set is_super_admin = false where id = $1', [people.colleague])
    expect([deactivated.error?.code, deleted.count, erased.data]).toEqual(['42501', 0, { error: expect.any(String) }])
    expect(diverted.data).toEqual([{ email: 'officer@other.test' }])
  })

  test('the audit trail names the address that signed in, not the one in the profile', async () => {
    await admin.from('profiles').update({ email: 'admin@demo.test' }).eq('id', people.officer).throwOnError()
    const event = { p_organization_id: null, p_actor_id: null, p_action: 'site_deleted', p_resource_type: 'site' }
    await officer.rpc('log_audit_event', event)
    const { data } = await admin.from('audit_logs').select('actor_email').eq('actor_id', people.officer)
    expect(data).toContainEqual({ actor_email: 'officer@demo.test' })
    expect(data).not.toContainEqual({ actor_email: 'admin@demo.test' })
  })

  test("records at another agency's site do not tell its name", async () => {
    const [site] = await backend.sql<{ id: string }>('select id from sites where organization_id = $1 limit 1', [
      people.otherOrganization,
    ])
    const place = { user_id: people.officer, site_id: site?.id }
    const entry = { ...place, type: 'INCIDENT', content: '', audience: 'both' }
    expect((await officer.from('log_entries').insert(entry).select('site_id').single()).data).toEqual({ site_id: null })

    const start_time = new Date(Date.now() - 3_600_000).toISOString()
    expect((await officer.from('shifts').insert({ ...place, start_time })).error).toBeNull()
    await backend.sql('select close_shift($1)', [people.officer])
    const { data } = await officer.from('time_logs').select('metadata').eq('start_time', start_time).single()
    expect(data?.metadata).toEqual({})
  })

  test('sign-up data decide no role and no organisation', async () => {
    const email = 'eager@demo.test'
    const data = { name: 'Eager', role: 'ADMIN', organization_id: people.organization, owner_id: people.colleague }
    const { error } = await (await signedInClient(null)).auth.signUp({
      email,
      password: DEMO_PASSWORD,
      options: { data },
    })
    expect(error).toBeNull()
    const [profile] = await backend.sql('select * from profiles where email = $1', [email])
    expect(profile).toMatchObject({ role: 'GUARD', organization_id: null, owner_id: null, is_super_admin: false })
  })

  test.each([
    'user_sessions',
    'shifts',
    'shift_events',
    'time_logs',
    'log_entries',
    'speed_anomalies',
    'shift_reports',
  ] as const)('an own row of %s cannot be planted in another agency', async (table) => {
    const row = { ...fixtures[table].row, id: crypto.randomUUID(), organization_id: people.otherOrganization }
    await officer.from(table).insert(row)
    expect(
      await backend.sql(`select from ${table} where id = $1 and organization_id = $2`, [row.id, row.organization_id]),
    ).toEqual([])
  })

  test.each([
    ['shifts', { created_at: '2026-01-05T08:00:00Z' }],
    ['shift_events', { timestamp: '2026-01-05T08:00:00Z' }],
    ['shift_events', { metadata: { reviewed: true } }],
    ['time_logs', { status: 'APPROVED' }],
    ['log_entries', { created_at: '2099-01-01' }],
    ['shift_reports', { created_at: '2099-01-01' }],
    // These would stop the scheduled reports of the whole agency.
    ['time_logs', { start_time: 'infinity' }],
    ['log_entries', { location_timestamp: '10000-01-01' }],
    ['shift_reports', { duration_hours: 'NaN' }],
    // Nobody could end this patrol, or delete the officer.
    ['guards', { shift_start_time: '0001-01-01T00:00:00Z' }],
  ] as const)('an officer cannot add a row of %s with %j', async (table, forged) => {
    const row: object = { ...fixtures[table].row, id: crypto.randomUUID(), ...forged }
    const { error } = await officer.from(table).insert(row)
    expect(['42501', '23514']).toContain(error?.code)
  })

  test.each([
    ['log_entries', 'timestamp'],
    ['admin_alerts', 'timestamp'],
    ['time_logs', 'date'],
    ['shift_reports', 'date'],
    ['shift_reports', 'shift_end_time'],
  ] as const)('nothing in %s stands at the top for good: its %s is now at the latest', async (table, column) => {
    const now = new Date().toISOString()
    const start = table === 'shift_reports' ? { shift_start_time: now } : table === 'time_logs' && { start_time: now }
    const row = { ...fixtures[table].row, id: crypto.randomUUID(), ...start, [column]: '9999-11-01' }
    const { data } = await officer.from(table).insert(row).select().single<Record<string, string>>().throwOnError()
    expect(Date.parse(data[column] ?? '')).toBeLessThanOrEqual(Date.now() + 14 * 3_600_000)
  })

  test('an officer takes back a start that failed, but no shift with an incident or hours', async () => {
    const start = { user_id: people.officer, start_time: '2026-02-08T08:00:00Z' }
    const takeBackWith = async (table: string, row: object) => {
      const { data } = await officer.from('shifts').insert(start).select('id').single().throwOnError()
      const shift = table === 'shift_events' && { shift_id: data.id, organization_id: people.organization }
      await officer
        .from(table)
        .insert({ ...row, ...shift })
        .throwOnError()
      const { count } = await officer.from('shifts').delete({ count: 'exact' }).eq('id', data.id)
      await backend.sql('delete from shifts where id = $1', [data.id])
      return count
    }
    expect(await takeBackWith('shift_events', { event_type: 'SHIFT_START' })).toBe(1)
    expect(await takeBackWith('shift_events', { event_type: 'INCIDENT' })).toBe(0)
    expect(await takeBackWith('time_logs', { ...start, date: '2026-02-08' })).toBe(0)
  })

  test('an officer does not move a report to another shift', async () => {
    const shift_start_time = new Date().toISOString()
    const report = { ...fixtures.shift_reports.row, id: crypto.randomUUID(), shift_start_time }
    const reports = officer.from('shift_reports')
    await reports.insert(report).throwOnError()
    const moved = reports.update({ shift_start_time: '2099-01-01T00:00:00Z' }).eq('id', report.id)
    const { data } = await moved.select('shift_start_time').single().throwOnError()
    expect(Date.parse(data.shift_start_time)).toBe(Date.parse(shift_start_time))
  })

  test.each([
    ['force_logout_user', { p_user_id: 'colleague', p_admin_id: 'officer', p_reason: '' }],
    ['replace_certifications', { p_user_id: 'colleague', p_certifications: [] }],
    ['get_guard_dashboard_stats', { p_guard_id: 'colleague', p_org_id: 'organization' }],
    ['get_guard_dashboard_stats', { p_guard_id: 'officer', p_org_id: 'otherOrganization' }],
    ['cleanup_old_data', { p_organization_id: 'organization' }],
    ['accept_invitation', { p_token: '', p_user_id: 'colleague' }],
    ['close_shift', { p_user_id: 'officer' }],
    ['end_sessions', { p_user_ids: ['officer'] }],
  ])('an officer may not call %s with %j', async (name, named) => {
    const parameters = JSON.parse(JSON.stringify(named), (_, value) => people[value as keyof People] ?? value)
    const { error } = await officer.rpc(name, parameters)
    expect(error?.code).toBe('42501')
  })

  test('files go into the own folder at the own agency only, and only its administrators read them', async () => {
    const picture = new Blob([new Uint8Array([1, 2, 3])], { type: 'image/png' })
    const bucket = officer.storage.from('incidents')
    const path = (owner: string, agency = people.organization) => `${owner}/${agency}/incidents/1.png`
    expect((await bucket.upload(path(people.colleague), picture)).error).not.toBeNull()
    expect((await bucket.upload(path(people.officer, people.otherOrganization), picture)).error).not.toBeNull()
    expect((await bucket.upload(path(people.officer), picture)).error).toBeNull()
    const card = `${people.officer}/front.png`
    expect((await officer.storage.from('guard_cards').upload(card, picture)).error).toBeNull()
    for (const [name, file] of [['incidents', path(people.officer)] as const, ['guard_cards', card] as const]) {
      const readers = [colleague, stranger, admin].map((client) => client.storage.from(name).download(file))
      expect((await Promise.all(readers)).map(({ error }) => error === null)).toEqual([false, false, true])
    }
  })

  test('only administrators hear where the officers are', async () => {
    const listen = (client: SupabaseClient) =>
      new Promise((done) => {
        const channel = client.channel(`guard_locations:${people.organization}`, { config: { private: true } })
        channel.subscribe(done)
      })
    const answers = await Promise.all([officer, stranger, admin].map(listen))
    expect(answers).toEqual(['CHANNEL_ERROR', 'CHANNEL_ERROR', 'SUBSCRIBED'])
  })

  test.each(['validated', 'approved', ' Verified'])('an officer cannot declare the own card "%s"', async (status) => {
    const card = { user_id: people.officer, validation_status: status, front_image_url: status, back_image_url: 'b' }
    const { data } = await officer.from('guard_cards').upsert(card).select().single()
    expect(data?.validation_status).toBe('pending_review')
  })

  test('a card counts as valid when the server has read exactly these pictures, and stays as read', async () => {
    const reading = { number: 'G-1', type: 'ARMED' }
    await backend.sql("update profiles set name = 'Ada Reed' where id = $1", [people.officer])
    const pictures = { front_image_url: 'front', back_image_url: 'back' }
    const whole = { ...reading, user_id: people.officer, back_path: 'back', expiration: '2031-05-01' }
    for (const judged of [
      { front_path: 'front', officer_name: 'Ada Reed', valid: true },
      { front_path: 'refused', officer_name: 'Ada Reed', valid: false },
      { front_path: "a friend's", officer_name: 'Ben Reed', valid: true },
    ]) {
      await insertRow('guard_card_readings', { ...whole, ...judged })
    }
    const save = async (changes: object) => {
      const card = { user_id: people.officer, ...reading, ...pictures, expiration: '2031-05-01T00:00:00Z' }
      const { data } = await officer
        .from('guard_cards')
        .upsert({ ...card, validation_status: 'validated', ...changes })
        .select('number, validation_status')
        .single()
      return data
    }
    expect(await save({ number: 'G-2' })).toEqual({ number: 'G-2', validation_status: 'pending_review' })
    const isForReview = { number: 'G-1', validation_status: 'pending_review' }
    expect(await save({ front_image_url: 'refused' })).toEqual(isForReview)
    expect(await save({ front_image_url: "a friend's" })).toEqual(isForReview)
    expect(await save({ expiration: '2035-05-01T00:00:00Z' })).toEqual(isForReview)
    expect(await save({ front_image_url: 'other' })).toEqual(isForReview)
    expect(await save({})).toEqual({ number: 'G-1', validation_status: 'validated' })
    expect(await save({ number: 'G-3' })).toEqual({ number: 'G-1', validation_status: 'validated' })
    expect(await save({ front_image_url: null, back_image_url: null })).toMatchObject({ number: 'G-1' })
  })

  test('nobody brings a card along that was declared valid in an agency of the own', async () => {
    const client = await signedInClient(null)
    const sent = { email: 'founder@demo.test', password: DEMO_PASSWORD, options: { data: { agency_name: 'Sham' } } }
    const user_id = (await client.auth.signUp(sent)).data.user?.id
    const card = { user_id, number: '1', validation_status: 'validated' }
    expect((await client.from('guard_cards').insert(card).select().single()).data?.validation_status).toBe('validated')
    await backend.sql('update profiles set organization_id = $1 where id = $2', [people.organization, user_id])
    const [moved] = await backend.sql('select validation_status from guard_cards where user_id = $1', [user_id])
    expect(moved).toEqual({ validation_status: 'pending_review' })
  })

  test("a review stays the administrator's word, and takes no files from the entry", async () => {
    const { id } = fixtures.log_entries.row
    await backend.sql('update log_entries set metadata = $2 where id = $1', [id, { photos: ['a.jpg'] }])
    const edit = (client: SupabaseClient, metadata: object) =>
      client.from('log_entries').update({ metadata, type: 'CHAT' }).eq('id', id).select('metadata, type').single()
    await edit(admin, { reviewed: true, reviewedByName: 'Ada', photos: [], isUploadPending: true })
    const { data } = await edit(officer, { reviewed: false, photos: [] })
    expect(data?.metadata).toEqual({ reviewed: true, reviewedByName: 'Ada', photos: ['a.jpg'] })
  })

  test("a correction stays the administrator's word, an acknowledgement the next officer's", async () => {
    const id = crypto.randomUUID()
    const report = { ...fixtures.shift_reports.row, id, shift_start_time: '2026-02-07', handoff_notes: 'Gate' }
    const reports = officer.from('shift_reports')
    const acknowledged = { handoff_acknowledged_by: { [people.colleague]: '10:00' } }
    expect((await reports.insert({ ...report, ...acknowledged })).error?.code).toBe('42501')

    const claim = { is_corrected: true, corrected_by: people.operator, correction_reason: 'Approved' }
    await reports.insert({ ...report, ...claim }).throwOnError()
    const read = () =>
      reports.select('is_corrected, corrected_by, correction_reason, handoff_acknowledged_by').eq('id', id)
    const unclaimed = { is_corrected: null, corrected_by: null, correction_reason: null, handoff_acknowledged_by: null }
    expect((await read()).data).toEqual([unclaimed])
    await reports
      .update({ ...claim, ...acknowledged })
      .eq('id', id)
      .throwOnError()
    expect((await read()).data).toEqual([unclaimed])
  })

  test('a scan time never moves back nor ahead of now, and an officer changes nothing else', async () => {
    const { id, name } = fixtures.checkpoints.row
    const save = (client: SupabaseClient, change: object) =>
      client.from('checkpoints').update(change).eq('id', id).select('name, last_scanned').single()
    await save(officer, { last_scanned: '2026-02-01T10:00:00Z', name: 'Elsewhere' })
    const { data } = await save(admin, { last_scanned: null })
    expect(data).toEqual({ name, last_scanned: '2026-02-01T10:00:00+00:00' })

    const ahead = await save(officer, { last_scanned: '2099-01-01T00:00:00Z' })
    expect(Date.parse(ahead.data?.last_scanned)).toBeLessThanOrEqual(Date.now())
  })

  test('a lock yields to an extension, not to a wish', async () => {
    const { id } = fixtures.shifts.row
    await backend.sql(`update shifts set status = 'LOCKED', locked_reason = 'hard_limit_exceeded' where id = $1`, [id])
    const save = (change: object) =>
      officer.from('shifts').update(change).eq('id', id).select('status, locked_reason').single()
    expect((await save({ status: 'ACTIVE', locked_reason: null })).data?.status).toBe('LOCKED')
    const later = new Date(Date.now() + 3_600_000).toISOString()
    expect((await save({ override_until: later })).data).toEqual({ status: 'ACTIVE', locked_reason: null })
  })

  test.each([
    ['administrator', () => admin],
    ['person, on another device', () => officer],
  ])('a logout forced by the %s ends the sign-in behind the session, and no other', async (_, by) => {
    const client = await signedInClient('officer')
    const row = { user_id: people.officer, organization_id: people.organization }
    const { data: session } = await client.from('user_sessions').insert(row).select().single()
    const end = { is_active: false, force_logout_at: new Date().toISOString(), auth_session_id: crypto.randomUUID() }
    await by().from('user_sessions').update(end).eq('id', session.id)
    expect((await client.from('sites').select()).data).toEqual([])
    expect((await officer.from('sites').select()).data?.length).toBeGreaterThan(0)
  })
})

/** The operations that reach the table's row, as in the list above. A refusal is an empty answer or `42501`. */
async function reach(client: SupabaseClient, table: TableName): Promise<string> {
  const { row, change } = fixtures[table]
  const key = row.id ? { id: row.id } : { user_id: row.user_id }
  const selected = await client.from(table).select().match(key)
  const inserted = await client.from(table).insert(row)
  const updated = await client.from(table).update(change, { count: 'exact' }).match(key)
  const deleted = await client.from(table).delete({ count: 'exact' }).match(key)
  for (const { error } of [selected, updated, deleted]) expect([undefined, '42501']).toContain(error?.code)
  // The row is there already: past the row rules, an insert meets its key.
  expect(['23505', '42501']).toContain(inserted.error?.code)

  const letters = [
    selected.data?.length && 'S',
    inserted.error?.code === '23505' && 'I',
    updated.count && 'U',
    deleted.count && 'D',
  ]
  if (deleted.count) await restoreRows()
  return letters.filter(Boolean).join('') || '-'
}

async function restoreRows(): Promise<void> {
  for (const [table, { row }] of Object.entries(fixtures)) await insertRow(table, row)
}

async function insertRow(table: string, row: object): Promise<void> {
  const columns = Object.keys(row).map((column) => `"${column}"`)
  await backend.sql(
    `insert into ${table} (${columns}) select ${columns} from jsonb_populate_record(null::${table}, $1::jsonb)
     on conflict do nothing`,
    [JSON.stringify(row)],
  )
}
