insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types)
values
  ('avatars', 'avatars', true, 5242880, array['image/jpeg', 'image/png', 'image/webp', 'image/gif']),
  ('guard_cards', 'guard_cards', false, 10485760, array['image/jpeg', 'image/png', 'image/webp'])
on conflict (id) do update
set public = excluded.public, file_size_limit = excluded.file_size_limit, allowed_mime_types = excluded.allowed_mime_types;

insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types)
select name, name, false, 104857600, array[
  'image/jpeg', 'image/png', 'image/webp', 'image/heic', 'image/heif',
  'video/mp4', 'video/quicktime', 'video/webm', 'video/3gpp'
]
from unnest(array['incidents', 'chat_media']) name
on conflict (id) do update
set public = excluded.public, file_size_limit = excluded.file_size_limit, allowed_mime_types = excluded.allowed_mime_types;

-- The picture of a card must not change after the verdict on it. A card may hold the path or a whole URL.
create function app.is_judged_card(owner text, path text) returns boolean
language sql stable security definer set search_path = ''
as $$
  select exists (
    select from public.guard_cards c
    where c.user_id::text = owner and strpos(concat_ws(' ', c.front_image_url, c.back_image_url), path) > 0
  ) or exists (
    select from public.guard_card_readings r where r.user_id::text = owner and path in (r.front_path, r.back_path)
  )
$$;

-- The agency for which a picture or video of a patrol was recorded. It keeps the file, whoever leaves: cards and avatars
-- lie at `<person>/...` and go with the person, evidence lies at `<person>/<agency>/...`.
create function app.file_agency(bucket text, path text) returns text
language sql immutable set search_path = ''
as $$ select case when bucket in ('incidents', 'chat_media') then split_part(path, '/', 2) end $$;

create function app.owns_file(bucket text, path text) returns boolean
language plpgsql stable set search_path = ''
as $$
begin
  return split_part(path, '/', 1) = app.uid()::text
    and (bucket in ('avatars', 'guard_cards') or app.file_agency(bucket, path) = app.org()::text);
end
$$;

-- Pictures that waited on the phone go to the agency of the shift, also when the person has left it since.
create function app.owes_file(bucket text, path text) returns boolean
language plpgsql stable security definer set search_path = ''
as $$
begin
  return split_part(path, '/', 1) = auth.uid()::text and app.records_until() is not null and exists (
    select from public.shifts s
    where s.user_id = auth.uid() and s.organization_id::text = app.file_agency(bucket, path)
  );
end
$$;

-- Evidence stays as it was recorded, a card as it was judged.
create function app.is_frozen_file(bucket text, path text, stored timestamptz) returns boolean
language plpgsql stable security definer set search_path = ''
as $$
declare
  owner constant text := split_part(path, '/', 1);
begin
  return case
    when bucket = 'guard_cards' then app.is_judged_card(owner, path)
    when app.file_agency(bucket, path) is not null and pg_input_is_valid(owner, 'uuid')
      then not app.is_open(stored, stored, owner::uuid)
    else false
  end;
end
$$;

-- Every path begins with the id of the person who uploaded the file. Compared as text, since a stray path may begin with
-- anything.
create policy "People read their files, administrators those of members" on storage.objects
  for select to authenticated
  using (
    bucket_id in ('avatars', 'guard_cards', 'incidents', 'chat_media')
    and case
      -- Evidence closes to whoever has left its agency. What is being stored right now stays readable for that request.
      when (storage.foldername(name))[1] = (select auth.uid())::text then created_at = now() or (
        (select app.uid()) is not null
        and coalesce(app.file_agency(bucket_id, name) = coalesce((select app.org())::text, ''), true)
      )
      when bucket_id = 'avatars' then app.in_org((storage.foldername(name))[1]) or (select app.is_operator())
      when app.file_agency(bucket_id, name) is not null
        then app.file_agency(bucket_id, name) = (select app.admin_org())::text
      else (select app.is_admin()) and app.in_org((storage.foldername(name))[1])
    end
  );
-- Everybody on the internet can read these, and anybody can sign up. The app removes the old picture.
create function app.has_room_for_avatar() returns boolean
language plpgsql stable security definer set search_path = ''
as $$
begin
  return (select count(*) from storage.objects o where o.bucket_id = 'avatars' and o.name like auth.uid() || '/%') < 20;
end
$$;
create policy "People add files" on storage.objects for insert to authenticated
  with check (
    (app.owns_file(bucket_id, name) or app.owes_file(bucket_id, name))
    and (bucket_id <> 'avatars' or (select app.has_room_for_avatar()))
  );
create policy "People replace their files" on storage.objects for update to authenticated
  using (app.owns_file(bucket_id, name) and not app.is_frozen_file(bucket_id, name, created_at));
create policy "People delete their files" on storage.objects for delete to authenticated
  using (app.owns_file(bucket_id, name) and not app.is_frozen_file(bucket_id, name, created_at));

-- To an address that was signed while a file was still open, the platform uploads later past the row rules. It may change
-- everything of the row but what the file is.
create function app.refuse_replacement() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  if app.is_frozen_file(old.bucket_id, old.name, old.created_at) then
    raise exception 'This file can no longer be replaced' using errcode = '42501';
  end if;
  return new;
end
$$;
create trigger refuse_replacement before update on storage.objects
  for each row when (
    (old.bucket_id, old.name, old.version, old.metadata ->> 'eTag')
      is distinct from (new.bucket_id, new.name, new.version, new.metadata ->> 'eTag')
  )
  execute function app.refuse_replacement();
