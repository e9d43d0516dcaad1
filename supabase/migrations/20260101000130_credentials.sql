create table public.guard_cards (
  user_id uuid primary key references public.profiles on delete cascade,
  organization_id uuid references public.organizations on delete cascade,
  number text,
  type text not null default 'UNARMED' check (type in ('UNARMED', 'ARMED')),
  expiration timestamptz,
  front_image_url text,
  back_image_url text,
  validation_status text,
  validation_reason text,
  name_on_card text,
  expiration_adjusted_by text,
  expiration_adjusted_at timestamptz,
  -- How long the card counted that stood here before the latest change.
  counted_until timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);

-- What the AI service read from two stored pictures. Written by the server alone: a valid reading opens patrols.
create table public.guard_card_readings (
  user_id uuid references public.profiles on delete cascade,
  front_path text,
  back_path text,
  -- Whose card it had to be: the name that the officer had then.
  officer_name text,
  number text not null,
  type text not null,
  expiration date,
  valid boolean not null,
  created_at timestamptz not null default now(),
  primary key (user_id, front_path, back_path)
);
alter table public.guard_card_readings enable row level security;

alter table public.guard_cards enable row level security;
create policy "Officers read their card, administrators all cards" on public.guard_cards for select to authenticated
  using (
    user_id = (select app.uid()) or organization_id = (select app.admin_org()) or (select app.is_operator())
  );
create policy "Officers and administrators add cards" on public.guard_cards for insert to authenticated
  with check (user_id = (select app.uid()) or organization_id = (select app.admin_org()));
create policy "Officers and administrators change cards" on public.guard_cards for update to authenticated
  using (user_id = (select app.uid()) or organization_id = (select app.admin_org()));

-- Whether the card claims to be valid, though the server has not read just this from just these pictures. Every word
-- but these four could read as "validated" somewhere ("approved", "Verified").
create function app.is_unproven(card public.guard_cards) returns boolean
language sql stable security definer set search_path = ''
as $$
  select card.validation_status not in ('pending', 'scanning', 'rejected', 'pending_review') and not exists (
    select from public.guard_card_readings r join public.profiles p on p.id = r.user_id
    where r.user_id = card.user_id
      and lower(r.officer_name) = lower(p.name)
      and r.front_path = card.front_image_url
      and r.back_path = card.back_image_url
      and r.valid
      and r.number = card.number
      and r.type = card.type
      and r.expiration is not distinct from (card.expiration at time zone 'UTC')::date
  )
$$;

-- An officer's own save may not talk a card into being valid. Administrators' writes count as they come.
create function app.protect_guard_card() returns trigger
language plpgsql set search_path = ''
as $$
begin
  if current_user <> 'authenticated' or app.is_admin() then
    return new;
  end if;
  -- Profile saves send the card along, perhaps an old copy: without new pictures the stored card stands.
  if tg_op = 'UPDATE' and coalesce(old.front_image_url, old.back_image_url) is not null and (
    coalesce(new.front_image_url, new.back_image_url) is null
    or (new.front_image_url, new.back_image_url) is not distinct from (old.front_image_url, old.back_image_url)
  ) then
    return old;
  end if;
  -- Only a path in the storage names a picture that stays as it was judged.
  if concat(new.front_image_url, new.back_image_url) ~ '[:%]' then
    raise exception 'Upload the pictures of the card first' using errcode = '42501';
  end if;
  if app.is_unproven(new) then
    new.validation_status := 'pending_review';
  end if;
  new.expiration_adjusted_by := null;
  new.expiration_adjusted_at := null;
  return new;
end
$$;

-- Or a friend's card would open patrols for whoever takes the friend's name for a minute. Runs before the change, while
-- the old name still tells which cards the server's reading made valid.
create function app.review_card_of_renamed() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  if old.id = auth.uid() and not app.is_admin() then
    update public.guard_cards c set validation_status = 'pending_review'
    where c.user_id = old.id and c.validation_status not in ('pending', 'scanning', 'rejected')
      and not app.is_unproven(c);
  end if;
  return new;
end
$$;
create trigger review_card before update on public.profiles
  for each row when (lower(old.name) is distinct from lower(new.name))
  execute function app.review_card_of_renamed();

create trigger follow_profile_organization before insert on public.guard_cards
  for each row execute function app.follow_profile_organization();
create trigger keep_columns before update on public.guard_cards
  for each row execute function app.keep_columns('user_id', 'organization_id', 'counted_until');
create trigger keep_server_columns before insert on public.guard_cards
  for each row execute function app.keep_columns('counted_until');
create trigger protect_card before insert or update on public.guard_cards
  for each row execute function app.protect_guard_card();
create trigger touch_updated_at before update on public.guard_cards
  for each row execute function app.touch_updated_at();

-- Whether a patrol may begin with this card, but for its day of expiry: the app's own rule, in the app's words for "valid".
create function app.is_validated(card public.guard_cards) returns boolean
language sql immutable set search_path = ''
as $$
  select coalesce(lower(trim(card.validation_status)) in ('validated', 'verified', 'approved')
    and card.front_image_url <> '' and card.expiration > to_timestamp(0), false)
$$;
create function app.note_card_change() returns trigger
language plpgsql set search_path = ''
as $$
begin
  -- It ends with its last day, which is longest in the last time zone.
  new.counted_until := least(now(), old.expiration + interval '36 hours');
  return new;
end
$$;
create trigger note_change before update on public.guard_cards
  for each row when (
    app.is_validated(old)
    and (old.validation_status, old.front_image_url, old.expiration)
      is distinct from (new.validation_status, new.front_image_url, new.expiration)
  )
  execute function app.note_card_change();

-- Whether the officer had a valid card when a patrol began. The last day counts until its end, where the patrol is.
create function app.could_patrol(officer uuid, began timestamptz, zone text) returns boolean
language plpgsql stable security definer set search_path = ''
as $$
declare
  last_zone constant text := 'Etc/GMT+12';
  day date;
begin
  begin
    day := began at time zone coalesce(zone, last_zone);
  exception when invalid_parameter_value then
    day := began at time zone last_zone;
  end;
  return exists (
    select from public.guard_cards c
    where c.user_id = officer
      and (began < c.counted_until or (app.is_validated(c) and (c.expiration at time zone 'UTC')::date >= day))
  );
end
$$;

create table public.certifications (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references public.profiles on delete cascade,
  title text not null,
  image_url text,
  date_added timestamptz,
  expiration timestamptz
);
create index on public.certifications (user_id);

alter table public.certifications enable row level security;
create policy "Officers read their certificates, administrators all" on public.certifications
  for select to authenticated
  using (
    user_id = (select app.uid())
    or (select app.is_operator())
    or user_id = any ((select app.admin_people())::uuid[])
  );
