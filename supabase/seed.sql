-- A demo agency after a working month, for the local backend alone; all times count back from now. Everybody signs in
-- with the password demo-Password-1. The second, small agency is there to show that agencies never see each other.

-- Accounts ------------------------------------------------------------------------------------------------------------

insert into public.organizations (id, name, address, phone, billing_email, created_at) values
  ('a0000000-0000-4000-8000-000000000001', 'Harborline Security', '1430 Franklin St, Oakland, CA 94612',
    '+1 510 555 0100', 'billing@demo.test', now() - interval '14 months'),
  ('a1000000-0000-4000-8000-000000000002', 'Northfield Guard Services', '820 J St, Sacramento, CA 95814',
    '+1 916 555 0160', 'billing@other.test', now() - interval '5 months');

create temp table people (n int, email text, name text, role text, agency int, phone text, joined interval);
insert into people values
  (1, 'admin@demo.test', 'Dana Whitfield', 'ADMIN', 1, '+1 510 555 0101', '14 months'),
  (2, 'officer@demo.test', 'Marcus Reed', 'GUARD', 1, '+1 510 555 0112', '13 months'),
  (3, 'elena.torres@demo.test', 'Elena Torres', 'GUARD', 1, '+1 510 555 0113', '11 months'),
  (4, 'samuel.okafor@demo.test', 'Samuel Okafor', 'GUARD', 1, '+1 510 555 0114', '4 months'),
  (5, 'operator@demo.test', 'Priya Raman', 'SUPER_ADMIN', null, '+1 415 555 0150', '2 years'),
  (6, 'admin@other.test', 'Helen Brandt', 'ADMIN', 2, '+1 916 555 0161', '5 months'),
  (7, 'officer@other.test', 'Tomas Lind', 'GUARD', 2, '+1 916 555 0162', '5 months'),
  (8, 'grace.hollis@demo.test', 'Grace Hollis', 'GUARD', 1, '+1 510 555 0115', '8 months'),
  (9, 'daniel.ruiz@demo.test', 'Daniel Ruiz', 'GUARD', 1, '+1 510 555 0116', '6 months');
alter table people add id uuid;
update people set id = format('b0000000-0000-4000-8000-%s', lpad(n::text, 12, '0'))::uuid;

insert into auth.users (
  id, aud, role, email, encrypted_password, email_confirmed_at, raw_app_meta_data, raw_user_meta_data, created_at, updated_at
)
select id, 'authenticated', 'authenticated', email,
  'scrypt$hOF2rnVssZlEbpkTl92cSw==$PFr711UraDC1Y3FrafcPsyVpSBMpNnZmiq5YDqbzYwM=',
  now() - joined, '{"provider": "email", "providers": ["email"]}', jsonb_build_object('name', name), now() - joined, now()
from people;
insert into auth.identities (provider_id, user_id, provider, identity_data)
select id::text, id, 'email', jsonb_build_object('sub', id, 'email', email) from people;

update public.profiles p
set role = people.role, phone = people.phone, created_at = now() - people.joined,
  is_super_admin = people.role = 'SUPER_ADMIN',
  organization_id = (select o.id from public.organizations o where right(o.id::text, 1) = people.agency::text),
  owner_id = case people.role when 'GUARD' then (
    select a.id from people a where a.agency = people.agency and a.role = 'ADMIN'
  ) end,
  -- Guided tours would cover the screens at every first look.
  onboarding_status = '{"admin": true, "guard": true, "guardWelcomeSeen": true}',
  settings = '{"emailNotifications": true, "pushNotifications": true}'
from people where people.id = p.id;
update public.profiles
set emergency_contact_name = 'Renee Reed', emergency_contact_phone = '+1 510 555 0190', emergency_contact_relation = 'Wife'
where email = 'officer@demo.test';

-- Licence cards are drawn here, so that no picture has to lie in the storage.
create function pg_temp.draw_card(heading text, line text, detail text) returns text language sql as $$
  select 'data:image/svg+xml;base64,' || replace(encode(convert_to(format(
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 640 400" font-family="sans-serif">'
    '<rect width="640" height="400" rx="28" fill="#e7edf3"/><path d="M0 28a28 28 0 0 1 28-28h584a28 28 0 0 1 28 28v52H0z" fill="#1d3b5c"/>'
    '<text x="36" y="52" font-size="26" fill="#fff" font-weight="bold">%s</text>'
    '<rect x="36" y="116" width="150" height="190" rx="10" fill="#b8c6d4"/><circle cx="111" cy="180" r="36" fill="#7d90a3"/>'
    '<path d="M51 306c0-80 120-80 120 0z" fill="#7d90a3"/>'
    '<text x="220" y="160" font-size="34" fill="#14263a" font-weight="bold">%s</text>'
    '<text x="220" y="210" font-size="24" fill="#40566b">%s</text>'
    '<text x="36" y="364" font-size="18" fill="#7d90a3">Specimen for demonstration</text></svg>',
    heading, line, detail), 'UTF8'), 'base64'), E'\n', '')
$$;
insert into public.guard_cards (
  user_id, number, type, expiration, name_on_card, validation_status, validation_reason, front_image_url, back_image_url
)
select p.id, c.number, c.type, date_trunc('day', now(), 'UTC') + c.valid_for, p.name, c.status, c.reason,
  pg_temp.draw_card('SECURITY OFFICER LICENCE', p.name, c.number || ' / ' || c.type),
  pg_temp.draw_card('CONDITIONS OF USE', 'Carry while on duty', 'Return to the bureau if found')
from (values
  (2, 'G6183072', 'UNARMED', interval '16 months', 'validated', null),
  (3, 'G5920417', 'ARMED', interval '24 days', 'validated', null),
  (4, 'G7046638', 'UNARMED', interval '23 months', 'pending_review', 'The expiration date could not be read.'),
  (7, 'G6551290', 'UNARMED', interval '9 months', 'validated', null),
  (8, 'G6730914', 'UNARMED', interval '13 months', 'validated', null),
  (9, 'G6884205', 'ARMED', interval '18 months', 'validated', null)
) c (n, number, type, valid_for, status, reason)
join people p using (n);

