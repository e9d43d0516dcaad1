-- How alerts reach the administrators who do not look at the screen.

-- The agency's switches for pushes of an alert: one that is on is enough. Without any it always goes out; null for never.
create function app.push_switches(type text, severity text) returns text[]
language sql immutable set search_path = ''
as $$
  select case
    when type = 'EMERGENCY' then array['notifyOnEmergency', 'notifyOnCriticalIncident']
    when type in ('GUARD_UNRESPONSIVE', 'GUARD_HEARD_AGAIN', 'HEARTBEAT_FAILURE') then array['notifyOnGuardUnresponsive']
    when type in ('MISSED_CHECKPOINT', 'MISSED_SCAN') then array['notifyOnMissedCadence']
    when type in ('CREDENTIAL_EXPIRING', 'CREDENTIAL_REVIEW') then array['notifyOnCredentialExpiry']
    when type in ('LOCATION_MISMATCH', 'SHIFT_ENDED_OFF_SITE') then array[]::text[]
    when severity = 'HIGH' then array['notifyOnHighIncident']
  end
$$;

-- The profile's address, or the one that the person signs in with: a mistyped one must not keep alerts from anybody.
create function app.alert_address(profile_email text, account_email text) returns text
language sql immutable set search_path = ''
as $$
  select address from (values (1, lower(trim(profile_email))), (2, lower(account_email))) known (place, address)
  where length(address) <= 254 and address ~ '^[^\s@,;<>]+@[^\s@,;<>]+\.[^\s@,;<>]+$'
  order by place limit 1
$$;

-- The person whom an alert is about hears nothing of it: that phone may lie beside whoever the officer hides from. Nor does
-- whoever has said it. Where the only administrator calls for help on patrol, or falls silent, all colleagues are asked to look.
create function app.alerted_people(alert public.admin_alerts) returns setof public.profiles
language sql stable set search_path = ''
as $$
  with others as (
    select p as person, p.role in ('ADMIN', 'SUPER_ADMIN') or p.is_super_admin as is_office
    from public.profiles p
    where p.organization_id = alert.organization_id and p.is_active and p.id is distinct from alert.officer_id
  )
  select (person).* from others
  where (person).id is distinct from alert.answered_by
    and (is_office or alert.type in ('EMERGENCY', 'GUARD_UNRESPONSIVE', 'GUARD_HEARD_AGAIN')
      and not exists (select from others where is_office))
$$;

-- One message for each administrator and way, whoever stored the alert.
create function app.address_alert() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  -- The search for somebody who has called for help belongs to the call. Whoever ends a forgotten watch at night, at home, wakes
  -- nobody.
  switches constant text[] := app.push_switches(
    case
      when new.metadata ? 'hasCalled' then 'EMERGENCY'
      when new.type = 'SHIFT_ENDED_OFF_SITE' and new.metadata ? 'isLongOver' then null
      else new.type
    end,
    new.metadata ->> 'severity'
  );
  settings constant jsonb := (
    select o.push_notification_settings from public.organizations o where o.id = new.organization_id
  );
  happened_at constant timestamptz := coalesce(new.occurred_at, new."timestamp");
  phones text[] := '{}';
  addresses text[] := '{}';
