-- Helpers that every table relies on. `public` is the API; `app` is not exposed.
--
-- Row rules read the caller only through these functions, always as `(select app.uid())`, so that a statement asks
-- once and not for every row. The bodies are plpgsql: they may name tables of later migrations, and their plans stay
-- cached.

-- Most projects grant this by themselves, those created without "default privileges for new entities" do not. What a
-- person reaches is decided by the row rules.
alter default privileges in schema public grant all on tables to anon, authenticated, service_role;
alter default privileges in schema public grant all on functions to anon, authenticated, service_role;
alter default privileges in schema public grant all on sequences to anon, authenticated, service_role;

create schema app;
grant usage on schema app to authenticated, service_role;

-- Whether the caller's sign-in has not been ended.
create function app.is_signed_in() returns boolean
language plpgsql stable security definer set search_path = ''
as $$
declare
  session_id uuid := auth.jwt() ->> 'session_id';
begin
  return auth.uid() is not null and (session_id is null or exists (
    select from auth.sessions s where s.id = session_id
  ));
end
$$;

-- The signed-in person with the rights that count right now. All values are null for a deactivated person, a member of
-- a suspended organisation, and a token whose sign-in has been ended.
create function app.caller(out id uuid, out organization_id uuid, out is_admin boolean, out is_operator boolean)
language plpgsql stable security definer set search_path = ''
as $$
begin
  select p.id, p.organization_id, rights.operator or p.role = 'ADMIN', rights.operator
  into id, organization_id, is_admin, is_operator
  from public.profiles p
  cross join lateral (select p.is_super_admin or p.role = 'SUPER_ADMIN' as operator) rights
  left join public.organizations o on o.id = p.organization_id
  where p.id = auth.uid()
    and p.is_active
    and (rights.operator or o.is_suspended is not true)
    and app.is_signed_in();
end
$$;

create function app.uid() returns uuid
language plpgsql stable security definer set search_path = ''
as $$ begin return (select c.id from app.caller() c); end $$;

create function app.org() returns uuid
language plpgsql stable security definer set search_path = ''
as $$ begin return (select c.organization_id from app.caller() c); end $$;

create function app.is_admin() returns boolean
language plpgsql stable security definer set search_path = ''
as $$ begin return (select coalesce(c.is_admin, false) from app.caller() c); end $$;

create function app.is_operator() returns boolean
language plpgsql stable security definer set search_path = ''
as $$ begin return (select coalesce(c.is_operator, false) from app.caller() c); end $$;

-- Until when the caller has recorded what the agencies of the own shifts still take. A phone without a network learns of a
-- removal late: what its officer records meanwhile, in a watch that had begun, is evidence too. Null for whom they take
-- nothing.
create function app.records_until() returns timestamptz
language plpgsql stable security definer set search_path = ''
as $$
begin
  return case when app.uid() is not null then 'infinity' else (
    select p.deactivated_at + interval '1 day' from public.profiles p join public.organizations o on o.id = p.organization_id
    where p.id = auth.uid() and not p.is_active and not o.is_suspended and app.is_signed_in()
  ) end;
end
$$;

-- The organisation that the caller administers, else null: `organization_id = (select app.admin_org())`.
create function app.admin_org() returns uuid
language plpgsql stable security definer set search_path = ''
as $$ begin return (select c.organization_id from app.caller() c where c.is_admin); end $$;

-- Whether a person belongs to the caller's organisation. Takes text because storage paths begin with a user id.
create function app.in_org(member text) returns boolean
language plpgsql stable security definer set search_path = ''
as $$
begin
  return member ~ '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$'
    and exists (select from public.profiles p where p.id = member::uuid and p.organization_id = app.org());
end
$$;

-- The people whom the caller administers, for rows that know only their person: `in_org` would be asked for every row.
create function app.admin_people() returns uuid[]
language plpgsql stable security definer set search_path = ''
as $$ begin return array(select p.id from public.profiles p where p.organization_id = app.admin_org()); end $$;

-- The caller's address as the gateway saw it, which callers can put into any other header; null outside a request.
create function app.request_ip() returns text
language sql stable set search_path = ''
as $$ select nullif(current_setting('request.headers', true), '')::jsonb ->> 'cf-connecting-ip' $$;

-- For `ilike`: what contains just this text, in whichever quotation marks. Phones write others than computers.
create function app.contains_pattern(search text) returns text
language sql immutable set search_path = ''
as $$ select '%' || translate(regexp_replace(search, '[\\%_]', '\\\&', 'g'), '''‘’"“”', '______') || '%' $$;

-- Generic triggers. Their arguments are column names.

-- before update
create function app.touch_updated_at() returns trigger
language plpgsql set search_path = ''
as $$
begin
  if new.updated_at is not distinct from old.updated_at then
    new.updated_at := now();
  end if;
  return new;
end
$$;

-- before insert, (user column): writers and replays that send no organisation mean that of the row's user, or without
-- such a column (no argument, or a null) their own.
create function app.fill_organization() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  if new.organization_id is null then
    new.organization_id := (
      select p.organization_id from public.profiles p
      where p.id = coalesce((to_jsonb(new) ->> tg_argv[0])::uuid, auth.uid())
    );
  end if;
  return new;
end
$$;

-- before insert: rows that describe one person's present state (`user_id`) are always where the person is. When the
-- person moves, the trigger on `profiles` takes them along.
create function app.follow_profile_organization() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  new.organization_id := (select p.organization_id from public.profiles p where p.id = new.user_id);
  return new;
end
$$;

-- before insert, (user column): history outlives a deleted person, so the user column has no key; this copy has one,
-- and reads embed the profile through it.
create function app.fill_profile_ref() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  new.profile_ref := (select p.id from public.profiles p where p.id = (to_jsonb(new) ->> tg_argv[0])::uuid);
  return new;
end
$$;

-- before insert or update, (columns ...): what a person records has happened. A time ahead of now would stand at the top of
-- every list for good. Days may be those of the first time zone.
create function app.cap_times() returns trigger
language plpgsql set search_path = ''
as $$
begin
  if current_user = 'authenticated' then
    new := jsonb_populate_record(new, coalesce((
      select jsonb_object_agg(key, latest) from jsonb_each_text(to_jsonb(new)) sent
      cross join lateral (
        select now() + case when length(value) = 10 then interval '14 hours' else interval '0' end as latest
      ) allowed
      where key = any (tg_argv) and value::timestamptz > latest
    ), '{}'));
  end if;
  return new;
end
$$;

-- before update, (columns ...): a write through the API leaves these columns as stored, without an error. Before insert,
-- they stay empty.
create function app.keep_columns() returns trigger
language plpgsql set search_path = ''
as $$
begin
  if current_user = 'authenticated' then
    new := jsonb_populate_record(new, (
      select jsonb_object_agg(kept.name, to_jsonb(old) -> kept.name) from unnest(tg_argv) kept(name)
    ));
  end if;
  return new;
end
$$;