insert into public.certifications (user_id, title, date_added, expiration)
select p.id, c.title, now() - c.age, now() - c.age + interval '2 years'
from (values
  (2, 'First Aid and CPR', interval '7 months'),
  (2, 'Fire Safety Warden', interval '3 months'),
  (3, 'First Aid and CPR', interval '22 months'),
  (3, 'Firearm Permit', interval '10 months'),
  (4, 'De-escalation Training', interval '2 months'),
  (8, 'First Aid and CPR', interval '5 months'),
  (9, 'Firearm Permit', interval '6 months')
) c (n, title, age)
join people p using (n);

-- Clients and sites ---------------------------------------------------------------------------------------------------

insert into public.clients (
  id, organization_id, name, industry, contact_name, contact_email, contact_phone, address
)
select format('e0000000-0000-4000-8000-%s', lpad(c.n::text, 12, '0'))::uuid, o.id, c.name, c.industry, c.contact, c.email,
  c.phone, c.address
from (values
  (1, 1, 'Bayline Logistics', 'Logistics', 'Karen Liu', 'karen.liu@bayline.test; dispatch@bayline.test', '+1 510 555 0121',
    '2100 Maritime St, Oakland, CA 94607'),
  (2, 1, 'Merritt Property Group', 'Commercial real estate', 'Owen Castellano', 'owen@merrittproperty.test',
    '+1 510 555 0122', '1970 Webster St, Oakland, CA 94612'),
  (3, 1, 'Hillcrest Health', 'Healthcare', 'Dr. Amira Saleh', 'facilities@hillcresthealth.test', '+1 510 555 0123',
    '3120 Telegraph Ave, Oakland, CA 94609'),
  (4, 1, 'Calder Builders', 'Construction', 'Pete Calder', 'pete@calderbuilders.test', '+1 510 555 0124',
    '690 Hegenberger Rd, Oakland, CA 94621'),
  (5, 2, 'Delta Cold Storage', 'Logistics', 'Ruth Amsel', 'ruth@deltacold.test', '+1 916 555 0171',
    '400 Harbor Blvd, West Sacramento, CA 95691')
) c (n, agency, name, industry, contact, email, phone, address)
join public.organizations o on right(o.id::text, 1) = c.agency::text;

insert into public.sites (
  id, organization_id, name, client_name, address, location_lat, location_lng, contact_name, contact_phone,
  instructions, patrol_scan_required, is_indoor_site, timezone, expected_patrol_duration_min, geofence_radius
)
select format('c0000000-0000-4000-8000-%s', lpad(s.n::text, 12, '0'))::uuid, c.organization_id, s.name, c.name, s.address,
  s.lat, s.lng, c.contact_name, c.contact_phone, s.instructions, true, s.indoor, 'America/Los_Angeles', s.minutes, s.radius
from (values
  (1, 1, 'Bayline Distribution Center', '2100 Maritime St, Oakland, CA 94607', 37.8089, -122.3062, false, 55, 300,
    'Start at the main gate and walk the yard clockwise. Drivers without a booking wait outside the gate. Cold storage alarms go to dispatch first, then to Karen Liu.'),
  (2, 2, 'Lakeside Tower', '1970 Webster St, Oakland, CA 94612', 37.8088, -122.2668, true, 40, 150,
    'Sign in at the lobby desk. Check that the roof door is locked after 6 PM. Tenants may stay late; ask for a badge.'),
  (3, 2, 'Foundry Square Shops', '4050 Hollis St, Emeryville, CA 94608', 37.8316, -122.2866, false, 45, 200,
    'Shops close at 9 PM. Clear the loading dock by 9:30 PM and lock the garage gate at 10 PM.'),
  (4, 3, 'Hillcrest Medical Campus', '3120 Telegraph Ave, Oakland, CA 94609', 37.8197, -122.2669, false, 50, 250,
    'Keep ambulance lanes clear at all times. Radio channel 3 reaches the charge nurse.'),
  (5, 4, 'Eastgate Construction Site', '690 Hegenberger Rd, Oakland, CA 94621', 37.7394, -122.1962, false, 35, 200,
    'Hard hat and vest inside the fence. No work between 8 PM and 6 AM: anybody on site then is a trespasser.'),
  (6, 5, 'Delta Cold Storage Yard', '400 Harbor Blvd, West Sacramento, CA 95691', 38.5772, -121.5416, false, 30, 200,
    'Check the seals of parked trailers on every round.')
) s (n, client, name, address, lat, lng, indoor, minutes, radius, instructions)
join public.clients c on right(c.id::text, 1) = s.client::text;

insert into public.checkpoints (
  id, site_id, name, type, location_lat, location_lng, location_timestamp, created_at, gps_verification_enabled,
  required_cadence_min, nfc_tag_uid, instructions
)
select format('d0000000-0000-4000-8000-%s', lpad((c.site * 100 + c.n)::text, 12, '0'))::uuid, s.id, c.name, c.type,
  s.location_lat + c.north / 111000.0, s.location_lng + c.east / 87800.0, now() - interval '3 months', now() - interval '3 months',
  c.type = 'GPS', 120, c.tag, c.instructions
from (values
  (1, 1, 'Main Gate', 'QR', -90, -40, null, 'Compare the visitor list with the vehicles inside.'),
  (1, 2, 'Loading Dock A', 'QR', -20, 70, null, null),
  (1, 3, 'Cold Storage Entrance', 'NFC', 60, 90, '04:A2:19:7C:5B:61:80', 'The display must read below -18 °C.'),
  (1, 4, 'Fuel Station', 'NFC', 110, 10, '04:A2:19:7C:5B:62:80', null),
  (1, 5, 'North Perimeter Fence', 'GPS', 130, -100, null, 'Walk the whole fence line, look for cuts.'),
  (1, 6, 'Drivers'' Lounge', 'QR', 10, -90, null, null),
  (2, 1, 'Lobby Desk', 'QR', -10, 0, null, null),
  (2, 2, 'Garage Level P2', 'QR', 15, -20, null, 'Check the emergency phone.'),
  (2, 3, 'Loading Bay', 'NFC', 25, 15, '04:B7:33:0A:91:14:80', null),
  (2, 4, 'Roof Access Door', 'NFC', 0, 12, '04:B7:33:0A:91:15:80', 'Locked after 6 PM.'),
  (3, 1, 'North Arcade', 'QR', 60, 10, null, null),
  (3, 2, 'Loading Dock', 'QR', 20, 70, null, 'Clear by 9:30 PM.'),
  (3, 3, 'Parking Garage Gate', 'NFC', -60, 50, '04:C1:58:2E:07:33:80', null),
  (3, 4, 'South Courtyard', 'GPS', -80, -30, null, null),
  (4, 1, 'Emergency Entrance', 'QR', -50, 20, null, 'Ambulance lane clear?'),
  (4, 2, 'Pharmacy Corridor', 'NFC', 10, 40, '04:D5:66:4B:3C:20:80', 'Door closed, alarm light green.'),
  (4, 3, 'Oxygen Store', 'NFC', 70, 60, '04:D5:66:4B:3C:21:80', null),
  (4, 4, 'Visitor Garage', 'QR', 90, -50, null, null),
  (4, 5, 'Staff Entrance West', 'QR', 0, -80, null, null),
  (5, 1, 'Site Gate', 'QR', -60, 0, null, null),
  (5, 2, 'Tool Containers', 'QR', 20, 50, null, 'Check every padlock by hand.'),
  (5, 3, 'Crane Base', 'GPS', 60, -20, null, null),
  (5, 4, 'Material Yard', 'GPS', 10, -70, null, 'Copper is kept under the blue tarpaulin.'),
  (6, 1, 'Yard Gate', 'QR', -40, 0, null, null),
  (6, 2, 'Trailer Row', 'GPS', 50, 40, null, null)
) c (site, n, name, type, north, east, tag, instructions)
join public.sites s on right(s.id::text, 1) = c.site::text;

