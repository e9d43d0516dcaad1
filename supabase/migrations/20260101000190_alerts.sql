create table public.admin_alerts (
  id uuid primary key default gen_random_uuid(),
  type text not null,
  details text not null,
  officer_id uuid references public.profiles on delete cascade,
  organization_id uuid references public.organizations on delete cascade,
  metadata jsonb,
  read boolean not null default false,
  -- When it happened, by the officer's phone. `timestamp` is when it arrived, perhaps hours later.
  occurred_at timestamptz,
  "timestamp" timestamptz not null default now(),
  -- The administrator who has taken it on. Without keys: the answer outlives the person.
  answered_at timestamptz,
  answered_by uuid,
  answered_by_name text,
  -- When its answer was taken back.
  reopened_at timestamptz
);
create index on public.admin_alerts (organization_id, "timestamp" desc);
create index on public.admin_alerts (organization_id, answered_at desc);
create index on public.admin_alerts (officer_id, "timestamp");

alter table public.admin_alerts enable row level security;
create policy "Officers read their alerts, administrators all" on public.admin_alerts for select to authenticated
  using (
    (officer_id = (select app.uid()) and organization_id is not distinct from (select app.org()))
    or organization_id = (select app.admin_org())
    or (select app.is_operator())
    -- One that is being raised right now: a call that may come twice reads its row.
    or (officer_id = (select auth.uid()) and "timestamp" = now())
  );
create policy "Officers raise alerts, administrators for their people" on public.admin_alerts
  for insert to authenticated
  with check (
    (officer_id = (select auth.uid()) and coalesce(occurred_at, now()) <= (select app.records_until()))
    or (organization_id = (select app.admin_org()) and (officer_id is null or app.in_org(officer_id::text)))
  );

create trigger cap_times before insert on public.admin_alerts
  for each row execute function app.cap_times('timestamp', 'occurred_at');
create trigger keep_columns before insert on public.admin_alerts
  for each row execute function app.keep_columns('answered_at', 'answered_by', 'answered_by_name', 'reopened_at');
create trigger fill_organization before insert on public.admin_alerts
  for each row execute function app.fill_organization('officer_id');

-- What waited on a phone alerts the agency of its shift. A phone may not know yet that its officer has changed the agency: a
-- call for help must not be refused for that. Nor may it know that its officer has gone on to another site with another phone:
-- help goes to where the running watch is.
create function app.follow_calling_officer() returns trigger
language plpgsql set search_path = ''
as $$
declare
  shift constant text := new.metadata ->> 'shiftId';
  moment constant timestamptz := coalesce(new.occurred_at, now());
  running public.shifts;
  place constant text := ' at ' || (new.metadata ->> 'siteName');
begin
  new.organization_id := app.agency_of(
    new.officer_id, case when pg_input_is_valid(shift, 'uuid') then shift::uuid end, moment
  );
  if new.metadata ? 'incidentId' then
    select * into running from public.shifts s
    where s.user_id = new.officer_id and s.start_time <= moment and coalesce(s.end_time, 'infinity') > moment
    order by s.start_time desc limit 1;
    if running.site_id::text <> new.metadata ->> 'siteId' and running.site_name <> '' and position(place in new.details) > 0 then
      -- The distance was that from the other site.
      new.details := regexp_replace(
        overlay(new.details placing ' at ' || running.site_name from position(place in new.details) for length(place)),
        ' \(phone [0-9.]+km away, at [^)]+\)', ''
      );
      new.metadata := new.metadata || jsonb_build_object('siteId', running.site_id, 'siteName', running.site_name);
    end if;
  end if;
  return new;
end
$$;
create trigger follow_calling_officer before insert on public.admin_alerts
  for each row when (new.officer_id = auth.uid()) execute function app.follow_calling_officer();

-- The cards of missed rounds, of ends elsewhere and of searches pass: the office's feed tells whoever was not at the desk, or
-- is asked the next day, once for all checkpoints of a round.
create function app.tell_in_feed() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  -- When its line returns, a phone tells the missed rounds of a whole night at once. A silence is told when it is noticed.
  happened_at constant timestamptz := case when new.type <> 'GUARD_UNRESPONSIVE' then new.occurred_at end;