begin
  -- Ten calls a minute ring loud enough. More would hold up those of others.
  if new.type = 'EMERGENCY' and (
    select count(*) from public.admin_alerts a
    where a.officer_id = new.officer_id and a.type = 'EMERGENCY' and a."timestamp" > now() - interval '1 minute'
      and exists (select from public.outbox o where o.alert_id = a.id)
  ) >= 10 then
    return null;
  end if;
  -- Whoever walks no round misses one checkpoint after another. A mail for each would bury what is worse. A phone without a
  -- line tells those of a whole night at once.
  if new.type = 'MISSED_SCAN' and new.officer_id is not null then
    perform app.take_turn(new.officer_id);
    if exists (
      select from public.admin_alerts a join public.outbox o on o.alert_id = a.id
      where a.officer_id = new.officer_id and a.type = new.type
        and coalesce(a.occurred_at, a."timestamp") between happened_at - interval '1 hour' and happened_at + interval '1 hour'
    ) then
      return null;
    end if;
  end if;
  if switches = '{}' or exists (
    select from unnest(switches) name
    where coalesce(settings -> name, to_jsonb(name <> 'notifyOnMissedCadence')) = 'true'
  ) then
    phones := array(
      select d.token from public.device_tokens d join app.alerted_people(new) p on p.id = d.user_id
      where d.active and p.settings -> 'pushNotifications' is distinct from 'false'
    );
  end if;
  -- Who is away from the site is mailed only where no phone takes the push: otherwise nobody might hear of it.
  if new.type <> 'CREDENTIAL_EXPIRING' and (new.type <> 'LOCATION_MISMATCH' or phones = '{}') then
    addresses := array_remove(array(
      select distinct address
      from app.alerted_people(new) p join auth.users u on u.id = p.id
      -- A slip in the profile must not keep a call for help from the person, and nobody has confirmed that address.
      cross join unnest(array[
        app.alert_address(p.email, u.email),
        case when new.type = 'EMERGENCY' or new.metadata ? 'hasCalled' then app.alert_address(null, u.email) end
      ]) address
      where p.settings -> 'emailNotifications' is distinct from 'false'
    ), null);
  end if;
  -- Whoever switched the mails off did not mean that nobody at all hears a call for help or looks for a silent officer, nor that
  -- a client goes without reports, officers without pay, and a post without its officer: desks show these for an hour only.
  if new.type in (
    'EMERGENCY', 'GUARD_UNRESPONSIVE', 'GUARD_HEARD_AGAIN', 'REPORT_UNDELIVERED', 'PAYROLL_STOPPED', 'CREDENTIAL_REVIEW'
  ) and phones = '{}' and addresses = '{}' then
    addresses := array_remove(array(
      select distinct app.alert_address(p.email, u.email)
      from app.alerted_people(new) p join auth.users u on u.id = p.id
    ), null);
  end if;
  -- Nobody's many alerts may bury those of others, however few or many read them, nor may missed checkpoints bury what is
  -- worse. A call for help is never held back.
  if cardinality(addresses) > 0 and new.type <> 'EMERGENCY'
    and not public.use_service(
      coalesce(new.officer_id, new.organization_id, new.id),
      case when new.type in ('MISSED_CHECKPOINT', 'MISSED_SCAN') then 'missed scan' else 'alert' end, 1, 100
    )
  then
    addresses := '{}';
  end if;
  insert into public.outbox (kind, user_id, payload, key, alert_id, due_at)
  select kind, new.officer_id, payload, format('alert:%s:%s', new.id, target), new.id, now()
  from (
    select 'push' as kind, jsonb_build_object('tokens', array[token]) as payload, token as target
    from unnest(phones) token
    union all
    select 'email', jsonb_build_object('to', array[address]), address from unnest(addresses) address
  ) message;
  return null;
end
$$;
create trigger address_alert after insert on public.admin_alerts
  for each row execute function app.address_alert();

-- A call for help that nobody has answered goes out again after ten, twenty and thirty minutes: whoever is asleep may not
-- hear the first. From the second time on, the colleagues are asked, too: the only administrator may be ill, or the caller.
-- Whoever gets no answer calls again and again: for the colleagues, the time since the first of these calls counts.
create function app.tell_calls_again() returns void
language sql security definer set search_path = ''
as $$
  with open_calls as (
    select a.*, floor(extract(epoch from now() - a."timestamp") / 600) as tens, (
      select floor(extract(epoch from now() - min(first."timestamp")) / 600) from public.admin_alerts first
      where first.officer_id = a.officer_id and first.type = a.type and first.answered_at is null
        and first."timestamp" > now() - interval '40 minutes'
    ) as tens_of_all
    from public.admin_alerts a
    where a.type = 'EMERGENCY' and a.answered_at is null and a."timestamp" > now() - interval '40 minutes'
      and not exists (
        select from public.admin_alerts later
        where later.officer_id = a.officer_id and later.type = a.type and later."timestamp" > a."timestamp"
      )
  ), colleagues as (
    insert into public.outbox (kind, user_id, payload, key, alert_id, due_at)
    select distinct on (a.id, target) kind, a.officer_id,
      jsonb_build_object(way, array[target], 'unansweredMinutes', 10 * tens_of_all),
      format('alert:%s:%s, again after %s0 minutes', a.id, target, tens_of_all), a.id, now()
    from open_calls a
    join public.profiles p on p.organization_id = a.organization_id and p.is_active and p.id <> a.officer_id
    join auth.users u on u.id = p.id
    -- At night nobody reads mails, and whoever patrols nearby has the phone at hand.
    cross join lateral (
      select 'email', 'to', app.alert_address(p.email, u.email)
      union all
      select 'push', 'tokens', d.token from public.device_tokens d
      where d.user_id = p.id and d.active and p.settings -> 'pushNotifications' is distinct from 'false'
    ) message (kind, way, target)
    where tens_of_all between 2 and 3 and target is not null
    on conflict (key) do nothing
  )
  insert into public.outbox (kind, user_id, payload, key, alert_id, due_at)
  select o.kind, o.user_id, o.payload || jsonb_build_object('unansweredMinutes', 10 * tens),
    format('%s, again after %s0 minutes', o.key, tens), o.alert_id, now()
  from open_calls a
  join public.outbox o on o.alert_id = a.id and o.key not like '%, again after %'
  where tens between 1 and 3
  on conflict (key) do nothing
$$;

-- Whoever was woken by a call that stayed unanswered may be on the way there. So may all who were asked, where the caller takes
-- it back: the others have no screen that tells them.
create function app.tell_answer() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  insert into public.outbox (kind, user_id, payload, key, alert_id, due_at)
  select distinct on (way, target) o.kind, new.officer_id, jsonb_build_object(way, array[target]),
    format('alert:%s:%s, answered', new.id, target), new.id, now()
  from public.outbox o
  cross join lateral (select case o.kind when 'push' then 'tokens' else 'to' end) known (way)
  cross join lateral jsonb_array_elements_text(o.payload -> way) target
  where o.alert_id = new.id and o.due_at is null
    and (o.key like '%, again after %' or new.answered_by = new.officer_id)
    and not exists (
      select from public.profiles p join auth.users u on u.id = p.id
      where p.id = new.answered_by and target in (lower(trim(p.email)), lower(u.email))
    )
    and not exists (select from public.device_tokens d where d.user_id = new.answered_by and d.token = target)
  on conflict (key) do nothing;
  return null;