-- A month of shifts ---------------------------------------------------------------------------------------------------

-- `missed` is a checkpoint that was not scanned. Without `days_ago` the shift lies in the last hours.
create temp table plan (
  n int primary key, person int, site int, days_ago int, begins time, hours numeric, missed int, overview text,
  observations text[], recommendations text[]
);
insert into plan values
  (1, 2, 1, 6, '06:00', 8, null, 'Steady morning with 34 booked deliveries. One vehicle was turned away at the cold storage gate.',
    '{"Light above Loading Dock A flickers.","Visitor badges are running low at the main gate."}',
    '{"The dock light should be replaced before the night shifts.","Consider a second barrier at the cold storage gate."}'),
  (2, 3, 4, 6, '14:00', 8, null, 'Busy afternoon in the visitor garage. Medical help was called for one visitor, who was admitted.',
    '{"Signs to the pharmacy are missing on the second floor."}',
    '{"The defibrillator at the main elevators must be checked after its use."}'),
  (3, 4, 5, 6, '22:00', 8, null, 'A tool container was found broken open at the second round. The rest of the site was secure.',
    '{"The camera on the crane base points at the ground."}',
    '{"Padlocks must be replaced by shrouded ones immediately.","The crane camera should be adjusted."}'),
  (4, 2, 1, 5, '06:00', 8, 4, 'Quiet shift. The fuel station was closed for maintenance and could not be scanned.',
    '{"Maintenance crew left the side door of the workshop open at noon; closed it."}',
    '{"Consider a temporary checkpoint while the fuel station is closed."}'),
  (5, 3, 4, 5, '14:00', 8, null, 'Normal visitor traffic. A wet floor at the west entrance was marked and cleaned.',
    '{"Two ambulance lanes were blocked by delivery vans for a few minutes."}',
    '{"Deliveries should be sent to the rear dock after 4 PM."}'),
  (6, 4, 5, 4, '22:00', 8, null, 'A small fire in a waste skip was put out within minutes. Nobody was hurt and no structure was damaged.',
    '{"Cigarette ends lie around the skip next to the scaffold."}',
    '{"Waste skips must stand away from the scaffold.","Workers should be reminded of the smoking area."}'),
  (7, 3, 2, 4, '14:00', 8, null, 'Calm evening. All floors were checked and the roof door was locked at 6 PM.',
    '{"Tenant on floor 9 works late until Friday, badge checked."}', '{"No action needed."}'),
  (8, 2, 3, 3, '14:00', 8, null, 'Good footfall until closing. A group at the loading dock left after a calm conversation.',
    '{"One lamp in the south courtyard is out.","Garage gate closes slowly."}',
    '{"The gate motor should be serviced this month."}'),
  (9, 4, 1, 3, '22:00', 8, 5, 'Night without events. Dense fog kept the north fence line closed to vehicles and its far end was not reached.',
    '{"Trailer 18 was parked without a seal; the driver was informed."}',
    '{"Consider reflective posts along the fence."}'),
  (10, 2, 2, 2, '08:00', 8, null, 'Two tenants moved furniture through the loading bay under supervision. No irregularities.',
    '{"Emergency phone in the garage tested, works."}', '{"No action needed."}'),
  (11, 3, 3, 2, '14:00', 8, null, 'Steady traffic until closing. A shop window was damaged by a delivery cart; the tenant has been informed.',
    '{"Loading dock cleared at 9:20 PM."}', '{"The damaged pane must be secured until the glazier comes."}'),
  (12, 4, 2, 1, '08:00', 8, null, 'Water was found dripping from a pipe in garage level P2. Building management closed two bays.',
    '{"Roof door was found unlocked at 10 AM; locked it."}',
    '{"The pipe should be repaired before the weekend."}'),
  (13, 2, 1, null, null, 6, null, 'Regular rounds with 21 deliveries. A bent fence panel in the north points to an attempt to get in.',
    '{"Cold storage reads -21 °C at every round."}',
    '{"The fence panel must be replaced immediately.","Consider an extra round along the north fence at night."}'),
  (14, 7, 6, 2, '20:00', 8, null, 'All trailers sealed, no visitors after 9 PM.', '{"Gate hinge squeaks."}', '{"No action needed."}');