begin
  insert into public.shift_events (id, shift_id, organization_id, event_type, content, metadata)
  select md5(concat(new.type, s.id, date_bin('30 minutes', coalesce(happened_at, now()), timestamptz 'epoch')))::uuid,
    s.id, new.organization_id, 'ALERT', new.details, jsonb_strip_nulls(jsonb_build_object(
      'siteName', new.metadata -> 'siteName',
      'recordedAt', round(extract(epoch from happened_at) * 1000)
    ))
  from public.shifts s where s.user_id = new.officer_id and s.organization_id = new.organization_id
  order by s.start_time desc limit 1
  on conflict (id) do nothing;
  return null;
end
$$;
create trigger tell_in_feed after insert on public.admin_alerts
  for each row when (
    new.type in ('MISSED_SCAN', 'SHIFT_ENDED_OFF_SITE', 'GUARD_UNRESPONSIVE', 'GUARD_HEARD_AGAIN')
  ) execute function app.tell_in_feed();

-- Until an administrator has looked at the card, its officer cannot begin a patrol, and a post may stay empty. Whoever joins
-- may bring one that nobody has looked at elsewhere.
create function app.ask_for_card_review() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  if tg_op = 'INSERT'
    or (old.validation_status, old.organization_id) is distinct from (new.validation_status, new.organization_id)
  then
    insert into public.admin_alerts (type, officer_id, organization_id, details, metadata)
    select 'CREDENTIAL_REVIEW', p.id, p.organization_id,
      coalesce(nullif(p.name, ''), 'An officer') || '''s guard card waits for your approval. Until then the officer cannot start a patrol.',
      jsonb_build_object('actionUrl', '/dashboard/personnel/' || p.id)
    from public.profiles p where p.id = new.user_id and p.organization_id is not null;
  end if;
  return null;
end
$$;
create trigger ask_for_review after insert or update on public.guard_cards
  for each row when (new.validation_status = 'pending_review' and new.user_id = auth.uid())
  execute function app.ask_for_card_review();

-- A phone without a network does not know that the office has ended its watch, and goes on missing rounds. Whoever has changed
-- agency since does not see that watch.
create function app.drop_idle_warning() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  missed_at constant timestamptz := coalesce(new.occurred_at, now());
begin
  return case when missed_at > (
    -- As it was put right, perhaps.
    select coalesce(t.end_time, s.end_time) from public.shifts s left join public.time_logs t on t.shift_id = s.id
    where s.user_id = new.officer_id and s.start_time <= missed_at
    order by s.start_time desc limit 1
  ) then null else new end;
end
$$;
create trigger drop_idle_warning before insert on public.admin_alerts
  for each row when (new.type = 'MISSED_SCAN') execute function app.drop_idle_warning();

-- Dashboards that were cut off read by this time what they missed, and phones' clocks are wrong by hours.
create function app.stamp_alert() returns trigger
language plpgsql set search_path = ''
as $$
begin
  new."timestamp" := now();
  return new;
end
$$;
create trigger stamp_alert before insert on public.admin_alerts
  for each row when (current_user = 'authenticated') execute function app.stamp_alert();

-- One administrator answers for all. The first answer stays; whoever comes later reads whose it was. Null for an alert
-- that is gone.
create function public.answer_alert(p_alert_id uuid) returns public.admin_alerts
language plpgsql security definer set search_path = ''
as $$
declare
  alert public.admin_alerts;
begin
  perform app.require(app.is_admin());
  update public.admin_alerts a
  set read = true, answered_at = now(), answered_by = p.id, answered_by_name = p.name
  from public.profiles p
  where a.organization_id = app.admin_org() and a.answered_at is null and p.id = app.uid() and (
    a.id = p_alert_id
    -- Who is safe is so whatever time the phone fell silent, and whatever the call was about that stands behind the search. A
    -- search that ended by itself stays as it was.
    or exists (
      select from public.admin_alerts told
      where told.id = p_alert_id and told.type = 'GUARD_UNRESPONSIVE' and told.officer_id = a.officer_id and (
        (a.type = 'EMERGENCY' and a."timestamp" <= told."timestamp")
        or (a.type = told.type and not exists (
          select from public.admin_alerts back where back.id = md5(concat('GUARD_HEARD_AGAIN', a.id))::uuid
        ))
      )
    )
  );
  select * into alert from public.admin_alerts a where a.id = p_alert_id and a.organization_id = app.admin_org();
  return alert;
end
$$;

-- The desk of an administrator who patrols may still be signed in: whoever answers a call there is not the caller.
create function app.name_answerer() returns trigger
language plpgsql set search_path = ''
as $$
begin
  new.answered_by_name := concat('Somebody at ', new.answered_by_name, '''s screen');
  return new;
