create table public.shifts (
  id uuid primary key default gen_random_uuid(),
  organization_id uuid references public.organizations on delete cascade,
  user_id uuid not null,
  profile_ref uuid,
  -- As it was then: whoever leaves has another agency's profile, or none.
  officer_name text,
  site_id uuid,
  -- The same, also after the site is deleted: reports written later still belong to it.
  original_site_id uuid,
  -- The site as it was when the shift began: whatever the office renames, moves or deletes later changes no document of
  -- this shift.
  site_name text,
  site_address text,
  site_location_lat double precision,
  site_location_lng double precision,
  client_id uuid,
  client_name text,
  timezone text,
  -- Those that were there all along, each with `id`, `name`, `type`, `location_lat`, `location_lng` and
  -- `required_cadence_min`.
  checkpoints jsonb not null default '[]',
  status text not null default 'ACTIVE' check (status in ('ACTIVE', 'COMPLETED', 'LOCKED')),
  start_time timestamptz not null,
  end_time timestamptz,
  -- Neither its officer nor the office has ended it.
  is_auto_ended boolean,
  -- When it ended, nothing was heard of its phone, which may bring more.
  is_unheard boolean,
  override_until timestamptz,
  conversation_id text,
  soft_limit_minutes integer,
  hard_limit_minutes integer,
  locked_at timestamptz,
  locked_reason text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  constraint user_id foreign key (profile_ref) references public.profiles on delete set null,
  constraint site_id foreign key (site_id) references public.sites on delete set null
);
create index on public.shifts (user_id, start_time desc);
create index on public.shifts (organization_id, start_time);
create index on public.shifts (profile_ref);
-- Every few minutes a job looks for those that last too long, of all agencies.
create index on public.shifts (start_time) where status = 'ACTIVE';

alter table public.shifts enable row level security;
create policy "Officers read their shifts, administrators all" on public.shifts for select to authenticated
  using (
    (user_id = (select app.uid()) and organization_id is not distinct from (select app.org()))
    or organization_id = (select app.admin_org())
    or (select app.is_operator())
  );
create policy "Officers start shifts" on public.shifts for insert to authenticated
  with check (
    user_id = (select app.uid())
    and organization_id is not distinct from (select app.org())
    -- The server's word: a later time would keep the shift deletable, an earlier one is paid as hours worked.
    and created_at = now()
    -- The limits are the server's.
    and soft_limit_minutes is null
    and hard_limit_minutes is null
  );
create policy "Officers change their shifts" on public.shifts for update to authenticated
  using (user_id = (select app.uid()) and organization_id is not distinct from (select app.org()));
-- What an officer has done, unlike talk and what the app notes by itself.
create function app.is_deed(type text, metadata jsonb) returns boolean
language sql immutable set search_path = ''
as $$
  select type not in ('SYSTEM', 'CHAT')
    or coalesce(metadata ? 'isManualCheckIn' or metadata ->> 'action' = 'PATROL_WALK_START', false)
$$;

-- Whether a shift holds more than its own begin and end. Deleting it would take its incidents along, and let its hours be
-- handed in once more. What was recorded without a network leaves an entry and no event.
create function app.has_records(shift uuid) returns boolean
language plpgsql stable security definer set search_path = ''
as $$
begin
  return exists (select from public.time_logs t where t.shift_id = shift) or exists (
    select from public.shift_events e where e.shift_id = shift and e.event_type not in ('SHIFT_START', 'SHIFT_END')
  ) or exists (
    select from public.log_entries e
    where e.shift_id = shift and app.is_deed(e.type, e.metadata)
  );
end
$$;
create policy "Officers take back a start that failed" on public.shifts for delete to authenticated
  using (
    user_id = (select app.uid())
    and organization_id is not distinct from (select app.org())
    and created_at > now() - interval '10 minutes'
    and not app.has_records(id)
  );

-- An officer ends or extends the own shift; limits and locks are the server's. The extension is also the way out of a
-- lock.
create function app.protect_shift() returns trigger
language plpgsql set search_path = ''
as $$
begin
  if current_user = 'authenticated' then
    if old.status = 'COMPLETED' then
      return old;
    elsif new.status <> 'COMPLETED' then
      new.status := old.status;
    end if;
  end if;
  -- On a phone whose clock runs hours behind, an extension would be over at once: its length counts.
  if new.override_until is distinct from old.override_until and new.updated_at <> old.updated_at then
    new.override_until := greatest(new.override_until, now() + (new.override_until - new.updated_at));
  end if;
  if new.status = 'LOCKED'
    and new.override_until > greatest(old.override_until, now()) then
    new.status := 'ACTIVE';
    new.locked_at := null;
    new.locked_reason := null;
  end if;
  return new;