-- The three weeks before: each officer has a post and three days off a week, and walks the site with these notes.
create temp table notes (site int, k int, overview text, observation text, recommendation text);
insert into notes values
  (1, 0, 'Forty trucks passed the gate, most of them before noon. All drivers had a booking.', 'The barrier at the main gate opens slowly.', 'The barrier motor should be serviced.'),
  (1, 1, 'Quiet rounds through yard and halls. The cold storage held its temperature all shift.', 'Two pallets block the marked path at Loading Dock A.', 'Pallets should be stored behind the yellow line.'),
  (1, 2, 'Heavy rain in the yard. Drains kept up and all halls stayed dry.', 'The lamp above the fuel station is weak.', 'Consider a brighter lamp at the fuel station.'),
  (1, 3, 'Normal traffic. A late convoy was led to the north row and left an hour later.', 'The visitor list at the gate was two days old.', 'Dispatch should send the visitor list each morning.'),
  (1, 4, 'A carrier used the yard for a change of trailers, under supervision from start to end.', 'Weeds hide the lower edge of the north fence.', 'The fence line should be cleared.'),
  (2, 0, 'Regular office traffic. All floors were walked twice and the garage three times.', 'The door closer on floor 4 is loose.', 'The door closer should be tightened.'),
  (2, 1, 'An evening event on floor 12 brought 60 guests, who left by 10 PM.', 'Guests used the goods lift.', 'Consider a sign at the goods lift during events.'),
  (2, 2, 'Lift 2 was out of service until the technician had finished. Tenants were kept informed.', 'Two badges were handed in at the lobby desk.', 'Lost badges must be blocked on the same day.'),
  (2, 3, 'Few visitors. The window cleaners worked on the west side and signed out.', 'A fire extinguisher in P2 hangs behind a parked bicycle.', 'Bicycles should be moved to the rack.'),
  (2, 4, 'Deliveries came early and the loading bay was clear by noon.', 'The lobby camera shows a dark picture after sunset.', 'The lobby camera should be adjusted.'),
  (3, 0, 'Busy shops until closing, then a quiet courtyard. The gate was locked at 10 PM.', 'A bench in the north arcade is loose.', 'The bench should be fixed before the weekend.'),
  (3, 1, 'A street musician drew a crowd at the south courtyard and moved on when asked.', 'Waste bins at the loading dock are full.', 'Consider a second collection on Fridays.'),
  (3, 2, 'Two tenants took stock after hours. Both were on the list and left before midnight.', 'The exit sign at the arcade flickers.', 'The exit sign must be repaired.'),
  (3, 3, 'Steady footfall. A lost child was brought back to the parents within minutes.', 'The public address system is hard to hear in the garage.', 'The garage speakers should be tested.'),
  (3, 4, 'Little traffic in the rain. Mats were laid out at all entrances.', 'Water collects at the garage gate.', 'The drain at the garage gate should be cleaned.'),
  (4, 0, 'Normal visiting hours. Ambulance lanes were clear at every round.', 'The ticket machine in the visitor garage takes no cards.', 'The ticket machine should be repaired.'),
  (4, 1, 'Many visitors in the afternoon. Two of them were shown the way to the pharmacy.', 'The west entrance closes with a delay.', 'The door at the west entrance should be adjusted.'),
  (4, 2, 'A delivery of oxygen was escorted to the store and signed for.', 'One cylinder stood outside its rack and was put back.', 'Suppliers should be reminded of the racks.'),
  (4, 3, 'Calm evening on the campus. The charge nurse had no requests.', 'Two lamps on the path to the garage are out.', 'The lamps on the path must be replaced.'),
  (4, 4, 'The emergency entrance was crowded for an hour; relatives were led to the waiting area.', 'Chairs in the waiting area block the side exit.', 'The side exit must stay clear.'),
  (5, 0, 'Nobody on site after 8 PM. All containers were closed at every round.', 'The chain at the site gate is worn.', 'The gate chain should be replaced.'),
  (5, 1, 'Strong wind. Loose sheets on the scaffold were tied down.', 'Tarps on the east side come loose in the wind.', 'The tarps should be fixed with straps.'),
  (5, 2, 'The night crew of the concrete works stayed until 9 PM with a permit.', 'A ladder stood against the fence; laid it down.', 'Ladders must be locked away in the evening.'),
  (5, 3, 'Quiet night with two cars turning at the gate. Neither stopped.', 'The floodlight at the containers switches off too early.', 'Consider a longer setting for the floodlight.'),
  (5, 4, 'The site was dark and quiet. A dog got in through the gate and was led out.', 'There is a gap under the site gate.', 'The gap under the gate should be closed.');
insert into plan
select 100 + day * 10 + post.n, post.person, post.site, day, post.begins, 8, case when (day + post.n) % 6 = 0 then 3 end,
  a.overview, array[b.observation], array[b.recommendation]
from generate_series(8, 29) day
cross join (values
  (1, 2, 1, time '06:00'), (2, 3, 4, time '14:00'), (3, 4, 5, time '22:00'), (4, 8, 2, time '08:00'), (5, 9, 3, time '14:00')
) post (n, person, site, begins)
join notes a on a.site = post.site and a.k = day % 5
join notes b on b.site = post.site and b.k = (day * 2 + post.n) % 5
where (day + post.n * 3) % 7 > 2;

-- Notes for whoever comes next; the first is for Marcus alone.
alter table plan add handoff text, add handoff_to int;
update plan set handoff = 'Bays 40 and 41 in P2 stay closed. The plumber comes in the morning and needs to be let in.', handoff_to = 2
where n = 12;
update plan set handoff = 'Keep an eye on the north fence: one panel is bent outward. Karen Liu has been informed.' where n = 13;

-- The key of each shift, its times and its places, ready to join.
create temp table worked as
select plan.*, p.id as user_id, p.name as officer, s.id as site_id, s.name as site_name, s.address, s.client_name,
  s.location_lat as lat, s.location_lng as lng, s.organization_id, span.started, span.started + hours * interval '1 hour' as ended,
  format('f0000000-0000-4000-8000-%s', lpad(plan.n::text, 12, '0'))::uuid as id
from plan
join people p on p.n = plan.person
join public.sites s on right(s.id::text, 1) = plan.site::text
cross join lateral (
  select coalesce(
    ((now() at time zone s.timezone)::date - days_ago + begins) at time zone s.timezone,
    date_trunc('hour', now()) - interval '7 hours'
  ) as started
) span;

-- These are out right now.
insert into worked (n, person, site, hours, user_id, officer, site_id, site_name, lat, lng, organization_id, started, ended, id)
select o.n, p.n, o.site, 8, p.id, p.name, s.id, s.name, s.location_lat, s.location_lng, s.organization_id,
  now() - o.since, null, format('f0000000-0000-4000-8000-%s', lpad(o.n::text, 12, '0'))::uuid
from (values
  (15, 3, 4, interval '2 hours 35 minutes'), (16, 8, 2, interval '4 hours 40 minutes'), (17, 9, 1, interval '50 minutes')
) o (n, person, site, since)
join people p on p.n = o.person
join public.sites s on right(s.id::text, 1) = o.site::text;

insert into public.shifts (
  id, user_id, organization_id, site_id, status, start_time, end_time, conversation_id, created_at, updated_at
)
select id, user_id, organization_id, site_id, case when ended is null then 'ACTIVE' else 'COMPLETED' end, started, ended,
  format('guard-%s-%s', user_id, (extract(epoch from started) * 1000)::bigint), started, coalesce(ended, started)
