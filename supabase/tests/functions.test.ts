import type { SupabaseClient } from '@supabase/supabase-js'
import { beforeAll, describe, expect, it } from 'vitest'
import { backend, DEMO_PASSWORD, type DemoPerson, signedInClient } from '../../src/testing/backend'
import { postFunction } from '../../src/testing/functions'

const AGENCY = 'a0000000-0000-4000-8000-000000000001'
const OTHER_AGENCY = 'a1000000-0000-4000-8000-000000000002'
const [ADMIN, OFFICER, COLLEAGUE, , , , STRANGER] = Array.from(
  { length: 7 },
  (_, index) => `b0000000-0000-4000-8000-${String(index + 1).padStart(12, '0')}`,
) as [string, string, string, string, string, string, string]

let admin: SupabaseClient
let officer: SupabaseClient
let signedOut: SupabaseClient
beforeAll(async () => {
  ;[admin, officer, signedOut] = await Promise.all([
    signedInClient('admin'),
    signedInClient('officer'),
    signedInClient(null),
  ])
})

/** A new person with a client of one's own. */
async function signUp(email: string, metadata: Record<string, unknown> = {}) {
  const client = await signedInClient(null)
  const { data, error } = await client.auth.signUp({ email, password: DEMO_PASSWORD, options: { data: metadata } })
  if (error || !data.user) throw error ?? new Error('No user')
  return { client, id: data.user.id }
}

async function readProfile(id: string) {
  const [profile] = await backend.sql<{ role: string; organization_id: string | null; owner_id: string | null }>(
    'select role, organization_id, owner_id from profiles where id = $1',
    [id],
  )
  return profile
}

describe('Refusals', () => {
  const audit = { p_organization_id: AGENCY, p_actor_id: OFFICER, p_action: 'login_success', p_resource_type: 'user' }
  const fence = {
    p_organization_id: AGENCY,
    p_user_id: OFFICER,
    p_site_id: null,
    p_event_type: 'ARRIVAL',
    p_location_lat: 37.8,
    p_location_lng: -122.3,
    p_accuracy: 8,
    p_distance_from_site: 20,
  }
  it.each<[string, DemoPerson | null, string, Record<string, unknown>]>([
    ['an audit entry in the name of another', 'officer', 'log_audit_event', { ...audit, p_actor_id: ADMIN }],
    ['an audit entry in a foreign agency', 'officer', 'log_audit_event', { ...audit, p_organization_id: OTHER_AGENCY }],
    ["a colleague's certificates", 'officer', 'replace_certifications', { p_user_id: COLLEAGUE, p_certifications: [] }],
    ["a stranger's certificates", 'admin', 'replace_certifications', { p_user_id: STRANGER, p_certifications: [] }],
    ["a colleague's figures", 'officer', 'get_guard_dashboard_stats', { p_guard_id: COLLEAGUE, p_org_id: AGENCY }],
    [
      'figures of a foreign agency',
      'officer',
      'get_guard_dashboard_stats',
      { p_guard_id: OFFICER, p_org_id: OTHER_AGENCY },
    ],
    ['a geofence event of a colleague', 'officer', 'log_geofence_event', { ...fence, p_user_id: COLLEAGUE }],
    [
      'a logout by an officer',
      'officer',
      'force_logout_user',
      { p_user_id: COLLEAGUE, p_admin_id: OFFICER, p_reason: '' },
    ],
    [
      'a logout in the name of another',
      'admin',
      'force_logout_user',
      { p_user_id: OFFICER, p_admin_id: COLLEAGUE, p_reason: '' },
    ],
    ['a logout of a stranger', 'admin', 'force_logout_user', { p_user_id: STRANGER, p_admin_id: ADMIN, p_reason: '' }],
    ['a cleanup by an officer', 'officer', 'cleanup_old_data', { p_organization_id: AGENCY }],
    ['a cleanup of a foreign agency', 'admin', 'cleanup_old_data', { p_organization_id: OTHER_AGENCY }],
    [
      'incidents of a foreign agency',
      'admin',
      'get_organization_daily_incidents',
      { p_organization_id: OTHER_AGENCY, p_start_date: '2020-01-01' },
    ],
    ['a second agency', 'officer', 'create_organization', { p_name: 'Mine' }],
    ['an agency of nobody', null, 'create_organization', { p_name: 'Mine' }],
    ['an invitation for another account', 'officer', 'accept_invitation', { p_token: 'x', p_user_id: COLLEAGUE }],
    ['an invitation for a member, signed out', null, 'accept_invitation', { p_token: 'x', p_user_id: OFFICER }],
    ["the server's own functions", 'admin', 'run_jobs', {}],
    ["the server's own functions", 'admin', 'claim_due_reports', {}],
    ["the server's own functions", 'admin', 'close_shift', { p_user_id: OFFICER }],
    ["the server's own functions", 'admin', 'end_sessions', { p_user_ids: [OFFICER] }],
  ])('%s (%s, %s)', async (_, person, name, parameters) => {
    const client = person === 'admin' ? admin : person === 'officer' ? officer : signedOut
    const { error } = await client.rpc(name, parameters)
    expect(error?.code).toBe('42501')
  })

  it('leave a deactivated person without any function', async () => {
    const { client, id } = await signUp('leaver@demo.test')
    await backend.sql('update profiles set is_active = false where id = $1', [id])
    expect((await client.rpc('create_organization', { p_name: 'Mine' })).error?.code).toBe('42501')
    expect((await client.rpc('is_super_admin', { check_email: 'leaver@demo.test' })).error?.code).toBe('42501')
  })
})