end
$$;
-- Whether an officer's record still belongs to work under way: half an hour after the end of its shift, what an officer
-- has recorded and reported is the agency's. A shift that is begun later opens nothing of before.
create function app.is_open(happened timestamptz, recorded timestamptz, officer uuid = auth.uid()) returns boolean
language plpgsql stable security definer set search_path = ''
as $$
declare
  deadline constant timestamptz := now() - interval '30 minutes';
begin
  return least(happened, recorded) > deadline or exists (
    select from public.shifts s
    where s.user_id = officer and s.start_time <= happened and s.created_at <= recorded
      and (s.status <> 'COMPLETED' or s.end_time > deadline)
      -- No shift lasts so long: one that is never ended would keep everything open for good.
      and s.created_at > now() - interval '2 days'
  );
end
$$;

create trigger cap_times before insert or update on public.shifts
  for each row execute function app.cap_times('end_time');
create trigger fill_organization before insert on public.shifts
  for each row execute function app.fill_organization('user_id');
create trigger fill_profile_ref before insert on public.shifts
  for each row execute function app.fill_profile_ref('user_id');
create function app.name_officer() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  new.officer_name := (select p.name from public.profiles p where p.id = new.user_id);
  return new;
end
$$;
create trigger name_officer before insert on public.shifts
  for each row execute function app.name_officer();
create trigger keep_columns before update on public.shifts
  for each row execute function app.keep_columns(
    'organization_id', 'user_id', 'profile_ref', 'officer_name', 'original_site_id',
    'site_name', 'site_address', 'site_location_lat', 'site_location_lng',
    'client_id', 'client_name', 'timezone', 'checkpoints', 'start_time', 'created_at',
    'soft_limit_minutes', 'hard_limit_minutes', 'locked_at', 'locked_reason', 'is_auto_ended', 'is_unheard'
  );
create trigger protect_shift before update on public.shifts
  for each row execute function app.protect_shift();
create trigger touch_updated_at before update on public.shifts
  for each row execute function app.touch_updated_at();

create function app.copy_site() returns trigger
language plpgsql set search_path = ''
as $$
declare
  site public.sites;
begin
  select * into site from public.sites s where s.id = new.site_id and s.organization_id = new.organization_id;
  new.site_id := site.id;
  new.original_site_id := site.id;
  -- A shift may be recorded after its site has changed or gone: then its report still tells these. Nobody else's word
  -- counts.
  if current_user = 'authenticated' then
    new.site_name := null;
    new.site_address := null;
    new.client_name := null;
  end if;
  new.site_name := coalesce(new.site_name, site.name);
  new.site_address := coalesce(new.site_address, site.address);
  new.site_location_lat := site.location_lat;
  new.site_location_lng := site.location_lng;
  new.client_name := coalesce(new.client_name, site.client_name);
  new.client_id := case when new.client_name = site.client_name then site.client_id end;
  new.timezone := site.timezone;
  new.checkpoints := (
    select coalesce(jsonb_agg(jsonb_build_object(
      'id', c.id, 'name', c.name, 'type', c.type, 'location_lat', c.location_lat, 'location_lng', c.location_lng,
      'required_cadence_min', c.required_cadence_min
    ) order by c.name), '[]')
    from public.checkpoints c where c.site_id = site.id and c.created_at <= new.start_time
  );
  return new;
end
$$;
-- Triggers run in the order of their names: by now the organisation is known.
create trigger fill_site before insert on public.shifts
  for each row execute function app.copy_site();

-- Nobody missed a checkpoint that the office has taken away meanwhile.
create function app.drop_lost_checkpoints() returns trigger
language plpgsql set search_path = ''
as $$
begin
  new.checkpoints := (
    select coalesce(jsonb_agg(kept.value order by kept.place), '[]')
    from jsonb_array_elements(new.checkpoints) with ordinality kept(value, place)
    where exists (select from public.checkpoints c where c.id = (kept.value ->> 'id')::uuid)
  );
  return new;