from worked;

insert into public.guards (
  user_id, status, shift_start_time, shift_id, site_id, site_name, battery_level, current_location_lat, current_location_lng,
  current_location_timestamp, updated_at
)
select distinct on (user_id) user_id, case when ended is null then 'ON_PATROL' else 'OFF_DUTY' end,
  case when ended is null then started end, case when ended is null then id end, case when ended is null then site_id end,
  case when ended is null then site_name end, 40 + person * 12 % 60, lat + 0.0002, lng - 0.0001, coalesce(ended, now()),
  coalesce(ended, now())
from worked order by user_id, started desc;

insert into public.time_logs (user_id, organization_id, date, start_time, end_time, status, metadata, created_at)
select user_id, organization_id, (started at time zone 'America/Los_Angeles')::date, started, ended,
  case when n = 9 then 'ADJUSTED' when ended < now() - interval '3 days' then 'APPROVED' else 'PENDING' end,
  jsonb_build_object('siteName', site_name), ended
from worked where ended is not null;

-- Officers walk from checkpoint to checkpoint, a position every ten minutes.
insert into public.guard_paths (guard_id, location_lat, location_lng, "timestamp")
select g.id, a.location_lat + (b.location_lat - a.location_lat) * step.share,
  a.location_lng + (b.location_lng - a.location_lng) * step.share, w.started + k * interval '10 minutes'
from worked w
join public.guards g on g.user_id = w.user_id
cross join lateral (
  select array_agg(c order by c.id) as points from public.checkpoints c where c.site_id = w.site_id
) stops
cross join generate_series(1, w.hours::int * 6) k
cross join lateral (select k / 3 as leg, (k % 3) / 3.0 as share) step
cross join lateral unnest(array[stops.points[1 + step.leg % cardinality(stops.points)]]) a
cross join lateral unnest(array[stops.points[1 + (step.leg + 1) % cardinality(stops.points)]]) b
where w.started + k * interval '10 minutes' < now() and w.started > now() - interval '8 days';

-- The timeline --------------------------------------------------------------------------------------------------------

insert into public.log_entries (
  user_id, site_id, organization_id, type, content, location_lat, location_lng, location_timestamp, "timestamp", metadata,
  audience
)
select w.user_id, w.site_id, w.organization_id, 'SYSTEM', format('Patrol %s at %s', word, w.site_name), w.lat, w.lng, happened,
  happened,
  case word
    when 'Started' then jsonb_build_object('category', 'SECURITY', 'action', 'PATROL_START', 'siteName', w.site_name)
    else jsonb_build_object('action', 'PATROL_END', 'siteName', w.site_name,
      'endTime', (extract(epoch from w.ended) * 1000)::bigint, 'shiftDurationMs', (w.hours * 3600000)::bigint)
  end, 'admin'
from worked w
cross join lateral (values ('Started', w.started), ('Ended', w.ended)) e (word, happened)
where happened is not null;

-- One round every two hours, checkpoint by checkpoint; in the first weeks every four, to keep the start quick.
insert into public.log_entries (
  user_id, site_id, organization_id, type, content, location_lat, location_lng, location_timestamp, "timestamp", metadata,
  audience
)
select w.user_id, w.site_id, w.organization_id, 'SCAN', 'Verified Checkpoint: ' || c.name, c.location_lat, c.location_lng,
  scan.happened, scan.happened,
  jsonb_build_object('checkpointId', c.id, 'checkpointName', c.name,
    'scannedAt', (extract(epoch from scan.happened) * 1000)::bigint, 'scanMethod', c.type, 'scanVerified', true,
    'gpsWarning', false, 'scanDistanceMeters', 3 + (c.position * 5 + round * 3) % 14, 'gpsAccuracy', 5 + (c.position + round) % 9),
  'admin'
from worked w
join (
  select *, row_number() over (partition by site_id order by id) as position from public.checkpoints
) c on c.site_id = w.site_id and c.position is distinct from w.missed
cross join generate_series(0, (w.hours / 2)::int - 1, case when w.n > 100 then 2 else 1 end) round
cross join lateral (
  select date_trunc('second', w.started + interval '12 minutes' + round * interval '115 minutes' + c.position * interval '8 minutes'
    + (w.n * 41 + c.position * 97 + round * 53) % 280 * interval '1 second') as happened
) scan
where scan.happened < now();
update public.checkpoints c set last_scanned = (
  select max("timestamp") from public.log_entries e where e.type = 'SCAN' and e.metadata ->> 'checkpointId' = c.id::text
);

-- The photos lie in the folder seed, from where the local backend uploads them.
create temp table incidents (
  shift int, after interval, category text, severity text, description text, action text, photo text
);
insert into incidents values
  (1, '1:42', 'SECURITY', 'MEDIUM', 'White pickup parked at the cold storage gate with its engine running. The driver could not name a contact on site.',
    'Noted the plate, asked the driver to leave and informed dispatch.', 'white-pickup'),
  (2, '3:05', 'MEDICAL', 'HIGH', 'Visitor collapsed next to the main elevators, conscious but short of breath.',
    'Called the emergency team and kept the area clear until it took over three minutes later.', null),
  (3, '2:18', 'PROPERTY', 'HIGH', 'The padlock of tool container 4 has been cut. Two cordless drills and a grinder are missing.',
    'Secured the container with a spare lock, photographed the area and called the site manager and the police.', 'cut-padlock'),
  (5, '1:10', 'SAFETY', 'LOW', 'Wet floor at the west staff entrance without a warning sign.', 'Put up a sign and called the cleaning crew.', 'wet-floor'),
  (6, '4:07', 'FIRE', 'CRITICAL', 'Smoke and flames from a waste skip beside the scaffold.',
    'Put the fire out with two extinguishers. The fire department checked the skip and left at 3:05 AM.', 'burnt-skip'),
  (8, '7:20', 'SECURITY', 'MEDIUM', 'Four people refused to leave the loading dock after closing time.',
    'Talked to them calmly; they left after ten minutes.', null),
  (11, '4:36', 'PROPERTY', 'MEDIUM', 'Shop window of unit 12 cracked by a delivery cart.', 'Taped off the area and informed the tenant.', 'cracked-window'),
  (12, '2:31', 'MAINTENANCE', 'LOW', 'Water drips from a ceiling pipe onto bay 41 in garage level P2.',
    'Placed cones and called building management.', 'garage-puddle'),
  (13, '3:48', 'SECURITY', 'HIGH', 'A panel of the north fence is bent outward, with fresh tracks on the far side.',
    'Walked the yard with the shift supervisor, nothing missing. Tied the panel down and informed the client.', 'bent-fence'),
  (14, '1:15', 'NOTICE', 'LOW', 'Trailer 7 arrived without its paperwork.', 'Parked it at the gate until the office opens.', null);