describe('Accounts', () => {
  it('make an administrator of whoever founds an agency, and of nobody else', async () => {
    const founder = await signUp('founder@new.test', { name: 'Ida Moss', agency_name: 'Moss Patrol' })
    expect(await readProfile(founder.id)).toMatchObject({ role: 'ADMIN', organization_id: expect.any(String) })

    const claimed = { agency_name: 'Mine', organization_id: AGENCY, owner_id: ADMIN, role: 'ADMIN' }
    const intruder = await signUp('intruder@new.test', claimed)
    expect(await readProfile(intruder.id)).toEqual({ role: 'GUARD', organization_id: null, owner_id: null })

    const { data: organizationId } = await intruder.client.rpc('create_organization', { p_name: ' Late Agency ' })
    expect(await readProfile(intruder.id)).toMatchObject({ role: 'ADMIN', organization_id: organizationId })
    const { data } = await intruder.client.from('organizations').select('name, slug')
    expect(data).toEqual([{ name: 'Late Agency', slug: `late-agency-${organizationId.slice(0, 6)}` }])
  })

  it('join by an invitation, once', async () => {
    const invite = (token: string, changes = '') =>
      backend.sql(
        `insert into invitations (organization_id, email, name, role, owner_id, token, status, expires_at)
         select $1, 'New.Officer@demo.test', 'New Officer', 'ADMIN', $2, $3, status, expires_at
         from (select coalesce(nullif($4, ''), 'pending') as status,
           now() + case $4 when '' then interval '1 day' else interval '-1 day' end as expires_at) s`,
        [AGENCY, ADMIN, token, changes],
      )
    await invite('good')
    await invite('second')
    await invite('taken-back', 'revoked')
    await invite('lapsed', 'pending')
    const { client, id } = await signUp('new.officer@demo.test')
    const accept = async (token: string, caller = client) =>
      (await caller.rpc('accept_invitation', { p_token: token, p_user_id: id })) as {
        data: unknown
        error: { message: string } | null
      }

    expect((await accept('unknown')).error?.message).toBe('Invalid invitation token')
    expect((await accept('taken-back')).error?.message).toBe('This invitation has been revoked')
    expect((await accept('lapsed')).error?.message).toBe('This invitation has expired')
    const other = await signUp('somebody.else@demo.test')
    const stolen = await other.client.rpc('accept_invitation', { p_token: 'good', p_user_id: other.id })
    expect(stolen.error?.message).toBe('This invitation was sent to another email address')

    // The inviting administrator knows the token too: nobody accepts in the place of another.
    for (const caller of [signedOut, admin, other.client]) {
      expect((await accept('good', caller)).error).toMatchObject({ code: '42501' })
    }
    expect(await readProfile(id)).toMatchObject({ organization_id: null })
    // The answer may have been lost on the way; the person later on finds the invitation used.
    for (const _attempt of [1, 2]) {
      expect((await accept('good')).data).toEqual({ organization_id: AGENCY, role: 'ADMIN' })
    }
    expect(await readProfile(id)).toEqual({ role: 'ADMIN', organization_id: AGENCY, owner_id: ADMIN })
    await backend.sql("update invitations set accepted_at = now() - interval '1 hour' where token = 'good'")
    expect((await accept('good')).error?.message).toBe('This invitation has already been used')
    expect((await accept('second')).error?.message).toBe('This invitation has been revoked')
  })

  it('look at an invitation with a public key of the newer kind, which is no token', async () => {
    expect(await postFunction('validate-invite', { token: 'unknown' }, 'sb_publishable_key')).toEqual({
      status: 200,
      body: { valid: false, error: 'Invalid invitation token' },
    })
  })

  it('tell operators and Google accounts apart', async () => {
    const operator = await signedInClient('operator')
    const ask = async (client: SupabaseClient, email: string) =>
      (await client.rpc('is_super_admin', { check_email: email })).data
    expect(await ask(operator, 'Operator@Demo.test')).toBe(true)
    expect(await ask(operator, 'admin@demo.test')).toBe(false)
    expect(await ask(admin, 'operator@demo.test')).toBe(false)

    const isGoogle = async (email: string) => (await signedOut.rpc('check_is_google_account', { p_email: email })).data
    expect(await isGoogle('officer@demo.test')).toBe(false)
    await backend.sql("update auth.identities set provider = 'google' where user_id = $1", [COLLEAGUE])
    expect(await isGoogle(' Elena.Torres@demo.test')).toBe(true)
    expect(await isGoogle('nobody@demo.test')).toBe(false)
  })
})