end
$$;
create trigger lose_checkpoints before update of status on public.shifts
  for each row when (new.status = 'COMPLETED' and old.status <> 'COMPLETED' and new.site_id is not null)
  execute function app.drop_lost_checkpoints();

-- A watch under way goes on by the new interval: of its whole length, nobody can say whether the rounds were in time.
create function app.change_cadence() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.shifts s set checkpoints = (
    select jsonb_agg(kept.value || case when kept.value ->> 'id' = new.id::text
      then jsonb_build_object('required_cadence_min', new.required_cadence_min, 'has_new_cadence', true) else '{}'
    end order by kept.place)
    from jsonb_array_elements(s.checkpoints) with ordinality kept(value, place)
  )
  where s.organization_id = new.organization_id and s.start_time > now() - interval '2 days'
    and s.site_id = new.site_id and s.status <> 'COMPLETED' and s.checkpoints <> '[]';
  return null;
end
$$;
create trigger change_cadence after update on public.checkpoints
  for each row when (new.required_cadence_min is distinct from old.required_cadence_min)
  execute function app.change_cadence();

-- Day and time of a moment of this shift, where it was worked.
create function app.shift_clock(shift uuid, moment timestamptz) returns timestamp
language plpgsql stable security definer set search_path = ''
as $$
begin
  return (select moment at time zone s.timezone from public.shifts s where s.id = shift);
exception when invalid_parameter_value then
  return null;
end
$$;

-- A patrol and its shift begin in one step: neither is ever without the other. The phone makes the id, since everything
-- that it records from then on names it.
alter table public.guards add foreign key (shift_id) references public.shifts on delete set null;
create function app.open_shift() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  shift public.shifts;
begin
  if new.status = 'OFF_DUTY' then
    new.shift_id := null;
  else
    if new.user_id = auth.uid() and (new.shift_id is null or new.shift_id is distinct from old.shift_id) then
      -- Older apps name none.
      new.shift_id := coalesce(new.shift_id, gen_random_uuid());
      insert into public.shifts (id, user_id, organization_id, site_id, start_time, conversation_id)
      values (
        new.shift_id, new.user_id, new.organization_id, new.site_id, coalesce(new.shift_start_time, now()),
        concat('guard-', new.user_id, '-', round(extract(epoch from new.shift_start_time) * 1000))
      )
      on conflict (id) do nothing;
    end if;
    select * into shift from public.shifts s
    where s.id = new.shift_id and s.user_id = new.user_id and s.status <> 'COMPLETED';
    new.shift_id := shift.id;
    -- The card must have counted at the shift's own start: what becomes of it later stops no patrol, nor one that is told late.
    if new.user_id = auth.uid() and new.status in ('ON_PATROL', 'INCIDENT')
      and (old.status in ('ON_PATROL', 'INCIDENT') and old.shift_id = new.shift_id) is not true
      and not app.could_patrol(new.user_id, coalesce(shift.start_time, now()), shift.timezone)
    then
      raise exception 'You need a valid Guard Card to start a patrol. Yours is missing, under review, rejected or expired.';
    end if;
  end if;
  return new;
end
$$;
-- Triggers run in the order of their names: by now the organisation is known.
create trigger open_shift before insert or update of status, shift_id on public.guards
  for each row execute function app.open_shift();

-- A start that is taken back leaves neither; and a phone that closes its forgotten shift may be heard again at that moment,
-- which would keep the patrol open, and the officer from the next one.
create function app.end_patrol_of_shift() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.guards set status = 'OFF_DUTY', shift_start_time = null, site_id = null, site_name = null
  where shift_id = old.id;
  return old;
end
$$;
create trigger end_patrol before delete on public.shifts
  for each row execute function app.end_patrol_of_shift();
create trigger end_patrol_of_completed after update of status on public.shifts
  for each row when (new.status = 'COMPLETED' and old.status <> 'COMPLETED')
  execute function app.end_patrol_of_shift();

-- The shift in which an officer has recorded something. The phone names it; what names none, from an older app, belongs to
-- the latest shift begun by then, unless that ended before and in an agency since left. What names a shift which is not the
-- officer's, or was taken back, belongs to none.
create function app.shift_of(
  officer uuid, named uuid, recorded timestamptz, out id uuid, out organization_id uuid
)
language plpgsql stable security definer set search_path = ''
as $$
begin
  select s.id, s.organization_id into id, organization_id
  from public.shifts s left join public.profiles p on p.id = s.user_id
  where s.user_id = officer
    and case when named is null
      then s.start_time <= recorded
        and (s.organization_id is not distinct from p.organization_id or recorded <= s.end_time)
      else s.id = named end
  order by s.start_time desc limit 1;
