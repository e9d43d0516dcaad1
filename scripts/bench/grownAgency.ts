import type { Database } from '../../local-backend/context.ts'

export const GROWN_AGENCY = { name: '1,000 sites', admin: 'admin@grown.test', officer: 'officer@grown.test' }

/** Where the officer stands: the first site. */
export const GROWN_PLACE = { latitude: 37.8, longitude: -122.28 }

const AGENCY = `'a2000000-0000-4000-8000-000000000003'`
// Like real ones, these ids hardly shrink when an answer is packed.
const personId = (n: string) => `md5('person' || (${n}))::uuid`
const siteId = (n: string) => `md5('site' || (${n}))::uuid`
const SHIFTS = 70_000
const PEOPLE = 2000
const ADMINISTRATORS = 20

/** An agency with 1,000 sites, 10,000 checkpoints, 2,000 people, and a year of shifts with 200,000 entries. */
const STATEMENTS = [
  `insert into public.organizations (id, name) values (${AGENCY}, 'Meridian Guard Group')`,
  `insert into auth.users (
    id, aud, role, email, encrypted_password, email_confirmed_at, raw_app_meta_data, raw_user_meta_data, created_at, updated_at
  )
  select ${personId('n')}, 'authenticated', 'authenticated',
    case n when 1 then '${GROWN_AGENCY.admin}' when 2 then '${GROWN_AGENCY.officer}' else 'person' || n || '@grown.test' end,
    demo.encrypted_password, now(), demo.raw_app_meta_data,
    jsonb_build_object('name', (array['Ana','Omar','Grace','Luis','Noor','Peter','Ines','Samuel'])[1 + n % 8] || ' ' ||
      (array['Reed','Okafor','Haddad','Moss','Castillo','Whitlock','Park'])[1 + n % 7] || ' ' || n), now(), now()
  from generate_series(1, ${PEOPLE}) n, auth.users demo where demo.email = 'admin@demo.test'`,
  `insert into auth.identities (provider_id, user_id, provider, identity_data)
  select id::text, id, 'email', jsonb_build_object('sub', id, 'email', email) from auth.users where email like '%@grown.test'`,
  `update public.profiles set organization_id = ${AGENCY}, phone = '+1 510 555 0100', role = 'GUARD',
    onboarding_status = '{"admin": true, "guard": true, "guardWelcomeSeen": true}'
  where email like '%@grown.test'`,
  `update public.profiles set role = 'ADMIN' where email = '${GROWN_AGENCY.admin}'
    or id in (select ${personId('n')} from generate_series(${PEOPLE - ADMINISTRATORS + 1}, ${PEOPLE}) n)`,
  `insert into public.guard_cards (
    user_id, organization_id, number, type, expiration, name_on_card, validation_status, front_image_url, back_image_url
  )
  select id, organization_id, 'G' || right(id::text, 7), 'UNARMED', now() + interval '1 year', name, 'validated', 'front.jpg', 'back.jpg'
  from public.profiles where email like '%@grown.test'`,
  `insert into public.clients (organization_id, name, contact_name, contact_email)
  select ${AGENCY}, 'Client ' || n, 'Karen Liu', 'client' || n || '@post.test' from generate_series(1, 200) n`,
  `insert into public.sites (
    id, organization_id, name, client_name, address, location_lat, location_lng, contact_name, contact_phone, instructions,
    patrol_scan_required, timezone, expected_patrol_duration_min
  )
  select ${siteId('n')}, ${AGENCY}, 'Site ' || lpad(n::text, 4, '0'), 'Client ' || 1 + n % 200, n || ' Market St, Oakland, CA 94607',
    ${GROWN_PLACE.latitude} + (n - 1) * 0.001, ${GROWN_PLACE.longitude}, 'Owen Castellano', '+1 510 555 0122',
    'Start at gate ' || n % 9 || ' and walk the yard clockwise. Visitors without a booking wait outside; call the duty manager first.',
    true, 'America/Los_Angeles', 45
  from generate_series(1, 1000) n`,
  `insert into public.checkpoints (site_id, organization_id, name, type, required_cadence_min, location_lat, location_lng)
  select s.id, s.organization_id, (array['Main Gate','Loading Dock','Cold Storage','Fuel Station','North Fence','Lounge','Office',
    'Roof Door','Garage','Pump House'])[n], 'QR', 60, s.location_lat, s.location_lng
  from public.sites s, generate_series(1, 10) n where s.organization_id = ${AGENCY}`,
  // What follows names its shift, site and agency itself: triggers would look them up for each of half a million rows.
  'set local session_replication_role = replica',
  `create temp table worked on commit drop as
  select gen_random_uuid() as id, n, ${personId(`2 + n % ${PEOPLE - ADMINISTRATORS - 1}`)} as user_id, ${siteId('1 + n % 1000')} as site_id,
    date_trunc('hour', now()) - interval '10 hours' - n * interval '365 days' / ${SHIFTS} as started
  from generate_series(1, ${SHIFTS}) n`,
  `insert into public.shifts (
    id, user_id, profile_ref, organization_id, site_id, site_name, client_name, timezone, status, start_time, end_time, created_at
  )
  select w.id, w.user_id, w.user_id, ${AGENCY}, s.id, s.name, s.client_name, s.timezone, 'COMPLETED', w.started,
    w.started + interval '8 hours', w.started
  from worked w join public.sites s on s.id = w.site_id`,
  `insert into public.time_logs (user_id, organization_id, shift_id, date, first_date, start_time, end_time, status, created_at)
  select user_id, ${AGENCY}, id, started::date, started::date, started, started + interval '8 hours', 'APPROVED', started + interval '8 hours'
  from worked`,
  `insert into public.shift_reports (
    organization_id, guard_id, profile_ref, shift_id, guard_name, site_id, site_name, client_name, summary, status, date, first_date,
    duration_hours, compliance_score, shift_start_time, shift_end_time, created_at
  )
  select ${AGENCY}, w.user_id, w.user_id, w.id, p.name, s.id, s.name, s.client_name,
    '## Executive Summary' || chr(10) || 'Quiet shift ' || w.n || '. All rounds were walked.',
    case w.n % 20 when 0 then 'INCIDENT_REVIEW' else 'COMPLETED' end, w.started::date, w.started::date, 8, 90, w.started,
    w.started + interval '8 hours', w.started + interval '8 hours'
  from worked w join public.profiles p on p.id = w.user_id join public.sites s on s.id = w.site_id`,
  `create temp table happened on commit drop as
  select w.*, k, w.started + k * interval '2 hours' as moment, w.n % 20 = 0 and k = 1 as is_incident
  from worked w, generate_series(0, 2) k where k < 2 or w.n % 7 < 6`,
  `insert into public.log_entries (
    user_id, profile_ref, site_id, shift_id, organization_id, type, content, "timestamp", created_at, metadata, audience
  )
  select user_id, user_id, site_id, id, ${AGENCY}, case when is_incident then 'INCIDENT' else 'SCAN' end,
    case when is_incident then '[PROPERTY] Window broken' else 'Verified Checkpoint: Main Gate' end, moment, moment,
    case when is_incident then '{"category": "PROPERTY", "severity": "MEDIUM", "description": "Window broken"}'::jsonb
      else '{"checkpointName": "Main Gate", "scanMethod": "QR", "scanVerified": true}'::jsonb end, 'both'
  from happened`,
  `insert into public.shift_events (shift_id, organization_id, event_type, content, metadata, "timestamp")
  select id, ${AGENCY}, case when is_incident then 'INCIDENT' else 'SCAN' end,
    case when is_incident then 'Window broken' else 'Main Gate' end, '{"checkpointName": "Main Gate"}', moment
  from happened where moment > now() - interval '30 days'`,
  `insert into public.guards (user_id, organization_id, status, shift_start_time, site_id, site_name)
  select ${personId('n')}, ${AGENCY}, 'ON_PATROL', now() - interval '2 hours', ${siteId('n')}, 'Site ' || lpad(n::text, 4, '0')
  from generate_series(100, 299) n`,
]

export async function addGrownAgency(database: Database): Promise<void> {
  await database.ownerTransaction(async (transaction) => {
    for (const statement of STATEMENTS) await transaction.query(statement)
  })
  await database.ownerTransaction((transaction) => transaction.query('analyze'))
}