insert into incidents
select plan.n, '2:40', i.category, i.severity, i.description, i.action, null
from (values
  (1, 1, 'SAFETY', 'MEDIUM', 'Forklift driven without its lamp between the halls.', 'Stopped the driver and informed the yard office.'),
  (1, 2, 'MAINTENANCE', 'LOW', 'The scale at the main gate shows wrong weights.', 'Closed the scale and called the service line.'),
  (2, 1, 'SECURITY', 'LOW', 'A courier entered floor 6 without a badge.', 'Led him back to the lobby desk and explained the rule.'),
  (3, 1, 'PROPERTY', 'MEDIUM', 'Fresh graffiti on the wall behind the loading dock.', 'Photographed the wall and informed the property manager.'),
  (3, 2, 'MEDICAL', 'MEDIUM', 'A shopper slipped on the stairs and hurt a wrist.', 'Gave first aid and stayed until a relative arrived.'),
  (4, 1, 'SECURITY', 'HIGH', 'A visitor threatened staff at the emergency entrance.', 'Separated the people, called the police and stayed at the desk until they came.'),
  (5, 1, 'SECURITY', 'MEDIUM', 'Two people climbed the fence and ran when they were spoken to.', 'Searched the site, nothing missing. Informed the site manager.')
) i (site, k, category, severity, description, action)
join (
  select n, site, row_number() over (partition by site order by n) as shift from plan where n > 100
) plan on plan.site = i.site and plan.shift = i.k * 4;

insert into public.log_entries (
  id, user_id, site_id, organization_id, type, content, location_lat, location_lng, location_timestamp, "timestamp", metadata,
  severity, audience
)
select entry.id, w.user_id, w.site_id, w.organization_id, 'INCIDENT', format('[%s] %s', i.category, i.description), w.lat + 0.0003,
  w.lng + 0.0002, entry.happened, entry.happened,
  jsonb_build_object('incidentId', entry.id, 'category', i.category, 'severity', i.severity, 'description', i.description,
    'actionTaken', i.action, 'photos', array_remove(array[w.user_id || '/' || w.organization_id || '/incidents/' || i.photo || '.jpg'], null),
    'videos', '[]'::jsonb, 'guardName', w.officer, 'siteName', w.site_name,
    'offSiteWarning', false, 'locationVerification', 'ON_SITE')
  || case when w.days_ago >= 4 then jsonb_build_object('reviewed', true, 'reviewedAt', w.ended + interval '3 hours',
    'reviewedBy', admin.id, 'reviewedByName', admin.name) else '{}' end,
  i.severity, 'both'
from incidents i
join worked w on w.n = i.shift
join people admin on admin.n = 1
cross join lateral (
  select w.started + i.after as happened, format('f1000000-0000-4000-8000-%s', lpad(w.n::text, 12, '0'))::uuid as id
) entry;

insert into public.log_entries (user_id, site_id, organization_id, type, content, "timestamp", metadata, audience)
select w.user_id, w.site_id, w.organization_id, 'OBSERVATION', '[General] ' || note, w.started + position * interval '137 minutes',
  jsonb_build_object('observationCategory', 'general', 'forReport', true, 'guardName', split_part(w.officer, ' ', 1)), 'both'
from worked w cross join unnest(w.observations) with ordinality o (note, position);

insert into public.log_entries (
  user_id, site_id, organization_id, type, content, location_lat, location_lng, location_timestamp, "timestamp", metadata, audience
)
select w.user_id, w.site_id, w.organization_id, 'SYSTEM', E'Manual Location Check-In\nNotes: ' || notes, w.lat, w.lng, happened, happened,
  jsonb_build_object('isManualCheckIn', true, 'distanceToSite', 18, 'offSiteWarning', false, 'lat', w.lat, 'lng', w.lng,
    'locationVerification', 'ON_SITE', 'notes', notes), 'admin'
from (values
  (3, interval '5:30', 'Waiting with the police at the site gate.'),
  (9, interval '4:10', 'Fog, walking the yard instead of driving.'),
  (13, interval '2:25', 'Radio check with dispatch done.'),
  (15, interval '1:20', 'Visitor garage is full, traffic is moving.')
) c (shift, after, notes)
join worked w on w.n = c.shift
cross join lateral (select w.started + c.after as happened) moment;

insert into public.log_entries (
  user_id, site_id, organization_id, type, content, location_lat, location_lng, location_timestamp, "timestamp", metadata, audience
)
select w.user_id, w.site_id, w.organization_id, 'IMAGE', 'Image Uploaded: "Cold storage reads -21 °C."', w.lat, w.lng, happened,
  happened, jsonb_build_object('storagePath', w.user_id || '/' || w.organization_id || '/patrol/cold-storage-display.jpg', 'imageCount', 1), 'officer'
from worked w cross join lateral (select w.started + interval '1:33' as happened) moment
where w.n = 13;

create temp table talk (shift int, after interval, question text, answer text);
insert into talk values
  (13, '0:50', 'Which checkpoints are left on this round?', 'Three are left: Fuel Station, North Perimeter Fence and Drivers'' Lounge. The fuel station is closest.'),
  (13, '3:55', 'Who do I call about the damaged fence?', 'Karen Liu is the site contact, +1 510 555 0121. Report it as an incident as well, so that it reaches the shift report.'),
  (15, '0:35', 'When is my next check-in due?', 'Your next check-in is due in 25 minutes.');
insert into public.log_entries (user_id, site_id, organization_id, type, content, "timestamp", audience)
select w.user_id, w.site_id, w.organization_id, 'CHAT', line.content, w.started + t.after + line.later, 'officer'
from talk t join worked w on w.n = t.shift
cross join lateral (values
  (split_part(w.officer, ' ', 1) || ': ' || t.question, interval '0'),
  ('AI: ' || t.answer, interval '3 seconds')
) line (content, later);
insert into public.guard_chat_history (user_id, conversation_id, role, content, created_at)
select w.user_id, s.conversation_id, line.role, line.content, w.started + t.after + line.later
from talk t join worked w on w.n = t.shift join public.shifts s on s.id = w.id
cross join lateral (values ('user', t.question, interval '0'), ('assistant', t.answer, interval '3 seconds')) line (role, content, later)
order by w.started + t.after + line.later;

