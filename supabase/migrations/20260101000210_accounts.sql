-- How people get a profile, an organisation and a role. What a person says about oneself at the sign-up decides none of
-- the last two, save for a new organisation of one's own.

-- For functions that the API calls: everything but a plain yes is a refusal.
create function app.require(allowed boolean) returns void
language plpgsql stable set search_path = ''
as $$
begin
  if allowed is not true then
    raise exception 'You are not allowed to do this' using errcode = '42501';
  end if;
end
$$;

create function app.create_profile() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  sent constant jsonb := coalesce(new.raw_user_meta_data, '{}');
  organization uuid;
begin
  -- Invited people name an organisation here; accept_invitation() lets them in.
  if sent ->> 'agency_name' is not null and coalesce(sent ->> 'organization_id', '') = '' then
    insert into public.organizations (name) values (trim(sent ->> 'agency_name')) returning id into organization;
  end if;
  insert into public.profiles (id, name, email, role, organization_id)
  values (
    new.id,
    trim(coalesce(nullif(sent ->> 'name', ''), sent ->> 'full_name')),
    new.email,
    case when organization is null then 'GUARD' else 'ADMIN' end,
    organization
  );
  return null;
end
$$;
create trigger create_profile after insert on auth.users
  for each row execute function app.create_profile();

-- Anybody may register an address before its owner does, whose later sign-up leaves that password in place. Where the
-- confirmed mail belongs to a later sign-up, the first password opens nothing: the person chooses a new one.
create function app.void_early_password() returns trigger
language plpgsql set search_path = ''
as $$
begin
  new.encrypted_password := '';
  return new;
end
$$;
create trigger void_early_password before update on auth.users
  for each row when (
    old.email_confirmed_at is null and new.email_confirmed_at is not null
    and old.confirmation_sent_at > old.created_at + interval '30 seconds'
  )
  execute function app.void_early_password();

-- Whether an agency would be left that nobody can run: with active people, whose alarms nobody hears, or with sites, which would
-- be lost to its owner. One without either was founded by mistake.
create function app.is_only_admin(person uuid) returns boolean
language sql stable security definer set search_path = ''
as $$
  select coalesce(bool_and(colleague.role = 'GUARD'), exists (
    select from public.profiles own join public.sites s on s.organization_id = own.organization_id
    where own.id = person and own.role = 'ADMIN'
  ))
  from public.profiles own
  join public.profiles colleague
    on colleague.organization_id = own.organization_id and colleague.id <> own.id and colleague.is_active
  where own.id = person and own.role = 'ADMIN'
$$;

-- An administrator can read the link that was mailed: only the invited person's own sign-in proves who accepts. Whoever
-- was removed from one agency, or is locked out with all of it, may join another with the same address.
create function public.accept_invitation(p_token text, p_user_id uuid) returns json
language plpgsql security definer set search_path = ''
as $$
declare
  invitation public.invitations;
  joined_as text;
  removed_from uuid;
begin
  perform app.require(p_user_id = auth.uid() and app.is_signed_in() and exists (
    select from public.profiles p join auth.users u on u.id = p.id
    where p.id = p_user_id and u.email_confirmed_at is not null
  ));
  select p.organization_id into removed_from from public.profiles p where p.id = p_user_id and not p.is_active;
  select * into invitation from public.invitations i where i.token = p_token for update;

  -- A phone that lost the answer asks again, and must not hear that somebody else was faster.
  select p.role into joined_as
  from public.profiles p join auth.users u on u.id = p.id
  where p.id = p_user_id
    and p.organization_id = invitation.organization_id
    and lower(u.email) = lower(invitation.email)
    and invitation.accepted_at > now() - interval '10 minutes';
  if found then
    return json_build_object('organization_id', invitation.organization_id, 'role', joined_as);
  end if;

  if invitation.id is null then
    raise exception 'Invalid invitation token';
  elsif invitation.status = 'accepted' then
    raise exception 'This invitation has already been used';
  elsif invitation.status = 'revoked' then
    raise exception 'This invitation has been revoked';
  elsif invitation.status = 'expired' or invitation.expires_at <= now() then
    raise exception 'This invitation has expired';
  elsif exists (select from public.organizations o where o.id = invitation.organization_id and o.is_suspended) then
    raise exception 'This agency is suspended, and nobody can join it. Open this invitation again when the suspension has ended.';
  elsif not exists (
    select from auth.users u where u.id = p_user_id and lower(u.email) = lower(invitation.email)
  ) then
    raise exception 'This invitation was sent to another email address';
  elsif invitation.organization_id = removed_from then
    raise exception 'You were removed from this agency. Ask its administrator to restore your account.';
  elsif exists (
    select from public.guards g
    where g.user_id = p_user_id and g.status in ('ON_PATROL', 'INCIDENT')
      and g.organization_id <> invitation.organization_id
  ) then
    raise exception 'You are on patrol. End it before you join another agency.';
  elsif app.is_only_admin(p_user_id) then
    raise exception 'You are the only administrator of your agency. Before you leave it, ask support to name another one, or delete the agency in its settings.';
  end if;

  -- Nobody in the old agency has a hand in it, and somebody there plans with this officer.
  insert into public.audit_logs (
    organization_id, actor_id, actor_email, actor_role, action, resource_type, resource_id, resource_name, metadata, ip_address
  )
  select p.organization_id, p.id, auth.jwt() ->> 'email', p.role, 'user_deactivated', 'user', p.id, p.name,
    '{"reason": "Joined another agency"}', app.request_ip()
  from public.profiles p
  where p.id = p_user_id and p.is_active and p.organization_id <> invitation.organization_id;

  -- The old agency's computers and tablets would show the new one.
  delete from auth.sessions s using public.profiles p
  where s.user_id = p.id and p.id = p_user_id and p.organization_id <> invitation.organization_id
    and s.id::text <> auth.jwt() ->> 'session_id';

  update public.profiles
  set role = case role when 'SUPER_ADMIN' then role else invitation.role end,
    owner_id = invitation.owner_id, organization_id = invitation.organization_id,
    is_active = true, deactivated_at = null, deactivated_by = null, deactivation_reason = null
  where id = p_user_id
  returning role into joined_as;
  update public.invitations set status = 'accepted', accepted_at = now() where id = invitation.id;
  -- Another one would let the person in again after a removal.
  update public.invitations i set status = 'revoked'
  where i.organization_id = invitation.organization_id and lower(i.email) = lower(invitation.email) and i.status = 'pending';
  return json_build_object('organization_id', invitation.organization_id, 'role', joined_as);