end
$$;

-- Whose records it belongs to: those of the shift's agency, else of the officer's own.
create function app.agency_of(officer uuid, shift uuid, recorded timestamptz) returns uuid
language sql stable security definer set search_path = ''
as $$
  select coalesce(
    (select s.organization_id from app.shift_of(officer, shift, recorded) s),
    (select p.organization_id from public.profiles p where p.id = officer)
  )
$$;

-- before insert: with its shift a position or timeline entry finds its agency. There arrives what waited on the phone of
-- somebody who has left since.
create function app.find_shift() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  shift constant record := app.shift_of(new.user_id, new.shift_id, new."timestamp");
begin
  new.shift_id := shift.id;
  if shift.id is not null then
    new.organization_id := shift.organization_id;
  end if;
  return new;
end
$$;
alter table public.guard_paths add foreign key (shift_id) references public.shifts on delete set null;
-- Triggers run in the order of their names: by now the officer is known.
create trigger find_shift before insert on public.guard_paths
  for each row execute function app.find_shift();

-- Adds to the caller's path. Positions that are known already change nothing.
create function public.record_path(p_points jsonb) returns void
language plpgsql security definer set search_path = ''
as $$
declare
  until constant timestamptz := app.records_until();
  guard constant uuid := (select g.id from public.guards g where g.user_id = auth.uid());
begin
  -- On a shared phone, a repeated request may find the next person signed in.
  perform app.require(until is not null and guard is not null and not exists (
    select from jsonb_to_recordset(p_points) as p (shift_id uuid)
    join public.shifts s on s.id = p.shift_id and s.user_id <> auth.uid()
  ));
  insert into public.guard_paths (guard_id, shift_id, location_lat, location_lng, "timestamp")
  select guard, p.shift_id, p.lat, p.lng, p."timestamp"
  from jsonb_to_recordset(p_points)
    as p (shift_id uuid, lat double precision, lng double precision, "timestamp" timestamptz)
  where p."timestamp" <= until
  on conflict do nothing;
end
$$;
revoke execute on function public.record_path from public, anon;

create table public.shift_events (
  id uuid primary key default gen_random_uuid(),
  shift_id uuid not null references public.shifts on delete cascade,
  organization_id uuid not null references public.organizations on delete cascade,
  event_type text not null,
  content text,
  location_lat double precision,
  location_lng double precision,
  metadata jsonb not null default '{}',
  "timestamp" timestamptz not null default now()
);
create index on public.shift_events (organization_id, event_type, "timestamp" desc);
create index on public.shift_events (organization_id, "timestamp" desc);
create index on public.shift_events (shift_id, "timestamp");

alter table public.shift_events enable row level security;
create policy "Officers read their shifts' events, administrators all" on public.shift_events
  for select to authenticated
  using (
    organization_id = (select app.admin_org())
    or (select app.is_operator())
    or exists (select from public.shifts s where s.id = shift_id and s.user_id = (select app.uid()))
  );
create policy "Officers add events to their shifts" on public.shift_events for insert to authenticated
  with check (
    exists (
      select from public.shifts s
      where s.id = shift_id and s.user_id = (select app.uid()) and s.organization_id = shift_events.organization_id
        and s.organization_id = (select app.org())
    )
    -- When it was recorded is the server's word, the review of an incident the administrators'.
    and "timestamp" = now()
    and not metadata ? 'reviewed'
  );
create policy "Administrators review and correct events" on public.shift_events for update to authenticated
  using (organization_id = (select app.admin_org()));

create function app.fill_shift_organization() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  entry constant text := new.metadata ->> 'originalLogId';
begin
  -- The entry of the same action may have found a later shift than the phone names.
  new.shift_id := coalesce((
    select e.shift_id from public.log_entries e join public.shifts s on s.id = new.shift_id and s.user_id = e.user_id
    where e.id = case when pg_input_is_valid(entry, 'uuid') then entry::uuid end
  ), new.shift_id);
  new.organization_id := coalesce(
    new.organization_id,
    (select s.organization_id from public.shifts s where s.id = new.shift_id)
  );
  return new;