end
$$;
create trigger name_answerer before update of answered_by on public.admin_alerts
  for each row when (new.answered_by = new.officer_id and new.answered_by_name <> '') execute function app.name_answerer();

-- Whoever has reviewed an incident has dealt with its alert, for all desks. A review of a call for help says that the officer
-- is safe, and ends the search.
create function app.answer_reviewed_alert() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.admin_alerts a
  set read = true, answered_at = now(), answered_by = auth.uid(), answered_by_name = new.metadata ->> 'reviewedByName'
  where a.answered_at is null and (
    a.id = new.id
    or (a.officer_id = new.user_id and a.type = 'GUARD_UNRESPONSIVE' and a.metadata ? 'hasCalled' and exists (
      select from public.admin_alerts call where call.id = new.id and call.type = 'EMERGENCY'
    ) and not exists (
      select from public.admin_alerts back where back.id = md5(concat('GUARD_HEARD_AGAIN', a.id))::uuid
    ) and not exists (
      -- The reviewed one may have been a mistake; this one has still to be looked into.
      select from public.admin_alerts later join public.log_entries e on e.id = later.id
      where later.officer_id = new.user_id and later.type = 'EMERGENCY' and e."timestamp" > new."timestamp"
        and not e.metadata @> '{"reviewed": true}'
    ))
  );
  return null;
end
$$;
create trigger answer_reviewed_alert after update on public.log_entries
  for each row when (new.type = 'INCIDENT' and new.metadata @> '{"reviewed": true}' and not old.metadata @> '{"reviewed": true}')
  execute function app.answer_reviewed_alert();

create function app.answer_card_review() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.admin_alerts a
  set read = true, answered_at = now(), answered_by = auth.uid(),
    answered_by_name = (select p.name from public.profiles p where p.id = auth.uid())
  where a.officer_id = new.user_id and a.type = 'CREDENTIAL_REVIEW' and a.answered_at is null;
  return null;
end
$$;
create trigger answer_review after update on public.guard_cards
  for each row when (old.validation_status = 'pending_review' and new.validation_status <> 'pending_review')
  execute function app.answer_card_review();

-- Whoever takes the review back, perhaps of the wrong incident, has dealt with nothing: all desks read of it again.
create function app.reopen_alert() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.admin_alerts a
  set read = false, answered_at = null, answered_by = null, answered_by_name = null, reopened_at = now()
  where a.id = new.id and a.type <> 'EMERGENCY' and a.answered_at is not null;
  return null;
end
$$;
create trigger reopen_alert after update on public.log_entries
  for each row when (new.type = 'INCIDENT' and old.metadata @> '{"reviewed": true}' and not new.metadata @> '{"reviewed": true}')
  execute function app.reopen_alert();

