-- Server functions behind the deletion of accounts and of whole agencies.

-- The files of these people, or in a bucket of evidence of these agencies; the storage service has to remove them itself.
create function public.list_files(p_owner_ids uuid[], p_bucket text) returns setof text
language sql stable security definer set search_path = ''
as $$
  select o.name from storage.objects o
  where o.bucket_id = p_bucket
    and coalesce(app.file_agency(o.bucket_id, o.name), split_part(o.name, '/', 1)) = any (p_owner_ids::text[])
$$;

-- Removes an agency with all its people and records, at once or not at all.
create function public.delete_organization(p_organization_id uuid) returns void
-- Years of records take longer than a request usually may.
language plpgsql security definer set search_path = '' set statement_timeout = '5min'
as $$
declare
  members uuid[];
begin
  -- Operators belong to the platform.
  update public.profiles set organization_id = null, owner_id = null
  where organization_id = p_organization_id and (is_super_admin or role = 'SUPER_ADMIN');

  members := array(select p.id from public.profiles p where p.organization_id = p_organization_id);
  -- These have no key to the person or the organisation.
  delete from public.ai_tool_calls where user_id = any (members);
  delete from auth.users where id = any (members);
  delete from public.organizations where id = p_organization_id;
end
$$;

revoke execute on function public.list_files, public.delete_organization from public, anon, authenticated;
