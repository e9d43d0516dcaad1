-- Where an officer is right now, and the path walked.

create table public.guards (
  user_id uuid primary key,
  id uuid not null unique default gen_random_uuid(),
  organization_id uuid references public.organizations on delete cascade,
  status text not null default 'OFF_DUTY' check (status in ('OFF_DUTY', 'ON_PATROL', 'IDLE', 'INCIDENT')),
  shift_start_time timestamptz,
  -- The phone names it with its claim of the patrol; `open_shift` writes its row.
  shift_id uuid,
  site_id uuid,
  site_name text,
  battery_level double precision,
  current_location_lat double precision,
  current_location_lng double precision,
  current_location_timestamp timestamptz,
  updated_at timestamptz not null default now(),
  -- The API embeds `profiles:user_id(...)` and `sites:site_id(...)` by the names of these keys.
  constraint user_id foreign key (user_id) references public.profiles on delete cascade,
  constraint site_id foreign key (site_id) references public.sites on delete set null
);
create index on public.guards (organization_id, status);

alter table public.guards enable row level security;
create policy "Officers read their status, administrators all" on public.guards for select to authenticated
  using (
    user_id = (select app.uid()) or organization_id = (select app.admin_org()) or (select app.is_operator())
  );
create policy "Officers add their status" on public.guards for insert to authenticated
  with check (user_id = (select app.uid()));
create policy "Officers and administrators change the status" on public.guards for update to authenticated
  using (user_id = (select app.uid()) or organization_id = (select app.admin_org()));

create trigger follow_profile_organization before insert on public.guards
  for each row execute function app.follow_profile_organization();
-- A patrol that is silent for a day is closed, by this clock and not the phone's.
create trigger cap_times before insert on public.guards
  for each row execute function app.cap_times('updated_at');
create trigger keep_columns before update on public.guards
  for each row execute function app.keep_columns('user_id', 'id', 'organization_id', 'updated_at');
-- When the officer was last heard: what the office changes, or deletes, is no sign of life.
create trigger touch_updated_at before update on public.guards
  for each row when (old.user_id = auth.uid()) execute function app.touch_updated_at();

-- The office finds who is at a site by its name.
create function app.rename_site_of_guards() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.guards set site_name = new.name where site_id = new.id;
  return null;
end
$$;
create trigger rename_site_of_guards after update on public.sites
  for each row when (new.name <> old.name) execute function app.rename_site_of_guards();

create table public.guard_paths (
  id bigint generated always as identity primary key,
  guard_id uuid not null references public.guards (id) on delete cascade,
  location_lat double precision not null,
  location_lng double precision not null,
  "timestamp" timestamptz not null,
  user_id uuid,
  shift_id uuid,
  organization_id uuid references public.organizations on delete cascade,
  -- Phones send a buffer again when its answer was lost.
  unique (guard_id, "timestamp")
);
create index on public.guard_paths (user_id, "timestamp");
create index on public.guard_paths (shift_id, "timestamp");
-- The agency's settings count and delete old positions.
create index on public.guard_paths (organization_id, "timestamp");

alter table public.guard_paths enable row level security;
create policy "Officers read their path, administrators all" on public.guard_paths for select to authenticated
  using (
    user_id = (select app.uid()) or organization_id = (select app.admin_org()) or (select app.is_operator())
  );

create function app.copy_guard() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  select g.user_id, g.organization_id into new.user_id, new.organization_id
  from public.guards g where g.id = new.guard_id;
  return new;
end
$$;
create trigger copy_guard before insert on public.guard_paths
  for each row execute function app.copy_guard();

-- Jumps in the position that no officer can have walked or driven.
create table public.speed_anomalies (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references public.profiles on delete cascade,
  organization_id uuid references public.organizations on delete cascade,
  from_location_lat double precision,
  from_location_lng double precision,
  to_location_lat double precision,
  to_location_lng double precision,
  distance_meters double precision,
  time_seconds double precision,
  speed_mps double precision,
  speed_kmh double precision,
  anomaly_type text,
  "timestamp" timestamptz not null default now()
);

alter table public.speed_anomalies enable row level security;
create policy "Operators read speed anomalies" on public.speed_anomalies for select to authenticated
  using ((select app.is_operator()));
create policy "Officers add their speed anomalies" on public.speed_anomalies for insert to authenticated
  with check (user_id = (select auth.uid()) and "timestamp" <= (select app.records_until()));

create function app.follow_shift() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  new.organization_id := app.agency_of(new.user_id, null, new."timestamp");
  return new;
end
$$;
create trigger follow_shift before insert on public.speed_anomalies
  for each row execute function app.follow_shift();

-- Written by log_geofence_event() alone.
create table public.geofence_events (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references public.profiles on delete cascade,
  organization_id uuid references public.organizations on delete cascade,
  site_id uuid,
  event_type text not null check (event_type in ('ARRIVAL', 'DEPARTURE', 'OFF_SITE_ALERT', 'RETURN')),
  location_lat double precision not null,
  location_lng double precision not null,
  accuracy double precision,
  distance_from_site double precision,
  "timestamp" timestamptz not null default now(),
  -- A phone that missed the answer reports the same event again.
  unique (user_id, event_type, "timestamp")
);
alter table public.geofence_events enable row level security;

create trigger follow_shift before insert on public.geofence_events
  for each row execute function app.follow_shift();
