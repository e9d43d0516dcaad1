-- Who is signed in where, who is invited, which devices take pushes.

create table public.user_sessions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null constraint user_sessions_user_id_fkey references public.profiles on delete cascade,
  organization_id uuid references public.organizations on delete cascade,
  device_type text,
  browser text,
  os text,
  user_agent text,
  is_active boolean not null default true,
  -- The limit of sessions spares the device that runs the officer's patrol.
  is_on_patrol boolean not null default false,
  last_active_at timestamptz not null default now(),
  expires_at timestamptz,
  -- When the agency's limit ends the sign-in, once that is near.
  sign_out_at timestamptz,
  created_at timestamptz not null default now(),
  ip_address text,
  location_city text,
  location_country text,
  force_logout_at timestamptz,
  force_logout_by uuid,
  force_logout_reason text,
  auth_session_id uuid
);
create index on public.user_sessions (user_id, is_active, created_at);
create index on public.user_sessions (organization_id, is_active, last_active_at);
create index on public.user_sessions (auth_session_id);

alter table public.user_sessions enable row level security;
create policy "People read their sessions, administrators all" on public.user_sessions for select to authenticated
  using (
    user_id = (select app.uid()) or organization_id = (select app.admin_org()) or (select app.is_operator())
  );
create policy "People add their sessions" on public.user_sessions for insert to authenticated
  with check (user_id = (select app.uid()) and organization_id is not distinct from (select app.org()));
create policy "People and administrators change sessions" on public.user_sessions for update to authenticated
  using (user_id = (select app.uid()) or organization_id = (select app.admin_org()));

-- Ties the row to the sign-in behind it. Nobody can name a sign-in here, or a forced logout could end a stranger's.
create function app.tie_to_sign_in() returns trigger
language plpgsql set search_path = ''
as $$
begin
  if current_user <> 'authenticated' then
    return new;
  end if;
  -- Whoever ends a session, perhaps that of one's own lost phone, does so from another sign-in.
  if new.user_id = auth.uid() and new.is_active then
    new.auth_session_id := auth.jwt() ->> 'session_id';
    -- The idle limit goes by this clock, and a phone's may be hours behind.
    new.last_active_at := now();
  else
    new.auth_session_id := old.auth_session_id;
    new.last_active_at := coalesce(old.last_active_at, now());
  end if;
  if tg_op = 'INSERT' then
    new.ip_address := app.request_ip();
    new.created_at := now();
    -- A new row gives the same sign-in no more time.
    new.sign_out_at := (
      select min(s.sign_out_at) from public.user_sessions s where s.auth_session_id = new.auth_session_id
    );
  end if;
  return new;
end
$$;
create trigger fill_organization before insert on public.user_sessions
  for each row execute function app.fill_organization('user_id');
create trigger keep_columns before update on public.user_sessions
  for each row execute function app.keep_columns('user_id', 'organization_id', 'ip_address', 'sign_out_at', 'created_at');
create trigger tie_to_sign_in before insert or update on public.user_sessions
  for each row execute function app.tie_to_sign_in();

-- A device has one row at a time, and none once its sign-in has ended, however that came about.
create function app.end_earlier_rows() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.user_sessions set is_active = false
  where auth_session_id = new.auth_session_id and id <> new.id and is_active;
  return null;
end
$$;
create trigger end_earlier_rows after insert on public.user_sessions
  for each row execute function app.end_earlier_rows();

create function app.end_session_rows() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.user_sessions set is_active = false where auth_session_id = old.id and is_active;
  -- A device gets the pushes of whoever is signed in there. A limit that ends the sign-in, with nobody behind it, silences
  -- no phone in a pocket: calls for help still reach it.
  update public.device_tokens d set active = false
  where d.user_id = old.user_id and d.auth_session_id = old.id and not exists (
    select from public.user_sessions s
    where s.auth_session_id = old.id and s.force_logout_at is not null and s.force_logout_by is null
  );
  -- From now on the row rules show the device nothing, which looks like an agency without people, shifts and alarms: the
  -- touched profile tells the open app to ask.
  update public.profiles set updated_at = now() where id = old.user_id;
  return null;
