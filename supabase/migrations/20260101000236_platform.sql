-- What the operators' functions do past the row rules, after they have checked who asks.

-- Locks an agency out: the row rules refuse its people from now on. Their touched profiles tell open apps at once.
-- Answers with its name, or null where it was locked out already.
create function public.suspend_organization(p_organization_id uuid, p_reason text) returns text
language plpgsql security definer set search_path = ''
as $$
declare
  organization_name text;
  members uuid[];
begin
  update public.organizations set is_suspended = true, suspended_reason = p_reason
  where id = p_organization_id and not is_suspended returning name into organization_name;
  if not found then
    if exists (select from public.organizations where id = p_organization_id) then
      return null;
    end if;
    raise exception 'This organization was not found';
  end if;
  select array_agg(p.id) into members from public.profiles p
  where p.organization_id = p_organization_id and not (p.is_super_admin or p.role = 'SUPER_ADMIN');
  perform public.end_sessions(members);
  update public.profiles set updated_at = now() where id = any (members);
  return organization_name;
end
$$;

-- A page of agencies with the sizes of their staff, and how many match in all.
create function public.list_organizations(p_search text, p_is_suspended boolean, p_offset integer, p_limit integer)
returns json
language sql stable security definer set search_path = ''
as $$
  with matching as (
    select o.*, contact from public.organizations o
    -- Nobody is asked for one at the sign-up.
    cross join lateral coalesce(o.billing_email, (
      select p.email from public.profiles p where p.organization_id = o.id and p.role = 'ADMIN' and p.is_active
      order by p.created_at, p.id limit 1
    )) contact
    where (p_is_suspended is null or o.is_suspended = p_is_suspended)
      -- No pattern: the text counts literally.
      and position(lower(p_search) in lower(concat_ws(chr(10), o.name, contact, o.slug))) > 0
  ), page as (
    select o.id, o.name, o.logo_url, o.is_suspended, o.contact as billing_email, o.created_at,
      staff."userCount", staff."adminCount", staff."guardCount"
    from (select * from matching order by created_at desc, id limit p_limit offset p_offset) o
    cross join lateral (
      select count(*) as "userCount", count(*) filter (where p.role = 'ADMIN') as "adminCount",
        count(*) filter (where p.role = 'GUARD') as "guardCount"
      from public.profiles p where p.organization_id = o.id and p.is_active
    ) staff
  )
  select json_build_object(
    'organizations', coalesce((select json_agg(p order by p.created_at desc, p.id) from page p), '[]'),
    'total', (select count(*) from matching)
  )
$$;

-- A page of people by name or address, newest first. The address in a profile is what somebody wrote there: whoever needs help
-- with the sign-in, which knows only the account's, is found by either.
create function public.search_people(p_search text, p_offset integer, p_limit integer) returns json
language sql stable security definer set search_path = ''
as $$
  with matching as (
    select p.id, p.name, p.email, p.avatar_url, p.role, p.is_active, p.created_at, p.organization_id,
      nullif(lower(u.email), lower(p.email)) as sign_in_email
    from public.profiles p join auth.users u on u.id = p.id
    where position(lower(p_search) in lower(concat_ws(chr(10), p.name, p.email, u.email))) > 0
  ), page as (
    select p.id, p.name, p.email, p.sign_in_email, p.avatar_url, p.role, p.is_active, p.created_at,
      (select json_build_object('id', o.id, 'name', o.name) from public.organizations o where o.id = p.organization_id)
        as organizations
    from matching p order by p.created_at desc, p.id limit p_limit offset p_offset
  )
  select json_build_object(
    'users', coalesce((select json_agg(p order by p.created_at desc, p.id) from page p), '[]'),
    'total', (select count(*) from matching)
  )
$$;

-- The first operator cannot be appointed by another: whoever signs in with one of these confirmed addresses is one.
create function public.appoint_operators(p_emails text[]) returns integer
language plpgsql security definer set search_path = ''
as $$
declare
  appointed integer;
begin
  update public.profiles p set is_super_admin = true
  from auth.users u
  where u.id = p.id and u.email_confirmed_at is not null and lower(u.email) = any (p_emails) and not p.is_super_admin;
  get diagnostics appointed = row_count;
  return appointed;
end
$$;

revoke execute on function public.suspend_organization, public.list_organizations, public.search_people,
  public.appoint_operators
  from public, anon, authenticated;
