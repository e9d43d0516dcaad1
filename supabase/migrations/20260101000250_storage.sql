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

-- Every path begins with the id of the person who uploaded the file. Compared as text, since a stray path may begin with
-- anything.
create policy "People read their files, administrators those of members" on storage.objects
  for select to authenticated
  using (
    bucket_id in ('avatars', 'guard_cards', 'incidents', 'chat_media')
    and case
      when (storage.foldername(name))[1] = (select app.uid())::text then true
      when bucket_id = 'avatars' then (select app.uid()) is not null
      else (select app.is_admin()) and app.in_org((storage.foldername(name))[1])
    end
  );
create policy "People add files" on storage.objects for insert to authenticated
  with check (
    bucket_id in ('avatars', 'guard_cards', 'incidents', 'chat_media')
    and (storage.foldername(name))[1] = (select app.uid())::text
  );
create policy "People replace their files" on storage.objects for update to authenticated
  using (
    bucket_id in ('avatars', 'guard_cards', 'incidents', 'chat_media')
    and (storage.foldername(name))[1] = (select app.uid())::text
    and not (bucket_id = 'guard_cards' and app.is_judged_card((storage.foldername(name))[1], name))
  );
create policy "People delete their files" on storage.objects for delete to authenticated
  using (
    bucket_id in ('avatars', 'guard_cards', 'incidents', 'chat_media')
    and (storage.foldername(name))[1] = (select app.uid())::text
    and not (bucket_id = 'guard_cards' and app.is_judged_card((storage.foldername(name))[1], name))
  );
