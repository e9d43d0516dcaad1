create table public.profiles (
  id uuid primary key references auth.users on delete cascade,
  name text,
  email text,
  phone text,
  role text not null default 'GUARD' check (role in ('GUARD', 'ADMIN', 'SUPER_ADMIN')),
  is_super_admin boolean not null default false,
  is_active boolean not null default true,
  avatar_url text,
  owner_id uuid,
  organization_id uuid references public.organizations,
  emergency_contact_name text,
  emergency_contact_phone text,
  emergency_contact_relation text,
  onboarding_status jsonb,
  settings jsonb,
  deactivated_at timestamptz,
  deactivated_by uuid,
  deactivation_reason text,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.profiles (organization_id, name);
create index on public.profiles (organization_id, role);
create index on public.profiles (lower(email));

-- Everybody may read the own profile, the deactivated too: that is how the app learns of it. A member of a suspended
-- organisation gets an error, which the app can explain, where no row would look like a deleted account. It is raised
-- for requests only: realtime evaluates the same rule for all listeners together, and an error there would hit all.
create function app.own_profile_id() returns uuid
language plpgsql stable security definer set search_path = ''
as $$
declare
  suspended_role text;
begin
  if nullif(current_setting('request.headers', true), '') is not null then
    select p.role into suspended_role
    from public.profiles p join public.organizations o on o.id = p.organization_id
    where p.id = auth.uid() and o.is_suspended and not (p.is_super_admin or p.role = 'SUPER_ADMIN');
  end if;
  if suspended_role is not null then
    -- An administrator has to turn to somebody else than an officer.
    raise exception 'This organization is suspended' using errcode = '42501', hint = suspended_role;
  end if;
  return auth.uid();
end
$$;

alter table public.profiles enable row level security;
create policy "People read themselves, administrators all members" on public.profiles for select to authenticated
  using (
    id = (select app.own_profile_id()) or organization_id = (select app.admin_org()) or (select app.is_operator())
  );
create policy "People and administrators change profiles" on public.profiles for update to authenticated
  using (id = (select app.uid()) or organization_id = (select app.admin_org()));
-- Operators belong to the platform, also while they are members of an agency.
create policy "People and administrators delete profiles" on public.profiles for delete to authenticated
  using (
    id = (select app.uid())
    or (organization_id = (select app.admin_org())
      and (not (is_super_admin or role = 'SUPER_ADMIN') or (select app.is_operator())))
  );

-- So many times an agency has what a day or a list allows: one of 2,000 people needs more than a small one. It is no way
-- around a limit, since each administrator could as well found an agency of one's own. One for anybody else's id.
create function app.count_administrators(organization uuid) returns integer
language sql stable security definer set search_path = ''
as $$
  select greatest(count(*), 1)::integer from public.profiles p
  where p.organization_id = organization and p.role <> 'GUARD' and p.is_active
$$;

-- Reports reach clients under the name of their officer. Real namesakes join, or ask an administrator.
create function app.is_colleagues_name(new_name text) returns boolean
language plpgsql stable security definer set search_path = ''
as $$
begin
  return exists (
    select from public.profiles p
    where p.organization_id = app.org() and p.id <> auth.uid() and app.plain_name(p.name) = app.plain_name(new_name)
  );
end
$$;
-- As it reads: without the blanks that nobody sees.
create function app.plain_name(name text) returns text
language sql immutable set search_path = ''
as $$ select lower(regexp_replace(name, '[\s\u00AD\u180E\u200B-\u200F\u2060\uFEFF]+', '', 'g')) $$;

-- Every save of the own profile sends the role, perhaps an old one: it keeps its value without an error.
create function app.protect_profile_rights() returns trigger
language plpgsql set search_path = ''
as $$
begin
  -- What was recorded before still counts, whoever locks the person out, and an administrator's clock may be wrong.
  if old.is_active and not new.is_active
    and (current_user = 'authenticated' or new.deactivated_at is not distinct from old.deactivated_at)
  then
    new.deactivated_at := now();
  end if;
  if current_user <> 'authenticated' then
    return new;
  end if;
  if old.id = auth.uid() then
    if new.is_active is distinct from old.is_active then
      raise exception 'You cannot activate or deactivate your own account' using errcode = '42501';
    end if;
    if new.name <> old.name and not app.is_admin() and app.is_colleagues_name(new.name) then
      raise exception 'A colleague has this name. Ask your administrator if it is yours, too.' using errcode = '42501';
    end if;
    new.role := old.role;
    -- Whoever leaves takes the reports to this address along, and so it must not be somebody else's.
    if not app.is_admin() then
      new.email := old.email;
    end if;
    return new;
  end if;
  if (old.is_super_admin or old.role = 'SUPER_ADMIN') and not app.is_operator() then
    if new.is_active is distinct from old.is_active then
      raise exception 'Only platform operators activate or deactivate an operator' using errcode = '42501';
    end if;
    -- Tickets of all agencies are mailed there.
    new.email := old.email;
  end if;
  if 'SUPER_ADMIN' in (old.role, new.role) then
    new.role := old.role;
  end if;
  return new;
end
$$;
create trigger protect_rights before update on public.profiles
  for each row execute function app.protect_profile_rights();
create trigger keep_columns before update on public.profiles
  for each row execute function app.keep_columns('id', 'organization_id', 'owner_id', 'is_super_admin');

-- Two administrators who take each other's rights at the same moment would leave an agency that nobody can run.
create function app.take_turns() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  perform from public.organizations o where o.id = old.organization_id for no key update;
  -- By now the other one may have been faster.
  if not app.is_admin() then
    raise exception 'You are no longer an administrator of this agency' using errcode = '42501';
  end if;
  return case tg_op when 'DELETE' then old else new end;
end
$$;
create trigger administrators_take_turns before update on public.profiles
  for each row when (
    auth.uid() <> old.id and old.role = 'ADMIN' and (new.role <> 'ADMIN' or old.is_active and not new.is_active)
  )
  execute function app.take_turns();
create trigger administrators_take_turns_to_delete before delete on public.profiles
  for each row when (auth.uid() <> old.id and old.role = 'ADMIN') execute function app.take_turns();

-- Several screens save preferences at the same moment, each only those that were changed on it.
create function app.merge_preferences() returns trigger
language plpgsql set search_path = ''
as $$
begin
  if jsonb_typeof(old.settings) = 'object' and jsonb_typeof(new.settings) = 'object' then
    new.settings := old.settings || new.settings;
  end if;
  if jsonb_typeof(old.onboarding_status) = 'object' and jsonb_typeof(new.onboarding_status) = 'object' then
    new.onboarding_status := old.onboarding_status || new.onboarding_status;
  end if;
  return new;
end
$$;
create trigger merge_preferences before update on public.profiles
  for each row execute function app.merge_preferences();
create trigger touch_updated_at before update on public.profiles
  for each row execute function app.touch_updated_at();

-- The person's present state moves along; an old organisation on the status row would block every later patrol start.
create function app.move_person() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  perform public.close_shift(new.id, now(), null, true);
  update public.guards set organization_id = new.organization_id where user_id = new.id;
  -- What administrators elsewhere decided, perhaps the person about oneself, opens no patrols here.
  update public.guard_cards c
  set organization_id = new.organization_id,
    validation_status = case when app.is_unproven(c) then 'pending_review' else c.validation_status end
  where c.user_id = new.id;
  update public.device_tokens set organization_id = new.organization_id where user_id = new.id;
  -- What the old agency keeps of the sign-ins must not end them: its idle limit and its administrators could.
  update public.user_sessions set is_active = false, auth_session_id = null where user_id = new.id;
  return null;
end
$$;
create trigger move_person after update on public.profiles
  for each row when (new.organization_id is distinct from old.organization_id)
  execute function app.move_person();

-- Deleting the profile is the whole erasure: keys remove the personal rows; timeline, hours, shifts and reports stay
-- as the agency's records under the bare id.
create function app.begin_erasure() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  perform public.close_shift(old.id, now(), null, true);
  -- Both at once, before the key does its part: each change of a report renews its entries in the search index, and
  -- years of reports would take longer than a request may.
  update public.shift_reports
  set guard_name = 'Deleted Officer', profile_ref = null,
    -- Their text names the officer, too.
    summary = replace(summary, coalesce(guard_name, ''), 'Deleted Officer')
  where guard_id = old.id;
  update public.log_entries set metadata = metadata || '{"guardName": "Deleted Officer"}'
  where user_id = old.id and metadata ? 'guardName';
  update public.shift_events e set metadata = e.metadata || '{"guardName": "Deleted Officer"}'
  from public.shifts s where s.id = e.shift_id and s.user_id = old.id and e.metadata ? 'guardName';
  update public.shifts set officer_name = null where user_id = old.id;
  return old;
end
$$;
create trigger begin_erasure before delete on public.profiles
  for each row execute function app.begin_erasure();

-- People whose profile is gone and whose sign-in is not yet: only administrators of this agency may delete that too.
create table public.unfinished_erasures (
  user_id uuid primary key references auth.users on delete cascade,
  organization_id uuid not null references public.organizations on delete cascade
);
alter table public.unfinished_erasures enable row level security;

create function app.finish_erasure() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  -- Recorded here, since a person who deletes the own account can record nothing afterwards.
  if old.organization_id is not null then
    insert into public.unfinished_erasures (user_id, organization_id)
    select u.id, old.organization_id from auth.users u where u.id = old.id
    on conflict do nothing;
    insert into public.audit_logs
      (organization_id, actor_id, actor_email, actor_role, action, resource_type, resource_id, ip_address)
    values (
      old.organization_id, auth.uid(), auth.jwt() ->> 'email',
      case when old.id = auth.uid() then old.role
        else (select p.role from public.profiles p where p.id = auth.uid()) end,
      'data_deleted', 'user_data', old.id, app.request_ip()
    );
  end if;
  return null;
end
$$;
create trigger finish_erasure after delete on public.profiles
  for each row execute function app.finish_erasure();
