create function app.longest_session(organization public.organizations) returns interval
language sql stable set search_path = ''
as $$
  select make_interval(mins => app.number_setting(organization.session_settings, 'session_timeout_minutes', 480, 30, 10080))
$$;

-- When an officer on patrol gave the last sign of life: the phone tells of itself every few minutes only, and may have died
-- after an entry.
create function app.last_heard(guard public.guards) returns timestamptz
language sql stable set search_path = ''
as $$
  select greatest(guard.updated_at, max(e."timestamp")) from public.log_entries e
  where e.shift_id = guard.shift_id and app.is_deed(e.type, e.metadata)
$$;

-- Whoever reads a label with the phone's camera may put it away before it has told anything else.
create function app.hear_deed() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.guards set updated_at = now() where user_id = new.user_id and shift_id = new.shift_id and status <> 'OFF_DUTY';
  return null;
end
$$;
create trigger hear_deed after insert on public.log_entries
  for each row when (
    new.user_id = auth.uid() and new."timestamp" > now() - interval '5 minutes' and app.is_deed(new.type, new.metadata)
  )
  execute function app.hear_deed();

-- Whose phone must stay signed in: on patrol, and after it as long as the phone is silent. A call for help may wait there.
create function app.is_expected(officer uuid) returns boolean
language sql stable set search_path = ''
as $$
  select exists (
    select from public.guards g
    where g.user_id = officer and (g.status in ('ON_PATROL', 'INCIDENT') or exists (
      select from public.admin_alerts a
      where a.officer_id = officer and a.type = 'GUARD_UNRESPONSIVE'
        and a."timestamp" > greatest(g.updated_at, now() - interval '2 days')
    ))
  )
$$;

-- Everything that happens by the clock and needs no mail. Runs every few minutes, perhaps twice at once; returns how many
-- of each it found.
create function public.run_jobs() returns json
language plpgsql security definer set search_path = '' set statement_timeout = '2min'
as $$
declare
  patrol record;
  patrols integer := 0;
  shifts integer;
  invitations integer;
  sessions integer;
begin
  -- Patrols whose phone has been silent for a day ended when it was last heard. One that was locked right after the start
  -- leaves a minute, so that the office has hours to correct.
  for patrol in
    select g.user_id, greatest(app.last_heard(g), g.shift_start_time + interval '1 minute') as heard_at
    from public.guards g
    where g.status in ('ON_PATROL', 'INCIDENT') and g.updated_at < now() - interval '24 hours'
    -- A second run would wait for the first, and then close what the officer has begun meanwhile.
    for update skip locked
  loop
    -- Its times come from a phone: one that cannot be must not stop the jobs of all.
    begin
      perform public.close_shift(patrol.user_id, patrol.heard_at, null, true);
      patrols := patrols + 1;
    exception when others then
      raise warning 'The patrol of % could not be closed: %', patrol.user_id, sqlerrm;
    end;
  end loop;

  -- The officer's banner offers more time before these 15 minutes are over.
  update public.shifts s set status = 'LOCKED', locked_at = now(), locked_reason = 'hard_limit_exceeded'
  where s.status = 'ACTIVE'
    and (s.override_until is null or s.override_until < now() - interval '15 minutes')
    and s.start_time < now() - make_interval(mins => 15 + coalesce(
      s.hard_limit_minutes,
      (select o.default_hard_limit_minutes from public.organizations o where o.id = s.organization_id),
      720
    ));
  get diagnostics shifts = row_count;

  update public.invitations set status = 'expired' where status = 'pending' and expires_at <= now();
  get diagnostics invitations = row_count;

  sessions := app.end_long_sessions();

  -- Sent and unsent messages stay for a month, for whoever looks for one. The oldest have the lowest numbers.
  delete from public.outbox
  where id in (select o.id from public.outbox o order by o.id limit 1000) and created_at < now() - interval '30 days';

  return json_build_object(
    'closed_patrols', patrols,
    'locked_shifts', shifts,
    'expired_invitations', invitations,
    'ended_sessions', sessions
  );
end
$$;

-- Signs out whoever has been idle or signed in for longer than the agency allows; returns how many devices.
create function app.end_long_sessions() returns integer
language plpgsql set search_path = ''
as $$
declare
  notice constant interval := '70 minutes';
  ended_count integer;
