// @vitest-environment node
import type { SupabaseClient } from '@supabase/supabase-js'
import { beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { backend, type DemoPerson, signedInClient } from '../../src/testing/backend'
import { postFunction } from '../../src/testing/functions'
import { addSite, findPerson, readRow } from '../../src/testing/rows'
import { addPerson } from './attempts'

const PHOTO = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

let agency: string
let other: { id: string; organizationId: string }
let office: SupabaseClient
let otherOffice: SupabaseClient
let officerId: string
let phone: SupabaseClient
let night: Awaited<ReturnType<typeof recordNight>>

beforeAll(async () => {
  agency = (await findPerson('admin')).organizationId
  other = await findPerson('otherAdmin')
  office = await signedInClient('admin')
  otherOffice = await signedInClient('otherAdmin')
  await employ('officer')
})
beforeEach(() => backend.sql('delete from shifts where user_id = $1', [officerId]))

async function employ(person: DemoPerson): Promise<void> {
  officerId = (await findPerson(person)).id
  phone = await signedInClient(person)
  await moveTo(agency)
}

const moveTo = (organizationId: string) =>
  backend.sql('update profiles set organization_id = $1 where id = $2', [organizationId, officerId])
const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()

/** An hour's shift with a fire, its photo, a talk and the report, as the phone leaves them. */
async function recordNight(endedMinutesAgo: number) {
  const [start, end] = [minutesAgo(endedMinutesAgo + 60), minutesAgo(endedMinutesAgo)]
  const siteId = await addSite(agency, 'Depot')
  const photo = `${officerId}/${agency}/incidents/${crypto.randomUUID()}.png`
  await phone.storage.from('incidents').upload(photo, PHOTO, { contentType: 'image/png' })
  const write = async (table: string, row: object) =>
    (await phone.from(table).insert(row).select('id').single().throwOnError()).data?.id as string
  const person = { user_id: officerId, site_id: siteId }
  const shift = await write('shifts', { ...person, start_time: start })
  const fire = await write('log_entries', {
    ...person,
    type: 'INCIDENT',
    content: 'Fire',
    severity: 'CRITICAL',
    audience: 'both',
    timestamp: minutesAgo(endedMinutesAgo + 30),
    metadata: { description: 'Fire', photos: [photo] },
  })
  const report = await write('shift_reports', {
    guard_id: officerId,
    site_id: siteId,
    summary: 'A fire',
    status: 'INCIDENT_REVIEW',
    date: start.slice(0, 10),
    duration_hours: 1,
    shift_start_time: start,
    shift_end_time: end,
  })
  await backend.sql("update shifts set status = 'COMPLETED', end_time = $2 where id = $1", [shift, end])
  await backend.sql('update shifts set created_at = start_time where id = $1', [shift])
  await backend.sql('update log_entries set created_at = "timestamp" where id = $1', [fire])
  await backend.sql('update shift_reports set created_at = shift_end_time where id = $1', [report])
  await backend.sql('update storage.objects set created_at = $2 where name = $1', [photo, end])
  await backend.sql(
    "insert into guard_chat_history (user_id, conversation_id, role, content) values ($1, $2, 'assistant', 'Code 1234')",
    [officerId, shift],
  )
  return { shift, fire, report, photo, start }
}

/** All that the agency holds of the night. */
async function readNight({ shift, fire, report, photo }: typeof night) {
  const read = (table: string, id: string) =>
    readRow(`select to_jsonb(t) - 'updated_at' as row from ${table} t where id = $1`, [id])
  return {
    rows: [await read('shifts', shift), await read('log_entries', fire), await read('shift_reports', report)],
    hours: await backend.sql('select * from time_logs where shift_id = $1', [shift]),
    events: await backend.sql('select id from shift_events where shift_id = $1', [shift]),
    links: await backend.sql('select id from report_share_links where report_id = $1', [report]),
    photo: await backend.sql('select version, updated_at from storage.objects where name = $1', [photo]),
  }
}

async function listReadable(client: SupabaseClient, { shift, fire, report, photo }: typeof night): Promise<string[]> {
  const count = async (table: string, column: string, value: string) =>
    (await client.from(table).select('id').eq(column, value).throwOnError()).data?.length ? [table] : []
  const pdf = await client.functions.invoke('generate-report-pdf', { body: { reportId: report } })
  return [
    ...(await count('shifts', 'id', shift)),
    ...(await count('time_logs', 'shift_id', shift)),
    ...(await count('log_entries', 'id', fire)),
    ...(await count('shift_reports', 'id', report)),
    ...(await count('guard_chat_history', 'conversation_id', shift)),
    ...((await client.storage.from('incidents').download(photo)).data ? ['photo'] : []),
    ...(pdf.error === null ? ['pdf'] : []),
  ]
}
const EVERYTHING = ['shifts', 'time_logs', 'log_entries', 'shift_reports', 'guard_chat_history', 'photo', 'pdf']

/** What an officer could try to make a quiet night of it. */
const forge = async () => {
  const { shift, fire, report, photo, start } = night
  await phone
    .from('shift_reports')
    .update({ summary: 'Quiet', duration_hours: 12, status: 'COMPLETED' })
    .eq('id', report)
  await phone.from('log_entries').update({ content: 'Nothing', metadata: {} }).eq('id', fire)
  await phone.from('log_entries').delete().eq('id', fire)
  await phone
    .from('shifts')
    .update({ end_time: minutesAgo(0), site_id: null })
    .eq('id', shift)
  await phone.storage.from('incidents').upload(photo, PHOTO, { contentType: 'image/png', upsert: true })
  await phone.storage.from('incidents').remove([photo])
  // A later start must not open what was before it.
  await phone.from('shifts').insert({ user_id: officerId, start_time: start })
  await phone.from('log_entries').delete().eq('id', fire)
}

test('officers read whom to call at the client of today', async () => {
  const people = { Mill: 'Owen', Dock: 'Pete' }
  for (const [name, contact_name] of Object.entries(people)) {
    const client = { organization_id: agency, name, contact_name, contact_phone: '+1 510 555 0101' }
    await office.from('clients').insert(client).throwOnError()
  }
  const site = { organization_id: agency, client_name: 'Mill', contact_phone: '(510) 555-0101' }
  // As a phone's keyboard writes it.
  const sites = ['Owen', 'owen ', 'Night porter'].map((contact_name) => ({ ...site, name: contact_name, contact_name }))
  const { data } = await office.from('sites').insert(sites).select('id').throwOnError()
  const ids = (data ?? []).map(({ id }) => id)
  const read = () => backend.sql('select contact_name from sites where id = any ($1) order by name', [ids])
  await office.from('clients').update({ contact_name: 'Nina' }).eq('name', 'Mill').throwOnError()
  expect(await read()).toEqual(['Night porter', 'Nina', 'Nina'].map((contact_name) => ({ contact_name })))
  await office.from('sites').update({ client_name: 'Dock' }).in('id', ids).throwOnError()
  expect(await read()).toEqual(['Night porter', 'Pete', 'Pete'].map((contact_name) => ({ contact_name })))
  await backend.sql('delete from sites where id = any ($1)', [ids])
})

test('the audit trail has whom support has made administrator', async () => {
  const { id } = await addPerson(agency)
  await backend.sql("update profiles set role = 'ADMIN', name = 'Una Park' where id = $1", [id])
  const { data } = await office.from('audit_logs').select('action, resource_name, changes').eq('resource_id', id)
  const changes = { role: { old: 'GUARD', new: 'ADMIN' } }
  expect(data).toEqual([{ action: 'role_changed', resource_name: 'Una Park', changes }])
})

test('each change that the office makes stands in the audit trail once, with what and which', async () => {
  night = await recordNight(10)
  await backend.sql('delete from audit_logs')
  const change = async (table: string, id: string, values: object) =>
    office.from(table).update(values).eq('id', id).throwOnError()
  // The app writes down the corrected times, with their reason.
  await change('shift_reports', night.report, { duration_hours: 2, corrected_at: minutesAgo(0) })
  await change('shift_reports', night.report, { summary: 'A small fire' })
  const hours = await readRow<{ id: string }>('select id from time_logs where shift_id = $1', [night.shift])
  await change('time_logs', hours.id, { status: 'APPROVED' })
  await change('organizations', agency, { name: 'Harbor Guards' })
  await change('organizations', agency, { push_notification_settings: { enabled: true, notifyOnMissedCadence: true } })
  const schedule = { organization_id: agency, name: 'Payroll', report_type: 'payroll_report', frequency: 'weekly' }
  const { data } = await office.from('scheduled_reports').insert(schedule).select('id').single().throwOnError()
  await change('scheduled_reports', data?.id, { recipients: ['pay@desk.test'] })
  await change('scheduled_reports', data?.id, { recipients: ['pay@desk.test'] })
  await office.from('scheduled_reports').delete().eq('id', data?.id).throwOnError()

  const trail = await backend.sql(
    'select action, resource_name as name, changes, actor_email as by from audit_logs order by created_at',
  )
  const by = 'admin@demo.test'
  const recipients = ['pay@desk.test']
  expect(trail).toEqual([
    {
      ...{ action: 'record_changed', name: 'Marcus Reed - Depot', by },
      changes: { summary: { old: 'A fire', new: 'A small fire' } },
    },
    {
      ...{ action: 'record_changed', name: expect.stringMatching(/^Marcus Reed, 20/), by },
      changes: { status: { old: expect.any(String), new: 'APPROVED' } },
    },
    { action: 'settings_updated', name: 'Harbor Guards', changes: { name: expect.anything() }, by },
    { action: 'settings_updated', name: 'Harbor Guards', changes: { notifyOnMissedCadence: { new: true } }, by },
    { action: 'scheduled_report_created', name: 'Payroll', changes: expect.anything(), by },
    { action: 'scheduled_report_updated', name: 'Payroll', changes: { recipients: { new: recipients } }, by },
    { action: 'scheduled_report_deleted', name: 'Payroll', changes: expect.anything(), by },
  ])
})

describe('the records of a shift', () => {
  test('are closed to the officer half an hour after its end', async () => {
    night = await recordNight(31)
    // Shifts that the officer has begun besides and never ended must not keep it open.
    await backend.sql(
      `insert into shifts (user_id, organization_id, status, start_time, created_at)
       select $1, $2, status, begun, begun
       from (values ('COMPLETED', now() - interval '2 hours'), ('ACTIVE', now() - interval '3 days')) s (status, begun)`,
      [officerId, agency],
    )
    const before = await readNight(night)
    await forge()
    expect(await readNight(night)).toEqual(before)
    await office.from('log_entries').update({ content: 'Fire in hall 2' }).eq('id', night.fire).throwOnError()
    expect((await readNight(night)).rows[1]).toMatchObject({ row: { content: 'Fire in hall 2' } })
  })

  test('take the old text to the audit trail when they are changed before', async () => {
    night = await recordNight(10)
    const { fire, report } = night
    const correction = { shift_end_time: minutesAgo(0), duration_hours: 2, corrected_at: minutesAgo(0) }
    expect((await phone.from('shift_reports').update(correction).eq('id', report)).error?.code).toBe('42501')
    await phone.from('shift_reports').update({ summary: 'Quiet' }).eq('id', report).throwOnError()
    await phone.from('log_entries').update({ content: 'Smoke' }).eq('id', fire).throwOnError()
    await phone.from('log_entries').delete().eq('id', fire).throwOnError()
    const { data } = await office
      .from('audit_logs')
      .select('action, actor_id, changes')
      .in('resource_id', [fire, report])
    const texts = data?.map(({ changes }) => (changes.summary ?? changes.content).old)
    expect(texts?.sort()).toEqual(['A fire', 'Fire', 'Smoke'])
    expect(new Set(data?.map(({ actor_id }) => actor_id))).toEqual(new Set([officerId]))
  })

  test('stay when the agency removes the officer', async () => {
    await employ('otherOfficer')
    night = await recordNight(40)
    await office.from('profiles').delete().eq('id', officerId).throwOnError()
    expect((await postFunction('delete-account', { userId: officerId }, office)).body).toEqual({ success: true })
    expect(await listReadable(office, night)).toEqual(EVERYTHING)
  })

  test('stay as they are when the officer changes to another agency, which sees nothing of them', async () => {
    await employ('officer')
    night = await recordNight(10)
    const before = await readNight(night)
    await moveTo(other.organizationId)
    await forge()
    const { shift, report, start } = night
    await phone.from('shift_events').insert({ shift_id: shift, organization_id: agency, event_type: 'INCIDENT' })
    await phone.from('shift_reports').insert({
      guard_id: officerId,
      status: 'COMPLETED',
      date: start.slice(0, 10),
      shift_start_time: start,
      shift_end_time: minutesAgo(0),
    })
    expect((await postFunction('create-report-share-link', { reportId: report }, phone)).body.error).toBeTruthy()
    expect(await readNight(night)).toEqual(before)
    expect(await listReadable(office, night)).toEqual(EVERYTHING)
    expect(await listReadable(otherOffice, night)).toEqual([])

    // An agency that closes takes its people along, but no files of others.
    expect((await postFunction('delete-organization', { userId: other.id }, otherOffice)).body).toEqual({
      success: true,
    })
    expect(await listReadable(office, night)).toEqual(EVERYTHING)
  })
})