update public.log_entries set created_at = "timestamp";

insert into public.shift_events (shift_id, organization_id, event_type, content, location_lat, location_lng, "timestamp", metadata)
select w.id, w.organization_id, edge.type, edge.content || w.site_name, w.lat, w.lng, edge.happened,
  jsonb_build_object('siteName', w.site_name)
from worked w
cross join lateral (values
  ('SHIFT_START', 'Patrol started at ', w.started), ('SHIFT_END', 'Patrol ended at ', w.ended)
) edge (type, content, happened)
where edge.happened is not null
union all
select w.id, e.organization_id, 'IMAGE', replace(e.content, 'Image Uploaded:', 'Photo:'), e.location_lat, e.location_lng,
  e."timestamp" + interval '1 second', jsonb_build_object('imageCount', 1, 'guardName', w.officer, 'originalLogId', e.id)
from worked w
join public.log_entries e on e.user_id = w.user_id and e.type = 'IMAGE'
union all
select w.id, e.organization_id, e.type, e.content, e.location_lat, e.location_lng, e."timestamp" + interval '1 second',
  e.metadata || jsonb_build_object('originalLogId', e.id)
from worked w
join public.log_entries e on e.user_id = w.user_id and e."timestamp" between w.started and coalesce(w.ended, now())
where e.type in ('SCAN', 'INCIDENT', 'OBSERVATION');

-- Reports -------------------------------------------------------------------------------------------------------------

-- Phones had a network all month.
update public.log_entries set created_at = "timestamp";

insert into public.shift_reports (
  id, organization_id, guard_id, guard_name, site_id, site_name, site_address, client_name, status, date, duration_hours,
  shift_start_time, shift_end_time, created_at, updated_at, end_location_verified, distance_from_site_at_end, end_location_lat,
  end_location_lng, handoff_notes, handoff_to_guard_id, handoff_to_guard_name, compliance_score, verification_confidence,
  vc_tier, vc_breakdown, told_entries, summary
)
select format('f2000000-0000-4000-8000-%s', lpad(w.n::text, 12, '0'))::uuid, w.organization_id, w.user_id, w.officer, w.site_id,
  w.site_name, w.address, w.client_name, case when i.shift is null then 'COMPLETED' else 'INCIDENT_REVIEW' end,
  (w.started at time zone 'America/Los_Angeles')::date, w.hours, w.started, w.ended, w.ended, w.ended, true,
  12 + w.n % 20, w.lat, w.lng, w.handoff, next_officer.id, next_officer.name, round(100.0 * scans.covered / scans.expected),
  vc.score, case when vc.score >= 90 then 'EXCELLENT' else 'GOOD' end,
  jsonb_strip_nulls(jsonb_build_object('baseScore', 100, 'finalScore', vc.score,
    'tier', case when vc.score >= 90 then 'EXCELLENT' else 'GOOD' end, 'checkpointCoverage', vc.coverage,
    'allCheckpoints', case when w.missed is null then 10 end, 'weakGpsAccuracy', case when w.n = 9 then -15 end)),
  scans.total + cardinality(w.observations) + case when i.shift is null then 0 else 1 end,
  concat_ws(E'\n',
    '# Shift Report: ' || w.site_name,
    '## Executive Summary', w.overview,
    '- **Officer:** ' || w.officer,
    '- **Duration:** ' || round(w.hours, 1) || ' hours',
    '## Patrol Compliance',
    format('- **Checkpoints Covered:** %s of %s', scans.covered, scans.expected),
    '- **Scans Completed:** ' || scans.total,
    '## Incidents',
    coalesce(
      format('- **%s, %s severity:** %s', initcap(i.category), lower(i.severity), i.description) || E'\n- **Action Taken:** ' || i.action,
      '- No incidents were reported.'),
    '## Observations', '- ' || array_to_string(w.observations, E'\n- '),
    '## Recommendations', '- ' || array_to_string(w.recommendations, E'\n- '),
    '## Timeline', timeline.lines)
from worked w
left join incidents i on i.shift = w.n
left join people next_officer on next_officer.n = w.handoff_to
cross join lateral (
  select count(distinct e.metadata ->> 'checkpointId') as covered, count(*) as total,
    (select count(*) from public.checkpoints c where c.site_id = w.site_id) as expected
  from public.log_entries e
  where e.user_id = w.user_id and e.type = 'SCAN' and e."timestamp" between w.started and w.ended
) scans
cross join lateral (
  select case when w.missed is null then 0 else -5 end as coverage,
    case when w.n = 9 then 80 when w.missed is null then 100 else 95 end as score
) vc
cross join lateral (
  select string_agg(format('- **%s** %s',
    to_char(e."timestamp" at time zone 'America/Los_Angeles', 'FMHH12:MI AM'), split_part(e.content, E'\n', 1)), E'\n' order by e."timestamp") as lines
  from public.log_entries e
  where e.user_id = w.user_id and e.type in ('SYSTEM', 'INCIDENT') and e."timestamp" between w.started and w.ended
) timeline
where w.ended is not null;
delete from app.unchecked_reports;

-- Administration ------------------------------------------------------------------------------------------------------

-- As phones raise them: an incident's alert has its id, by which a review answers it.
insert into public.admin_alerts (
  id, type, details, officer_id, organization_id, metadata, read, occurred_at, "timestamp", answered_at, answered_by, answered_by_name
)
select e.id, case e.severity when 'CRITICAL' then 'EMERGENCY' else e.metadata ->> 'category' end,
  format('%s at %s: %s', e.metadata ->> 'guardName', e.metadata ->> 'siteName', e.metadata ->> 'description'),
  e.user_id, e.organization_id, e.metadata - array['reviewed', 'reviewedAt', 'reviewedBy', 'reviewedByName'],
  e.metadata ? 'reviewed' or e.severity = 'CRITICAL', e."timestamp", e."timestamp",
  case e.severity when 'CRITICAL' then e."timestamp" + interval '2 minutes' end, admin.id, admin.name