begin
  -- A screen that watches over others at night tells in time that it will be signed out: an hour before, and the time that
  -- it takes to hear of it. Where a new limit is already over, everybody gets that notice, and so does whoever comes back from
  -- a patrol that has outlasted the limit.
  update public.user_sessions s
  set sign_out_at = case when s.sign_out_at is null then
    case when signed_in.ends_at > now() then signed_in.ends_at else now() + notice end
  end
  from (
    select own.id, coalesce(a.created_at, own.created_at) + app.longest_session(o) as ends_at
    from public.user_sessions own
    join public.organizations o on o.id = own.organization_id
    left join auth.sessions a on a.id = own.auth_session_id
    where own.is_active and jsonb_typeof(o.session_settings) = 'object'
  ) signed_in
  where signed_in.id = s.id
    and (s.sign_out_at is null) = (signed_in.ends_at < now() + notice and not app.is_expected(s.user_id));

  -- Only where a session policy was saved: the defaults would sign every officer out daily. Never on patrol.
  with ended as (
    update public.user_sessions s
    set is_active = false, force_logout_at = now(), force_logout_reason = 'Session timeout'
    from public.organizations o
    where o.id = s.organization_id
      and jsonb_typeof(o.session_settings) = 'object'
      and s.is_active
      and (
        -- A device in use tells so every 5 minutes only.
        s.last_active_at < now() - make_interval(mins =>
          5 + app.number_setting(o.session_settings, 'idle_timeout_minutes', 60, 5, 1440))
        or s.sign_out_at <= now()
      )
      and not app.is_expected(s.user_id)
    returning s.*
  )
  insert into public.audit_logs (
    organization_id, actor_id, actor_email, actor_role, action, resource_type, resource_id
  )
  select s.organization_id, p.id, p.email, p.role, 'session_timeout', 'session', s.id
  from ended s join public.profiles p on p.id = s.user_id;
  get diagnostics ended_count = row_count;

  -- A sign-in whose app says nothing of itself, or has told that it is over, lives no longer for that.
  delete from auth.sessions a using public.profiles p, public.organizations o
  where p.id = a.user_id
    and o.id = p.organization_id
    and jsonb_typeof(o.session_settings) = 'object'
    and (
      greatest(a.created_at, (
        select max(s.last_active_at) from public.user_sessions s where s.auth_session_id = a.id
      )) < now() - make_interval(mins =>
        5 + app.number_setting(o.session_settings, 'idle_timeout_minutes', 60, 5, 1440))
      or (a.created_at + app.longest_session(o) < now() and not exists (
        select from public.user_sessions s where s.auth_session_id = a.id and s.is_active
      ))
    )
    and not app.is_expected(a.user_id);

  return ended_count;
end
$$;

-- When the jobs ran last, and since when without a break.
create table app.job_runs (ran_at timestamptz not null default now(), unbroken_since timestamptz not null default now());
insert into app.job_runs default values;

-- Whether somebody who has called for help, or is looked for since, is well: has recorded something later, has ended the watch or
-- begun the next, or was found by a colleague. Such a word counts for no call that arrived after it, when others were `told`,
-- or so shortly before that nobody can have read it.
-- What is done in the first minutes after a call belongs to it, perhaps "I am bleeding"; an incident at any time, perhaps "They
-- are looking for me".
create function app.is_well(officer uuid, since timestamptz, told timestamptz default null) returns boolean
language sql stable set search_path = ''
as $$
  select exists (
    select from public.log_entries e
    where e.user_id = officer and e."timestamp" > since and app.is_deed(e.type, e.metadata) and e.type <> 'INCIDENT'
      and not exists (
        select from public.admin_alerts call
        where call.officer_id = officer and call.type = 'EMERGENCY'
          and e."timestamp" - coalesce(call.occurred_at, call."timestamp") between interval '-1 minute' and interval '5 minutes'
      )
  ) or exists (
    select from public.shift_reports r where r.guard_id = officer and r.created_at > since and r.is_plain is not true
  ) or exists (
    select from public.shifts next where next.user_id = officer and next.start_time > since
  ) or exists (
    select from public.admin_alerts search
    where search.officer_id = officer and search.type = 'GUARD_UNRESPONSIVE'
      and search.answered_at > coalesce(told + interval '10 seconds', since)
  )
$$;

-- Whoever looks for an officer goes to the site, unless the phone was a kilometre away from it. What it recorded last, perhaps
-- a call for help, may tell more than its last status.
create function app.describe_place(guard public.guards, shift public.shifts) returns text
language sql stable set search_path = ''
as $$
  select format('phone %skm away, at %s, %s', round(distance::numeric / 1000, 1), round(lat::numeric, 5), round(lng::numeric, 5))
  from (
    select guard.current_location_lat, guard.current_location_lng, guard.current_location_timestamp
    union all
    select e.location_lat, e.location_lng, e.location_timestamp from public.log_entries e where e.shift_id = shift.id
    order by 3 desc nulls last limit 1
  ) newest (lat, lng)
  cross join lateral (select 111320 * sqrt(
    (lat - shift.site_location_lat) ^ 2 + ((lng - shift.site_location_lng) * cos(radians(shift.site_location_lat))) ^ 2
  )) away (distance)
  where distance > 1000 and shift.site_location_lat <> 0
