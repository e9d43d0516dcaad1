create table public.admin_alerts (
  id uuid primary key default gen_random_uuid(),
  type text not null,
  details text not null,
  officer_id uuid references public.profiles on delete cascade,
  organization_id uuid references public.organizations on delete cascade,
  metadata jsonb,
  read boolean not null default false,
  "timestamp" timestamptz not null default now()
);
create index on public.admin_alerts (organization_id, "timestamp" desc);
create index on public.admin_alerts (officer_id);

alter table public.admin_alerts enable row level security;
create policy "Officers read their alerts, administrators all" on public.admin_alerts for select to authenticated
  using (
    officer_id = (select app.uid()) or organization_id = (select app.admin_org()) or (select app.is_operator())
  );
create policy "Officers raise alerts, administrators for their people" on public.admin_alerts
  for insert to authenticated
  with check (
    (officer_id = (select app.uid()) and organization_id is not distinct from (select app.org()))
    or (organization_id = (select app.admin_org()) and (officer_id is null or app.in_org(officer_id::text)))
  );

create trigger cap_times before insert on public.admin_alerts
  for each row execute function app.cap_times('timestamp');
create trigger fill_organization before insert on public.admin_alerts
  for each row execute function app.fill_organization('officer_id');

-- A phone may not know yet that its officer has changed the agency: a call for help must not be refused for that.
create function app.follow_calling_officer() returns trigger
language plpgsql set search_path = ''
as $$
begin
  new.organization_id := app.org();
  return new;
end
$$;
create trigger follow_calling_officer before insert on public.admin_alerts
  for each row when (new.officer_id = auth.uid()) execute function app.follow_calling_officer();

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