end
$$;

-- For whoever signs in without the link of the mail: a confirmed address is as good.
create function public.find_own_invitation() returns table (token text, agency text, inviter_name text)
language sql stable security definer set search_path = ''
as $$
  select i.token, o.name, i.inviter_name
  from public.invitations i
  join public.organizations o on o.id = i.organization_id
  join auth.users u on lower(u.email) = lower(i.email)
  where u.id = auth.uid() and u.email_confirmed_at is not null and app.is_signed_in()
    and i.status = 'pending' and i.expires_at > now() and not o.is_suspended
  order by i.created_at desc
  limit 1
$$;
revoke execute on function public.find_own_invitation from public, anon;

-- Whoever may no longer run an agency must not come back by an invitation of one's own making. Officers stay invited.
create function app.revoke_admin_invitations() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.invitations set status = 'revoked'
  where invited_by = new.id and role = 'ADMIN' and status = 'pending' and (
    not new.is_active or new.role = 'GUARD' or organization_id is distinct from new.organization_id
  );
  return null;
end
$$;
create trigger revoke_admin_invitations after update of is_active, role, organization_id on public.profiles
  for each row execute function app.revoke_admin_invitations();

-- Lets the sign-in screen point to the right button after a wrong password.
create function public.check_is_google_account(p_email text) returns boolean
language plpgsql stable security definer set search_path = ''
as $$
begin
  perform app.require(auth.uid() is null or app.uid() is not null);
  return exists (
    select from auth.users u join auth.identities i on i.user_id = u.id
    where lower(u.email) = lower(trim(p_email))
    group by u.id
    having bool_and(i.provider = 'google')
  );
end
$$;

create function public.is_super_admin(check_email text) returns boolean
language plpgsql stable security definer set search_path = ''
as $$
begin
  perform app.require(app.uid() is not null);
  return app.is_operator() and exists (
    select from auth.users u where u.id = auth.uid() and lower(u.email) = lower(trim(check_email))
  );
end
$$;

-- For people who came without an invitation and without naming an agency, as a Google sign-up does.
create function public.create_organization(p_name text) returns uuid
language plpgsql security definer set search_path = ''
as $$
declare
  organization uuid;
begin
  perform app.require(app.uid() is not null);
  insert into public.organizations (name) values (trim(p_name)) returning id into organization;
  update public.profiles
  set organization_id = organization, role = case role when 'GUARD' then 'ADMIN' else role end
  where id = app.uid() and organization_id is null;
  if not found then
    raise exception 'You already belong to an organization' using errcode = '42501';
  end if;
  return organization;
end
$$;

revoke execute on function public.check_is_google_account from public;
revoke execute on function public.accept_invitation, public.is_super_admin, public.create_organization from public, anon;

-- The member who signs in with this address. The one in the profile may be anybody's, and would keep the owner of the address
-- from being invited.
create function public.find_member(p_organization_id uuid, p_email text) returns table (is_active boolean)
language sql stable security definer set search_path = ''
as $$
  select p.is_active from public.profiles p join auth.users u on u.id = p.id
  where p.organization_id = p_organization_id and lower(u.email) = lower(p_email)
$$;
revoke execute on function public.find_member from public, anon, authenticated;