from public.log_entries e
left join people admin on admin.n = 1 and e.severity = 'CRITICAL'
where e.severity in ('HIGH', 'CRITICAL');
insert into public.admin_alerts (type, details, officer_id, metadata, read, "timestamp")
select a.type, a.details, p.id, a.metadata::jsonb, a.read, now() - a.age
from (values
  (3, 'CREDENTIAL_EXPIRING', 'Guard card of Elena Torres expires in 24 days.', '{"credentialType": "guard_card"}', false, interval '5 hours'),
  (4, 'MISSED_SCAN', 'North Perimeter Fence at Bayline Distribution Center is overdue by 45 minutes.', '{}', true, interval '3 days')
) a (n, type, details, metadata, read, age)
join people p using (n);
-- Old news: nobody is told of them any more.
delete from public.outbox;

insert into public.invitations (
  organization_id, email, name, role, owner_id, invited_by, inviter_name, status, created_at, expires_at, accepted_at
)
select 'a0000000-0000-4000-8000-000000000001', i.email, i.name, i.role, admin.id, admin.id, admin.name, i.status, now() - i.age,
  now() - i.age + interval '7 days', case i.status when 'accepted' then now() - i.age + interval '5 hours' end
from (values
  ('jordan.blake@demo.test', 'Jordan Blake', 'GUARD', 'pending', interval '2 days'),
  ('samuel.okafor@demo.test', 'Samuel Okafor', 'GUARD', 'accepted', interval '4 months')
) i (email, name, role, status, age)
join people admin on admin.n = 1;

insert into public.user_sessions (user_id, organization_id, device_type, browser, os, is_active, created_at, last_active_at, ip_address)
select p.id, o.id, s.device, s.browser, s.os, s.active, now() - s.age, now() - s.idle, s.ip
from (values
  (3, 'mobile', 'Chrome', 'Android', true, interval '2 hours 4 minutes', interval '2 minutes', '203.0.113.24'),
  (2, 'mobile', 'Safari', 'iOS', false, interval '7 hours', interval '1 hour', '203.0.113.57'),
  (4, 'tablet', 'Chrome', 'Android', false, interval '33 hours', interval '25 hours', '198.51.100.8'),
  (1, 'desktop', 'Firefox', 'Windows', false, interval '2 days', interval '45 hours', '198.51.100.31')
) s (n, device, browser, os, active, age, idle, ip)
join people p using (n)
join public.organizations o on right(o.id::text, 1) = p.agency::text;

insert into public.scheduled_reports (
  organization_id, name, report_type, frequency, recipients, day_of_week, hour_of_day, created_by, site_ids, last_sent_at, send_count, created_at
)
select c.organization_id, r.name, r.type, r.frequency, array[r.recipient], 1, 16, admin.id,
  case when r.site then (select array_agg(s.id) from public.sites s where s.client_name = c.name) end,
  now() - r.sent, r.times, now() - interval '3 months'
from (values
  ('Weekly summary for Bayline', 'shift_summary', 'weekly', 'karen.liu@bayline.test', true, interval '4 days', 12),
  ('Payroll hours', 'payroll_report', 'monthly', 'billing@demo.test', false, interval '17 days', 3)
) r (name, type, frequency, recipient, site, sent, times)
join public.clients c on c.name = 'Bayline Logistics'
join people admin on admin.n = 1;
insert into public.scheduled_report_logs (scheduled_report_id, sent_at, status, recipients_sent, report_period_start, report_period_end, metrics_snapshot)
select r.id, r.last_sent_at, 'success', r.recipients, r.last_sent_at - interval '7 days', r.last_sent_at,
  '{"shifts": 9, "hours": 70, "incidents": 3}'
from public.scheduled_reports r;

insert into public.audit_logs (
  organization_id, actor_id, actor_email, actor_role, action, resource_type, resource_id, resource_name, changes, ip_address, created_at
)
select 'a0000000-0000-4000-8000-000000000001', p.id, p.email, p.role, a.action, a.type, null, a.name, a.changes::jsonb,
  '198.51.100.31', now() - a.age
from (values
  (1, 'site_updated', 'site', 'Eastgate Construction Site', '{"geofenceRadius": {"old": 150, "new": 200}}', interval '6 days 2 hours'),
  (1, 'checkpoint_created', 'site', 'Hillcrest Medical Campus', '{}', interval '5 days 6 hours'),
  (1, 'client_updated', 'client', 'Calder Builders', '{"contactPhone": {"old": "+1 510 555 0120", "new": "+1 510 555 0124"}}', interval '5 days 1 hour'),
  (1, 'user_invited', 'user', 'Jordan Blake', '{}', interval '2 days'),
  (1, 'settings_updated', 'organization', 'Harborline Security', '{"notifyOnMissedCadence": {"old": false, "new": true}}', interval '45 hours'),
  (4, 'guard_card_updated', 'guard_card', 'Samuel Okafor', '{"expiration": {"old": null, "new": "renewed"}}', interval '26 hours'),
  (2, 'login_success', 'authentication', 'Marcus Reed', '{}', interval '7 hours')
) a (n, action, type, name, changes, age)
join people p using (n);

insert into public.feedback_tickets (
  id, organization_id, organization_name, user_id, user_name, user_email, user_role, type, subject, message, rating, status,
  priority, created_at
)
select format('f3000000-0000-4000-8000-%s', lpad(t.n::text, 12, '0'))::uuid, o.id::text, o.name, p.id, p.name, p.email, p.role, t.type, t.subject,
  t.message, t.rating, t.status, t.priority, now() - t.age
from (values
  (1, 1, 'feature_request', 'Rounds per site', 'Could a site have two patrol routes, one for the day and one for the night?', 4, 'in_progress',
    'medium', interval '5 days'),
  (2, 2, 'bug_report', 'Scanner slow in the dark', 'At the fuel station the camera needs several seconds to find the code at night.', null, 'open',
    'high', interval '20 hours'),
  (3, 6, 'feedback', 'Good start', 'Setting up our first site took ten minutes.', 5, 'closed', 'low', interval '9 days')
) t (n, person, type, subject, message, rating, status, priority, age)
join people p on p.n = t.person
join public.organizations o on right(o.id::text, 1) = p.agency::text;
insert into public.feedback_responses (ticket_id, responder_id, responder_name, responder_email, message, created_at)
select 'f3000000-0000-4000-8000-000000000001', p.id, p.name, p.email,
  'Thank you, Dana. We are looking into it. Until then two sites at the same address do the job.', now() - interval '4 days'
from people p where p.n = 5;