end
$$;
create trigger tell_answer after update of answered_at on public.admin_alerts
  for each row when (new.type = 'EMERGENCY' and old.answered_at is null and new.answered_at is not null)
  execute function app.tell_answer();

-- Whoever answers a call for help calls back, and the phone in trouble has no time to look its number up.
create function app.add_phone() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  new.metadata := jsonb_strip_nulls(jsonb_build_object('phone', (
    select p.phone from public.profiles p where p.id = new.officer_id
  ))) || coalesce(new.metadata, '{}');
  return new;
end
$$;
create trigger add_phone before insert on public.admin_alerts
  for each row when (new.type in ('EMERGENCY', 'GUARD_UNRESPONSIVE') or new.metadata @> '{"severity": "HIGH"}')
  execute function app.add_phone();

-- Two clients may each have a "Main Gate": help must find the right one.
create function app.add_address() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  new.metadata := new.metadata - 'siteAddress' || jsonb_strip_nulls(jsonb_build_object('siteAddress', coalesce((
    select nullif(s.address, '') from public.sites s
    where s.id::text = new.metadata ->> 'siteId' and s.organization_id = new.organization_id
  ), (
    -- The site may have been deleted during the watch.
    select nullif(w.site_address, '') from public.shifts w
    where w.user_id = new.officer_id and w.organization_id = new.organization_id
      and w.site_name = new.metadata ->> 'siteName'
    order by w.start_time desc limit 1
  ))));
  return new;
end
$$;
-- By now the agency is known.
create trigger tell_address before insert on public.admin_alerts
  for each row when (new.metadata ? 'siteId') execute function app.add_address();

-- The clock of an agency's office: that of its reports, or else of its sites. Null where it has neither.
create function app.office_zone(organization uuid) returns text
language sql stable set search_path = ''
as $$
  select coalesce(
    (select mode() within group (order by r.timezone) from public.scheduled_reports r where r.organization_id = organization),
    (select mode() within group (order by s.timezone) from public.sites s where s.organization_id = organization)
  )
$$;

-- Takes messages that are due, calls for help first, and of either kind those that have failed last: a mail service that refuses
-- everything for a night must keep no push from a phone. Two may ask at once: what one takes is due again for others only when
-- that one must have ended, or has failed.
create function public.claim_alert_messages(p_limit integer)
returns table (id bigint, kind text, payload jsonb, key text, alert jsonb)
language sql security definer set search_path = ''
as $$
  with due as materialized (
    select o.id from public.outbox o join public.admin_alerts a on a.id = o.alert_id
    where o.due_at <= now() and o.created_at > now() - interval '1 day'
      -- The mail service may have been away for longer than the call was unanswered.
      and not (a.answered_at is not null and o.payload ? 'unansweredMinutes')
      -- Or than the phone was silent: nobody goes out at night to look for an officer who is back.
      and not exists (
        select from public.admin_alerts back
        where a.type = 'GUARD_UNRESPONSIVE' and back.id = md5(concat('GUARD_HEARD_AGAIN', a.id))::uuid
      )
    order by a.type <> 'EMERGENCY', o.error is not null, o.id
    limit p_limit
    for update of o skip locked
  ), claimed as (
    update public.outbox o set due_at = now() + interval '4 minutes' from due where o.id = due.id returning o.*
  )
  select c.id, c.kind, c.payload, c.key, to_jsonb(a) || jsonb_build_object(
    'officer', p.name, 'timezone', app.office_zone(a.organization_id),
    'details', concat_ws(' ', a.details, 'Before: ' || earlier.words, 'Later notes: ' || since.words)
  )
  from claimed c
  join public.admin_alerts a on a.id = c.alert_id
  left join public.profiles p on p.id = a.officer_id
  -- Colleagues who are asked late have read no earlier call, and it may be the one that tells of the knife.
  left join lateral (
    select string_agg(call.details, ' ' order by call."timestamp") from public.admin_alerts call
    where c.payload ? 'unansweredMinutes' and call.officer_id = a.officer_id and call.type = a.type
      and call.answered_at is null and call.details <> a.details
      and call."timestamp" between a."timestamp" - interval '40 minutes' and a."timestamp"
  ) earlier (words) on true
  -- Whoever has noted "he has gone" after a call needs no colleague out of bed.
  left join lateral (
    select public.later_notes(e) from public.log_entries e where c.payload ? 'unansweredMinutes' and e.id = a.id
  ) since (words) on true
  order by a.type <> 'EMERGENCY', c.id
$$;
revoke execute on function public.claim_alert_messages from public, anon, authenticated;