-- What an office screen does not know yet: alerts and answers since a time. At first, without one, all open calls for
-- help, the last hour, the rounds missed since these were last told, of the last day what no mail tells, and of the last week
-- severe incidents, silent phones and those heard again: whoever takes over the desk goes on where it was left. Answered ones,
-- too: their cards may still stand on a screen.
-- Calls stand first, missed checkpoints last, and of each officer the newest: no flood crowds anything out.
create function public.read_alerts(p_since timestamptz default null) returns setof public.admin_alerts
language sql stable set search_path = ''
as $$
  select a.* from public.admin_alerts a
  -- A phone without a line tells of a missed round when it may have been walked.
  cross join lateral coalesce(a.occurred_at, a."timestamp") missed_at
  where a.organization_id = (select app.admin_org())
    and (
      (a."timestamp" > coalesce(p_since, now() - interval '1 hour') and a.type <> 'MISSED_SCAN')
      or a.answered_at > p_since
      or a.reopened_at > coalesce(p_since, now() - interval '1 hour')
      or (p_since is null and a.type = 'EMERGENCY' and a.answered_at is null)
      -- Not of rounds that were walked since, nor of a watch that is over.
      or (a.type = 'MISSED_SCAN' and a."timestamp" > coalesce(p_since, now() - interval '4 hours') and exists (
        select from public.guards g
        where g.user_id = a.officer_id and g.status <> 'OFF_DUTY' and (g.shift_start_time > missed_at) is not true
      ) and not exists (
        -- Perhaps by a colleague whose phone had no line: a round is told once it is 90 minutes late.
        select from public.log_entries e
        where e.organization_id = a.organization_id and e.type = 'SCAN' and e."timestamp" > missed_at - interval '90 minutes'
          -- No watch lasts longer. Without a fixed time, the database would read the entries of years for each alert.
          and e."timestamp" > now() - interval '2 days'
          and e.metadata ->> 'checkpointId' = a.metadata ->> 'checkpointId'
      ) and not exists (
        -- An officer who has recorded nothing at all is named without a checkpoint, until the next word of any kind.
        select from public.log_entries e
        where (a.metadata ? 'checkpointId') is not true and e.user_id = a.officer_id and e."timestamp" > missed_at
          and e.organization_id = a.organization_id and (e.type <> 'SYSTEM' or e.metadata @> '{"isManualCheckIn": true}')
      ))
      or (p_since is null and a."timestamp" > now() - interval '1 day' and a.type = 'LOCATION_MISMATCH')
      -- An office may be closed over the holidays.
      or (p_since is null and a."timestamp" > now() - interval '7 days'
        and (a.metadata ? 'incidentId' or a.type in ('GUARD_UNRESPONSIVE', 'GUARD_HEARD_AGAIN')))
    )
    -- The last return of an officer ends all silences before it, also those that a desk has kept: they would take the room of a
    -- week's other alerts. After a call for help it has to be the return from that. Where a colleague has found the officer, the
    -- answer of the silence itself ends it.
    and not (a.type in ('GUARD_UNRESPONSIVE', 'GUARD_HEARD_AGAIN') and a."timestamp" > now() - interval '8 days' and exists (
      select from public.admin_alerts back
      where back.officer_id = a.officer_id and back.type = 'GUARD_HEARD_AGAIN' and back."timestamp" > a."timestamp"
        and back.answered_at is null and ((back.metadata ? 'hasCalled') is true or (a.metadata ? 'hasCalled') is not true)
    ))
  -- What waits for somebody is never left out for the silences and returns of a week.
  order by a.type = 'EMERGENCY' desc, (a.answered_at is null and a.metadata ?| array['incidentId', 'hasCalled']) is true desc,
    a.type = 'MISSED_SCAN',
    row_number() over (partition by a.officer_id, a.type = 'EMERGENCY', a.type = 'MISSED_SCAN' order by a."timestamp" desc),
    a."timestamp" desc
  limit 300
$$;

revoke execute on function public.answer_alert, public.read_alerts from public, anon;

-- Personal records kept by other systems of the agency; the app counts them before it deletes a person.
create table public.guard_activity_alerts (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references public.profiles on delete cascade,
  organization_id uuid references public.organizations on delete cascade,
  created_at timestamptz not null default now()
);
create table public.emergency_alerts (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references public.profiles on delete cascade,
  organization_id uuid references public.organizations on delete cascade,
  created_at timestamptz not null default now()
);
create table public.guard_training_records (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references public.profiles on delete cascade,
  organization_id uuid references public.organizations on delete cascade,
  created_at timestamptz not null default now()
);

do $$
declare
  name text;
begin
  foreach name in array array['guard_activity_alerts', 'emergency_alerts', 'guard_training_records'] loop
    execute format('alter table public.%I enable row level security', name);
    execute format(
      'create policy "Officers read their records, administrators all" on public.%I for select to authenticated
         using (user_id = (select app.uid()) or organization_id = (select app.admin_org())
           or (select app.is_operator()))', name);
    execute format(
      'create trigger fill_organization before insert on public.%I
         for each row execute function app.fill_organization(''user_id'')', name);
  end loop;
end
$$;