describe('Officers', () => {
  it('replace their certificates as a whole', async () => {
    const replace = (certificates: unknown) =>
      officer.rpc('replace_certifications', { p_user_id: OFFICER, p_certifications: certificates })
    const first = { title: 'Boat Licence', image_url: null, date_added: '2026-01-02T00:00:00+00:00', expiration: null }
    expect((await replace([first, { ...first, title: 'Radio' }])).error).toBeNull()
    // One bad entry leaves the stored list alone.
    expect((await replace([{ ...first, date_added: 'yesterday-ish' }])).error).not.toBeNull()
    const { data } = await officer.from('certifications').select('title, date_added').order('title')
    expect(data?.map(({ title }) => title)).toEqual(['Boat Licence', 'Radio'])
    await replace([])
    expect((await officer.from('certifications').select('id')).data).toEqual([])
  })

  it('see their totals', async () => {
    await backend.sql('update shift_reports set duration_hours = null, compliance_score = 0 where id::text like $1', [
      '%013',
    ])
    const { data } = await officer.rpc('get_guard_dashboard_stats', { p_guard_id: OFFICER, p_org_id: AGENCY })
    const reports = await backend.sql<{ duration_hours: number | null; compliance_score: number | null }>(
      'select duration_hours, compliance_score from shift_reports where guard_id = $1 and organization_id = $2',
      [OFFICER, AGENCY],
    )
    const sum = (values: (number | null)[]) => values.reduce<number>((total, value) => total + (value ?? 0), 0)
    const scored = reports.flatMap(({ compliance_score: score }) => score ?? [])
    expect(data).toEqual([
      {
        total_shifts: reports.length,
        total_hours: sum(reports.map(({ duration_hours }) => duration_hours)),
        last_shift_at: expect.any(String),
        avg_compliance: expect.closeTo(sum(scored) / scored.length, 1),
        rated_shifts: scored.length,
      },
    ])
  })

  it('keep the time of a geofence event sent late', async () => {
    const { error } = await officer.rpc('log_geofence_event', {
      p_organization_id: AGENCY,
      p_user_id: OFFICER,
      p_site_id: null,
      p_event_type: 'DEPARTURE',
      p_location_lat: 37.8,
      p_location_lng: -122.3,
      p_accuracy: null,
      p_distance_from_site: 410,
      p_timestamp: '2026-03-01T10:00:00Z',
    })
    expect(error).toBeNull()
    const [event] = await backend.sql('select event_type, "timestamp" = $1 as kept from geofence_events', [
      '2026-03-01T10:00:00Z',
    ])
    expect(event).toEqual({ event_type: 'DEPARTURE', kept: true })
  })

  it("acknowledge a colleague's handoff note for themselves and change nothing else of the report", async () => {
    const note = 'f2000000-0000-4000-8000-000000000013'
    const colleague = await signUp('acknowledger@demo.test')
    await backend.sql('update profiles set organization_id = $1 where id = $2', [AGENCY, colleague.id])
    await backend.sql(`update shift_reports set handoff_acknowledged_by = '{"earlier": "10:00"}' where id = $1`, [note])
    const { data } = await colleague.client
      .from('shift_reports')
      .update({
        handoff_acknowledged_by: { [colleague.id]: '11:00', [COLLEAGUE]: '11:00' },
        handoff_acknowledged_at: '2026-03-01T11:00:00Z',
        summary: 'Nothing happened',
        status: 'COMPLETED',
      })
      .eq('id', note)
      .select('handoff_acknowledged_by, handoff_acknowledged_at, status, summary')
      .single()
    expect(data).toEqual({
      // When is the server's word.
      handoff_acknowledged_by: { earlier: '10:00', [colleague.id]: expect.stringMatching(/^\d{4}-/) },
      handoff_acknowledged_at: null,
      status: 'INCIDENT_REVIEW',
      summary: expect.stringContaining('# Shift Report'),
    })
  })
})

