create table public.clients (
  id uuid primary key default gen_random_uuid(),
  organization_id uuid not null references public.organizations on delete cascade,
  name text not null,
  industry text,
  contact_name text,
  contact_email text,
  contact_phone text,
  address text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.clients (organization_id, name);
-- Sites know their client by its name.
create unique index on public.clients (organization_id, lower(btrim(name)));

create table public.sites (
  id uuid primary key default gen_random_uuid(),
  organization_id uuid not null references public.organizations on delete cascade,
  name text not null,
  client_name text,
  client_id uuid references public.clients on delete set null,
  address text,
  location_lat double precision,
  location_lng double precision,
  location_timestamp timestamptz,
  contact_name text,
  contact_phone text,
  instructions text,
  patrol_scan_required boolean not null default false,
  is_indoor_site boolean not null default false,
  timezone text,
  expected_patrol_duration_min integer,
  geofence_radius double precision not null default 150 check (geofence_radius between 50 and 5000),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.sites (organization_id, name);

create table public.checkpoints (
  id uuid primary key default gen_random_uuid(),
  site_id uuid not null references public.sites on delete cascade,
  organization_id uuid references public.organizations on delete cascade,
  name text not null,
  type text not null default 'QR' check (type in ('QR', 'GPS', 'NFC')),
  location_lat double precision,
  location_lng double precision,
  location_timestamp timestamptz,
  last_scanned timestamptz,
  gps_verification_enabled boolean not null default false,
  required_cadence_min integer,
  nfc_tag_uid text,
  instructions text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.checkpoints (site_id, name);
create index on public.checkpoints (organization_id);

-- An operator who also works for an agency sees only that agency's sites and clients: screens list these unfiltered and
-- pick clients by name, so foreign ones would mix in.
create function app.is_free_operator() returns boolean
language plpgsql stable security definer set search_path = ''
as $$ begin return (select c.is_operator is true and c.organization_id is null from app.caller() c); end $$;

alter table public.clients enable row level security;
create policy "Administrators read clients" on public.clients for select to authenticated
  using (organization_id = (select app.admin_org()) or (select app.is_free_operator()));
create policy "Administrators add clients" on public.clients for insert to authenticated
  with check (organization_id = (select app.admin_org()));
create policy "Administrators change clients" on public.clients for update to authenticated
  using (organization_id = (select app.admin_org()));
create policy "Administrators delete clients" on public.clients for delete to authenticated
  using (organization_id = (select app.admin_org()));

alter table public.sites enable row level security;
create policy "Members read sites" on public.sites for select to authenticated
  using (organization_id = (select app.org()) or (select app.is_free_operator()));
create policy "Administrators add sites" on public.sites for insert to authenticated
  with check (organization_id = (select app.admin_org()));
create policy "Administrators change sites" on public.sites for update to authenticated
  using (organization_id = (select app.admin_org()));
create policy "Administrators delete sites" on public.sites for delete to authenticated
  using (organization_id = (select app.admin_org()));
-- Every entry that was recorded there loses its key to the site. Those of years take longer than a request usually may.
create function public.delete_site(p_site_id uuid) returns integer
language plpgsql set search_path = '' set statement_timeout = '2min'
as $$
declare
  deleted integer;
begin
  delete from public.sites s where s.id = p_site_id;
  get diagnostics deleted = row_count;
  return deleted;
end
$$;
revoke execute on function public.delete_site from public, anon;

alter table public.checkpoints enable row level security;
create policy "Members read checkpoints" on public.checkpoints for select to authenticated
  using (organization_id = (select app.org()) or (select app.is_free_operator()));
create policy "Administrators add checkpoints" on public.checkpoints for insert to authenticated
  with check (organization_id = (select app.admin_org()));
create policy "Members stamp scans, administrators change checkpoints" on public.checkpoints for update to authenticated
  using (organization_id = (select app.org()));
create policy "Administrators delete checkpoints" on public.checkpoints for delete to authenticated
  using (organization_id = (select app.admin_org()));

-- What lists show of a site: a large agency's instructions and checkpoints would outweigh all else that a start reads.
create view public.listed_sites with (security_invoker = true) as
select s.id, s.organization_id, s.name, s.client_name, s.address, s.location_lat, s.location_lng, s.patrol_scan_required,
  s.is_indoor_site, s.timezone, s.geofence_radius, s.updated_at,
  (select count(*)::integer from public.checkpoints c where c.site_id = s.id) as checkpoint_count
from public.sites s;

create trigger fill_organization before insert on public.clients
  for each row execute function app.fill_organization();
create trigger touch_updated_at before update on public.clients
  for each row execute function app.touch_updated_at();
create trigger fill_organization before insert on public.sites
  for each row execute function app.fill_organization();
create trigger touch_updated_at before update on public.sites
  for each row execute function app.touch_updated_at();

-- People choose a site's client by its name, which may change: its shifts and their reports keep the id.
create function app.link_client() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  new.client_id := (
    select c.id from public.clients c
    where c.organization_id = new.organization_id and lower(btrim(c.name)) = lower(btrim(new.client_name))
    order by c.created_at limit 1
  );
  return new;
end
$$;
-- Triggers run in the order of their names: by now the organisation is known.
create trigger link_client before insert or update of client_name on public.sites
  for each row execute function app.link_client();

-- Officers call at night whom their site names. Where that is the client's own contact, it stays so: with another person there,
-- and with another client.
create function app.follow_contact() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.sites s set contact_name = new.contact_name, contact_phone = new.contact_phone
  where s.client_id = new.id and lower(btrim(s.contact_name)) = lower(btrim(old.contact_name))
    -- With or without the country's code.
    and right(regexp_replace(s.contact_phone, '\D', '', 'g'), 10) = right(regexp_replace(old.contact_phone, '\D', '', 'g'), 10);
  return null;
end
$$;
create trigger follow_contact after update on public.clients
  for each row when (
    (new.contact_name, new.contact_phone) is distinct from (old.contact_name, old.contact_phone)
    and new.contact_name <> '' and new.contact_phone <> ''
  )
  execute function app.follow_contact();

create function app.take_contact() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  client public.clients;
begin
  select * into client from public.clients c
  where c.id = new.client_id and c.contact_name <> '' and c.contact_phone <> '' and exists (
    select from public.clients former
    where former.id = old.client_id and lower(btrim(former.contact_name)) = lower(btrim(new.contact_name))
  );
  if found then
    new.contact_name := client.contact_name;
    new.contact_phone := client.contact_phone;
  end if;
  return new;
end
$$;
-- After `link_client`.
create trigger take_contact before update of client_name on public.sites
  for each row when (new.client_id <> old.client_id and new.contact_name = old.contact_name)
  execute function app.take_contact();

create function app.follow_site_organization() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  new.organization_id := (select s.organization_id from public.sites s where s.id = new.site_id);
  return new;
end
$$;

-- Site forms save the whole checkpoint list with the scan times they once loaded, while officers keep scanning.
create function app.protect_checkpoint() returns trigger
language plpgsql set search_path = ''
as $$
declare
  sent public.checkpoints := new;
begin
  if current_user = 'authenticated' and not app.is_admin() then
    new := old;
    new.updated_at := sent.updated_at;
  end if;
  -- A phone whose clock runs ahead must not make the checkpoint look scanned for days, with no way back.
  new.last_scanned := greatest(
    old.last_scanned, case when sent.last_scanned > now() then now() else sent.last_scanned end
  );
  return new;
end
$$;
create trigger follow_site_organization before insert or update of site_id, organization_id on public.checkpoints
  for each row execute function app.follow_site_organization();
create trigger keep_columns before update on public.checkpoints
  for each row execute function app.keep_columns('id');
create trigger protect_checkpoint before update on public.checkpoints
  for each row execute function app.protect_checkpoint();
create trigger touch_updated_at before update on public.checkpoints
  for each row execute function app.touch_updated_at();

-- Screens learn of changed checkpoints through their site. now() stands still in a transaction: one change, one signal.
create function app.touch_site() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.sites set updated_at = now()
  where id = case tg_op when 'DELETE' then old.site_id else new.site_id end and updated_at <> now();
  return null;
end
$$;
create trigger touch_site after insert or delete on public.checkpoints
  for each row execute function app.touch_site();
create trigger touch_site_on_change after update on public.checkpoints
  for each row when (
    to_jsonb(new) - array['last_scanned', 'updated_at'] <> to_jsonb(old) - array['last_scanned', 'updated_at']
  )
  execute function app.touch_site();

-- Sites name their client: one change of the name reaches them all, or none.
create function app.rename_client_of_sites() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.sites set client_name = new.name
  where client_id = new.id;
  return null;
end
$$;
create trigger rename_client_of_sites after update on public.clients
  for each row when (new.name <> old.name) execute function app.rename_client_of_sites();