$$;

-- An officer whose phone falls silent on patrol may lie unconscious: tells the administrators, once for each silence, and
-- once when the phone is heard again. A phone in a pocket sleeps until the next scan is due, and cellars and lifts have no
-- network. While the jobs did not run, perhaps nobody could be heard: no silence counts from before.
create function public.alert_silences() returns void
language plpgsql security definer set search_path = ''
as $$
declare
  listening_since timestamptz;
begin
  update app.job_runs set
    ran_at = now(),
    unbroken_since = case when ran_at > now() - interval '15 minutes' then unbroken_since else now() end
  returning unbroken_since into listening_since;

  perform app.tell_calls_again();

  insert into public.admin_alerts (id, type, details, officer_id, organization_id, occurred_at, metadata)
  select
    md5(concat(
      'GUARD_UNRESPONSIVE', s.id, extract(epoch from g.updated_at), found_at, extract(epoch from called_at)
    ))::uuid,
    'GUARD_UNRESPONSIVE',
    concat(coalesce(p.name, 'An officer'), ' at ' || s.site_name, case
      when found_at is null then concat(
        ': phone silent', case when called_at is not null then ' after a call for help' end,
        ' (' || app.describe_place(g, s) || ')',
        ', its battery was at ' || case when g.battery_level <= 10 then g.battery_level::integer end || '%',
        '. Please check on the officer.'
      )
      else concat(
        ': phone still silent. ', coalesce(finder, 'A colleague'), ' found the officer safe',
        ' at ' || to_char(app.shift_clock(s.id, found_at), 'FMHH12:MI AM'), '. Please check again.'
      )
    end),
    g.user_id, g.organization_id, heard_at,
    jsonb_strip_nulls(jsonb_build_object(
      'siteId', s.site_id, 'siteName', s.site_name, 'actionUrl', '/dashboard/personnel/' || g.user_id,
      'hasCalled', case when called_at is not null then true end
    ))
  from public.guards g
  join public.profiles p on p.id = g.user_id
  join public.shifts s on s.id = coalesce(g.shift_id, (
    select l.id from public.shifts l where l.user_id = g.user_id order by l.start_time desc limit 1
  ))
  -- A suspension signs all phones out.
  join public.organizations o on o.id = g.organization_id and not o.is_suspended
  -- The call may have been all that got through.
  cross join lateral (
    select max(a."timestamp") from public.admin_alerts a
    where a.officer_id = g.user_id and a.type = 'EMERGENCY' and a."timestamp" > g.updated_at - interval '2 hours'
      and not app.is_well(g.user_id, coalesce(a.occurred_at, a."timestamp"), a."timestamp")
      -- Whoever has reviewed its incident, or that of a later one, has dealt with the call: the phone may lie in a pocket again.
      and not exists (
        select from public.admin_alerts later join public.log_entries e on e.id = later.id
        where later.officer_id = a.officer_id and later.type = 'EMERGENCY' and later."timestamp" >= a."timestamp"
          and e.metadata @> '{"reviewed": true}'
      )
  ) last_call (called_at)
  cross join lateral greatest(app.last_heard(g), called_at) heard_at
  cross join lateral (
    select min((c ->> 'required_cadence_min')::integer) from jsonb_array_elements(s.checkpoints) c
  ) rounds (cadence)
  -- Whoever was found safe with an empty phone, and has not called since, is looked after anew some hours later.
  left join lateral (
    select a.answered_at, a.answered_by_name from public.admin_alerts a
    where a.officer_id = g.user_id and a.type = 'GUARD_UNRESPONSIVE' and a.answered_at > g.updated_at
    order by a.answered_at desc limit 1
  ) answer (found_at, finder) on called_at is null
  where (
      g.status in ('ON_PATROL', 'INCIDENT')
      -- The office may have ended the watch of somebody who does not answer any more, perhaps before the call got through.
      or called_at > s.end_time
      or (called_at is not null and s.end_time > greatest(g.updated_at, now() - interval '1 day'))
    )
    and (found_at < now() - interval '4 hours') is not false
    -- Whoever is looked for since a call for help is so while the line comes and goes, until the next call.
    and not exists (
      select from public.admin_alerts search
      where search.officer_id = g.user_id and search.type = 'GUARD_UNRESPONSIVE' and search.metadata ? 'hasCalled'
        and search.answered_at is null and search."timestamp" > now() - interval '7 days'
        and not exists (
          select from public.admin_alerts later
          where later.id = md5(concat('GUARD_HEARD_AGAIN', search.id))::uuid
            or (later.officer_id = g.user_id and later.type = 'EMERGENCY' and later."timestamp" > search."timestamp")
        )
    )
    and greatest(g.updated_at, called_at, listening_since) < now() - make_interval(mins => case
      -- Who has just called for help has no phone in the pocket.
      when called_at is not null then 16
      -- Whoever takes turns with a colleague walks every second round; whoever shares out the checkpoints, or has just walked two
      -- in a row, walks each.
      else greatest(30, 15 + least(240, cadence * case when exists (
        select from public.log_entries e
        join public.log_entries own on own.shift_id = s.id and own.type = 'SCAN'
          and own.metadata ->> 'checkpointId' = e.metadata ->> 'checkpointId'
        where e.site_id = s.site_id and e."timestamp" > heard_at and e.type = 'SCAN' and e.user_id <> g.user_id
      ) and (
        select e."timestamp" - lag(e."timestamp") over (partition by e.metadata ->> 'checkpointId' order by e."timestamp")
        from public.log_entries e where e.shift_id = s.id and e.type = 'SCAN' order by e."timestamp" desc limit 1
      ) < make_interval(mins => cadence * 3 / 2) is not true then 2 else 1 end))
    end)
  on conflict (id) do nothing;

  -- Colleagues may be out looking for somebody who is back, or whom the office has found: its open screens know already. An
  -- end of the watch calls nobody off: the office may have set it because the officer does not answer.
  insert into public.admin_alerts (
    id, type, details, officer_id, organization_id, occurred_at, metadata, read, answered_at, answered_by, answered_by_name
  )
  select
    md5(concat('GUARD_HEARD_AGAIN', a.id))::uuid, 'GUARD_HEARD_AGAIN',
    concat(coalesce(p.name, 'An officer'), ' at ' || coalesce(s.site_name, a.metadata ->> 'siteName'), case
      when a.answered_at is not null then concat(': safe. ', coalesce(a.answered_by_name, 'A colleague'), ' said so.')
      when g.status = 'OFF_DUTY' then ': heard again. The watch has ended.'
      else ': phone heard again.'
    end),
    a.officer_id, a.organization_id, heard_at,
    a.metadata || jsonb_strip_nulls(jsonb_build_object('siteId', s.site_id, 'siteName', s.site_name)),
    a.read, a.answered_at, a.answered_by, a.answered_by_name
  from public.admin_alerts a
  join public.guards g on g.user_id = a.officer_id and (g.updated_at > a."timestamp" or a.answered_at is not null)
  join public.profiles p on p.id = a.officer_id
  -- Perhaps the next watch, at another site, but not for another agency.
  left join public.shifts s on s.id = g.shift_id and s.organization_id = a.organization_id and a.answered_at is null
  cross join lateral coalesce(a.answered_at, g.updated_at) heard_at
  where a.type = 'GUARD_UNRESPONSIVE' and a."timestamp" > now() - interval '7 days'
    -- A phone beside somebody who has called for help and lies there is heard, too, as soon as the line holds for a moment.
    and (not a.metadata ? 'hasCalled' or app.is_well(a.officer_id, a.occurred_at))
    -- Each call for help has its search: the end of the newest ends them all. That of an ordinary silence does not.
    and not exists (
      select from public.admin_alerts newer
      where newer.officer_id = a.officer_id and newer.type = a.type and newer."timestamp" > a."timestamp"
        and (newer.metadata ? 'hasCalled' or not a.metadata ? 'hasCalled')
    )
    -- Nobody is told that an officer is safe who has called for help since.
    and not exists (
      select from public.admin_alerts call
      where call.officer_id = a.officer_id and call.type = 'EMERGENCY' and call."timestamp" > a.answered_at - interval '10 seconds'
    )
  on conflict (id) do nothing;
end
$$;

-- Daily, for agencies that want it; returns how many. On its own, for years of records may take longer than a request
-- may, and would take the other jobs along.
create function public.clean_organizations() returns integer
language plpgsql security definer set search_path = '' set statement_timeout = '2min'
as $$
declare
  organization uuid;
  cleaned integer := 0;
begin
  for organization in
    select o.id from public.organizations o
    where o.data_retention_settings @> '{"enabled": true, "auto_delete": true}'
      -- Compared as text: the record comes from the app, and one bad time must not stop the cleaning of all.
      and coalesce(o.data_retention_settings ->> 'last_cleanup_at', '') collate "C"
        < to_char(now() at time zone 'UTC' - interval '1 day', 'YYYY-MM-DD"T"HH24:MI:SS')
  loop
    begin
      perform app.delete_old_data(organization);
      cleaned := cleaned + 1;
    exception when others then
      raise warning 'The old data of % could not be deleted: %', organization, sqlerrm;
    end;
  end loop;
  return cleaned;
end
$$;
revoke execute on function public.run_jobs, public.alert_silences, public.clean_organizations from public, anon, authenticated;