describe('Administrators', () => {
  it('get audit entries with the true actor', async () => {
    const { error } = await officer.rpc('log_audit_event', {
      p_organization_id: AGENCY,
      p_actor_id: OFFICER,
      p_action: 'password_changed',
      p_resource_type: 'user',
      p_resource_id: '',
      p_metadata: { via: 'test' },
      p_ip_address: '1.2.3.4',
    })
    expect(error).toBeNull()
    const { data } = await admin.from('audit_logs').select('*').eq('action', 'password_changed').single()
    expect(data).toMatchObject({ actor_email: 'officer@demo.test', actor_role: 'GUARD', resource_id: null })
    expect(data.ip_address).not.toBe('1.2.3.4')
  })

  it('force a person out', async () => {
    const victim = await signUp('victim@demo.test')
    await backend.sql('update profiles set organization_id = $1 where id = $2', [AGENCY, victim.id])
    await victim.client.from('user_sessions').insert({ user_id: victim.id })
    expect((await victim.client.from('sites').select('id')).data).not.toEqual([])
    const { data } = await admin.rpc('force_logout_user', {
      p_user_id: victim.id,
      p_admin_id: ADMIN,
      p_reason: 'Lost phone',
    })
    expect(data).toBe(1)
    expect((await victim.client.from('sites').select('id')).data).toEqual([])
  })

  it('count incidents per day of their site, whatever the severity is called', async () => {
    await backend.sql(
      `with night as (
         insert into shifts (user_id, organization_id, site_id, start_time, status)
         select $1, organization_id, id, '2025-05-02T02:00:00Z', 'COMPLETED' from sites
         where timezone = 'America/Los_Angeles' limit 1 returning *
       )
       insert into log_entries (user_id, type, content, audience, "timestamp", severity, shift_id)
       select user_id, 'INCIDENT', 'night', 'both', '2025-05-02T06:30:00Z', 'HIGH', id from night`,
      [OFFICER],
    )
    await backend.sql(
      `insert into log_entries (user_id, type, content, audience, "timestamp", severity, metadata) values
         ($1, 'INCIDENT', 'a', 'both', '2025-05-01T23:59:00Z', 'high', null),
         ($1, 'INCIDENT', 'b', 'both', '2025-05-01T00:00:00Z', null, '{"severity": "Critical"}'),
         ($1, 'INCIDENT', 'c', 'both', '2025-05-01T12:00:00Z', null, null),
         ($1, 'INCIDENT', 'd', 'both', '2025-05-01T12:00:00Z', 'odd', null),
         ($1, 'INCIDENT', 'e', 'both', '2025-04-30T23:59:00Z', 'LOW', null)`,
      [OFFICER],
    )
    const { data } = await admin.rpc('get_organization_daily_incidents', {
      p_organization_id: AGENCY,
      p_start_date: '2025-05-01',
    })
    expect(data[0]).toEqual({
      incident_date: '2025-05-01',
      total_count: 5,
      low_count: 1,
      medium_count: 0,
      high_count: 2,
      critical_count: 1,
    })
  })

  it("clean up the own agency's old records by the stored days, and keep all where they are 0", async () => {
    await backend.sql('delete from log_entries')
    await backend.sql(
      `with old as (select now() - interval '366 days' as day),
        entries as (
          insert into log_entries (user_id, type, content, audience, "timestamp")
          select id, 'CHAT', 'old', 'officer', day from profiles, old where id = any ($1)),
        shifts as (
          insert into shifts (user_id, organization_id, start_time, status)
          select id, organization_id, day, 'COMPLETED' from profiles, old where id = any ($1)
          returning id, organization_id, start_time),
        events as (
          insert into shift_events (shift_id, organization_id, event_type, "timestamp")
          select id, organization_id, 'INCIDENT', start_time from shifts),
        reports as (
          insert into shift_reports (guard_id, status, date, created_at)
          select id, 'COMPLETED', day, day from profiles, old where id = any ($1))
       insert into audit_logs (organization_id, action, resource_type, created_at)
       select organization_id, 'old', 'user', day from profiles, old where id = any ($1)`,
      [[OFFICER, STRANGER]],
    )
    /** Where old records are left. */
    const cleanUp = async (days: number) => {
      const settings = { log_entries_days: days, shift_reports_days: days, audit_logs_days: days }
      const data_retention_settings = { ...settings, location_pings_days: 0 }
      await admin.from('organizations').update({ data_retention_settings }).eq('id', AGENCY).throwOnError()
      const { data } = await admin.rpc('cleanup_old_data', { p_organization_id: AGENCY }).throwOnError()
      const left = await backend.sql<{ place: string }>(
        `select distinct place || case organization_id when $1 then '' else ' elsewhere' end as place
         from (
           select 'entries' as place, organization_id, "timestamp" as day from log_entries
           union all select 'events', organization_id, "timestamp" from shift_events
           union all select 'reports', organization_id, created_at from shift_reports
           union all select 'trail', organization_id, created_at from audit_logs
         ) records
         where day < now() - interval '365 days' order by place`,
        [AGENCY],
      )
      return [data, left.map(({ place }) => place)]
    }
    const others = ['entries elsewhere', 'events elsewhere', 'reports elsewhere', 'trail elsewhere']
    expect(await cleanUp(0)).toEqual([
      [{ log_entries_deleted: 0, location_pings_deleted: 0 }],
      [...others, 'entries', 'events', 'reports', 'trail'].sort(),
    ])
    expect(await cleanUp(365)).toEqual([[{ log_entries_deleted: 1, location_pings_deleted: 0 }], others])
    const { data: organization } = await admin.from('organizations').select('data_retention_settings').single()
    expect(organization?.data_retention_settings).toMatchObject({ last_cleanup_at: expect.any(String) })
  })

  it('leave the path alone that a member once walked for another agency', async () => {
    await backend.sql(
      `insert into guard_paths (guard_id, location_lat, location_lng, "timestamp")
       select id, 1, 1, now() - make_interval(days => 400 + n) from guards, generate_series(1, 3) n where user_id = $1`,
      [OFFICER],
    )
    await backend.sql(`update guard_paths set organization_id = $1 where "timestamp" < now() - interval '402 days'`, [
      OTHER_AGENCY,
    ])
    await admin
      .from('organizations')
      .update({ data_retention_settings: { location_pings_days: 365 } })
      .eq('id', AGENCY)
    const { data } = await admin.rpc('cleanup_old_data', { p_organization_id: AGENCY })
    expect(data).toMatchObject([{ location_pings_deleted: 1 }])
  })
})