end
$$;
create trigger end_session_rows after delete on auth.sessions
  for each row execute function app.end_session_rows();

-- Only a forced logout ends the sign-in.
create function app.end_sign_in() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  delete from auth.sessions where id = new.auth_session_id and user_id = new.user_id;
  return null;
end
$$;
create trigger end_sign_in after update on public.user_sessions
  for each row when (new.force_logout_at is not null and new.force_logout_at is distinct from old.force_logout_at)
  execute function app.end_sign_in();

create table public.invitations (
  id uuid primary key default gen_random_uuid(),
  organization_id uuid not null references public.organizations on delete cascade,
  email text not null,
  name text not null,
  role text not null default 'GUARD' check (role in ('GUARD', 'ADMIN')),
  owner_id uuid,
  invited_by uuid references public.profiles on delete cascade,
  inviter_name text,
  token text not null unique default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  status text not null default 'pending' check (status in ('pending', 'accepted', 'expired', 'revoked')),
  expires_at timestamptz not null default now() + interval '7 days',
  created_at timestamptz not null default now(),
  accepted_at timestamptz,
  last_resent_at timestamptz,
  resent_count integer not null default 0
);
create index on public.invitations (organization_id, status, created_at);

alter table public.invitations enable row level security;
-- Inviting, resending and accepting are functions; the API only takes an invitation back.
revoke update on public.invitations from anon, authenticated;
grant update (status) on public.invitations to authenticated;
create policy "Administrators read invitations" on public.invitations for select to authenticated
  using (organization_id = (select app.admin_org()));
create policy "Administrators revoke invitations" on public.invitations for update to authenticated
  using (organization_id = (select app.admin_org())) with check (status = 'revoked');
create policy "Administrators delete invitations" on public.invitations for delete to authenticated
  using (organization_id = (select app.admin_org()));

create table public.device_tokens (
  user_id uuid references public.profiles on delete cascade,
  token text,
  platform text not null check (platform in ('android', 'ios', 'web')),
  organization_id uuid references public.organizations on delete cascade,
  active boolean not null default true,
  -- The sign-in on that device.
  auth_session_id uuid,
  updated_at timestamptz not null default now(),
  primary key (user_id, token)
);
create index on public.device_tokens (token);

alter table public.device_tokens enable row level security;
create policy "People read their devices" on public.device_tokens for select to authenticated
  using (user_id = (select app.uid()));
create policy "People add their devices" on public.device_tokens for insert to authenticated
  with check (user_id = (select app.uid()));
create policy "People change their devices" on public.device_tokens for update to authenticated
  using (user_id = (select app.uid()));

-- A shared phone takes pushes only for whoever signed in last.
create function app.release_device() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.device_tokens set active = false
  where token = new.token and user_id <> new.user_id and active;
  return null;
end
$$;
create function app.tie_device_to_sign_in() returns trigger
language plpgsql set search_path = ''
as $$
begin
  new.auth_session_id := auth.jwt() ->> 'session_id';
  return new;
end
$$;
create trigger tie_to_sign_in before insert or update on public.device_tokens
  for each row when (current_user = 'authenticated' and new.active) execute function app.tie_device_to_sign_in();
create trigger follow_profile_organization before insert on public.device_tokens
  for each row execute function app.follow_profile_organization();
create trigger keep_columns before update on public.device_tokens
  for each row execute function app.keep_columns('organization_id');
create trigger touch_updated_at before update on public.device_tokens
  for each row execute function app.touch_updated_at();
create trigger release_device after insert or update on public.device_tokens
  for each row when (new.active) execute function app.release_device();

-- Whoever invents phones must not keep an alarm from those of others: of too many, the newest count.
create function app.limit_devices() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  delete from public.device_tokens d using (
    select owned.user_id, owned.token, row_number() over (partition by owned.user_id order by owned.updated_at desc) as place
    from public.device_tokens owned where owned.user_id in (select added.user_id from added)
  ) ranked
  where d.user_id = ranked.user_id and d.token = ranked.token and ranked.place > 20;
  return null;
end
$$;
create trigger limit_devices after insert on public.device_tokens referencing new table as added
  for each statement execute function app.limit_devices();