end
$$;
create trigger fill_organization before insert on public.shift_events
  for each row execute function app.fill_shift_organization();
create trigger keep_columns before update on public.shift_events
  for each row execute function app.keep_columns('shift_id', 'organization_id');

create table public.time_logs (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null,
  organization_id uuid references public.organizations on delete cascade,
  date date not null,
  -- As it was recorded. Reports by mail go by it: a corrected date would move the hours into a week that was told before.
  first_date date not null,
  -- The payrolls whose mails have told them, and go on with what becomes of them.
  told_by uuid[] not null default '{}',
  start_time timestamptz not null,
  end_time timestamptz,
  -- Phone and server may both write down the end of one shift.
  shift_id uuid unique references public.shifts on delete set null,
  status text not null default 'PENDING' check (status in ('PENDING', 'APPROVED', 'ADJUSTED')),
  -- What is to be paid, also while the rest waits for approval.
  approved_hours double precision not null default 0,
  -- What was paid by a mail and changes afterwards must be made up for by the next one: the times, `status` and
  -- `approved_hours` as they were until each change.
  earlier_times jsonb not null default '[]',
  metadata jsonb,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.time_logs (user_id, date desc);
create index on public.time_logs (organization_id, date desc);
create index on public.time_logs (organization_id, first_date);

alter table public.time_logs enable row level security;
create policy "Officers read their hours, administrators all" on public.time_logs for select to authenticated
  using (
    user_id = (select app.uid()) or organization_id = (select app.admin_org()) or (select app.is_operator())
  );
create policy "Officers hand in hours" on public.time_logs for insert to authenticated
  with check (
    user_id = (select app.uid())
    -- `fill_shift` has found or made an own one, with its agency.
    and (shift_id is not null or organization_id is not distinct from (select app.org()))
    and status = 'PENDING'
    and metadata is null
    and earlier_times = '[]'
  );
create policy "Administrators approve and correct hours" on public.time_logs for update to authenticated
  using (organization_id = (select app.admin_org()));

-- Whatever decides about an officer's hours takes turns: report, hours and the end of the patrol may arrive at once. Taken
-- before any row is locked, or two of them would wait for each other.
create function app.take_turn(officer uuid) returns void
language sql set search_path = ''
as $$ select pg_advisory_xact_lock(hashtextextended(officer::text, 0)) $$;
create function app.take_own_turn() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  perform app.take_turn(auth.uid());
  return null;
end
$$;
create trigger take_turn before update of status on public.guards
  for each statement execute function app.take_own_turn();

-- before insert, (user, start and end column): hours and reports belong to the shift that they name, or that began with
-- them, and to its agency. Where it could not be recorded when it began, it is now, and takes along what belongs to it.
create function app.fill_shift() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  sent constant jsonb := to_jsonb(new);
  officer constant uuid := sent ->> tg_argv[0];
  started constant timestamptz := coalesce(sent ->> 'original_shift_start_time', sent ->> tg_argv[1]);
  ended constant timestamptz := sent ->> tg_argv[2];
  shift record;
begin
  -- The second waits here until it sees the shift of the first.
  perform app.take_turn(officer);
  select s.id, s.organization_id into shift from public.shifts s
  where s.user_id = officer and (s.id = new.shift_id or s.start_time = started)
  order by s.id is not distinct from new.shift_id desc limit 1;
  if not found and started is not null then
    -- Which agency it was worked for is not the phone's to say.
    if auth.uid() is not null then
      new.organization_id := (select p.organization_id from public.profiles p where p.id = officer);
    end if;
    insert into public.shifts (
      user_id, organization_id, site_id, site_name, site_address, client_name, status, start_time, end_time
    )
    values (
      officer, new.organization_id, (sent ->> 'site_id')::uuid, sent ->> 'site_name', sent ->> 'site_address',
      sent ->> 'client_name', 'COMPLETED', started, least(coalesce(ended, started), now())
    )
    returning id, organization_id into shift;
    update public.log_entries set shift_id = shift.id
    where user_id = officer and "timestamp" >= started and "timestamp" < app.next_start(officer, started);
    update public.guard_paths set shift_id = shift.id
    where user_id = officer and "timestamp" >= started and "timestamp" < app.next_start(officer, started);
  end if;
  new.shift_id := shift.id;
  if shift.id is not null then
    new.organization_id := shift.organization_id;
  end if;
  return new;
end
$$;

create function app.next_start(officer uuid, started timestamptz) returns timestamptz
language sql stable set search_path = ''
as $$
  select coalesce(min(s.start_time), 'infinity') from public.shifts s where s.user_id = officer and s.start_time > started
$$;

-- Whoever corrects a start, or hands in hours, may sit in another time zone: their day is that of the site.
create function app.date_hours_at_site() returns trigger
language plpgsql set search_path = ''
as $$
begin
  new.date := coalesce(app.shift_clock(new.shift_id, new.start_time), new.date);
  return new;
end
$$;
create trigger cap_times before insert on public.time_logs
  for each row execute function app.cap_times('end_time', 'date');
create trigger fill_organization before insert on public.time_logs
  for each row execute function app.fill_organization('user_id');
create trigger fill_shift before insert on public.time_logs
  for each row execute function app.fill_shift('user_id', 'start_time', 'end_time');
create trigger keep_columns before update on public.time_logs
  for each row execute function app.keep_columns('user_id', 'organization_id', 'metadata', 'shift_id', 'first_date', 'told_by', 'earlier_times');
-- A late phone that adds hours to approved ones makes only the added ones wait. Once there are no more than were approved,
-- none is left to wait.
create function app.keep_approved_hours() returns trigger
language plpgsql set search_path = ''
as $$
declare
  worked constant double precision := greatest(extract(epoch from new.end_time - new.start_time) / 3600, 0);
  approved constant double precision := coalesce(old.approved_hours, 0);
begin
  if new.status = 'PENDING' and new.end_time < old.end_time and worked > 0 and worked <= approved then
    new.status := 'APPROVED';
  end if;
  new.approved_hours := case new.status when 'PENDING' then least(approved, worked) else worked end;
  return new;
end
$$;
create trigger keep_approved_hours before insert or update on public.time_logs
  for each row execute function app.keep_approved_hours();
-- Triggers run in the order of their names: by now the shift is known, and the hours of its report are taken.
create trigger tell_day before insert or update of start_time on public.time_logs
  for each row execute function app.date_hours_at_site();
create function app.keep_first_date() returns trigger
language plpgsql set search_path = ''
as $$
begin
  new.first_date := new.date;
  return new;
end
$$;
-- before update, (columns): remembers what they were until now.
create function app.note_earlier_times() returns trigger
language plpgsql set search_path = ''
as $$
begin
  new.earlier_times := old.earlier_times || (
    select jsonb_build_object('until', now()) || jsonb_object_agg(name, to_jsonb(old) -> name) from unnest(tg_argv) name
  );
  return new;
end
$$;
create trigger note_earlier_times before update on public.time_logs
  for each row when ((new.start_time, new.end_time, new.status) is distinct from (old.start_time, old.end_time, old.status))
  execute function app.note_earlier_times('start_time', 'end_time', 'status', 'approved_hours');
-- Whoever corrects hours sees those of one shift alone; the next one may still run. What overlapped before may still be put
-- right step by step.
create function app.refuse_double_hours() returns trigger
language plpgsql set search_path = ''
as $$
begin
  if exists (
    select from public.shifts s left join public.time_logs t on t.shift_id = s.id
    cross join lateral (
      values (coalesce(t.start_time, s.start_time), coalesce(t.end_time, now()))
    ) other (start_time, end_time)
    where s.user_id = new.user_id and s.id <> new.shift_id and (t.id is not null or s.status <> 'COMPLETED')
      and (other.start_time, other.end_time) overlaps (new.start_time, new.end_time)
      and ((other.start_time, other.end_time) overlaps (old.start_time, old.end_time)) is not true
  ) then
    raise exception 'These times run into another shift of this officer. Correct that one first.';
  end if;
  return new;
end
$$;
create trigger refuse_double_hours before update on public.time_logs
  for each row when (
    current_user = 'authenticated' and (new.start_time, new.end_time) is distinct from (old.start_time, old.end_time)
  )
  execute function app.refuse_double_hours();
create trigger tell_first_date before insert on public.time_logs
  for each row execute function app.keep_first_date();
create trigger touch_updated_at before update on public.time_logs
  for each row when (new.told_by = old.told_by) execute function app.touch_updated_at();
