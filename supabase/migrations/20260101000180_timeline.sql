create table public.log_entries (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null,
  profile_ref uuid,
  site_id uuid,
  shift_id uuid references public.shifts on delete set null,
  organization_id uuid references public.organizations on delete cascade,
  type text not null check (type in (
    'CHAT', 'SCAN', 'ALERT', 'INCIDENT', 'SYSTEM', 'IMAGE', 'ANALYSIS', 'OBSERVATION', 'PATROL_SUMMARY'
  )),
  content text not null,
  location_lat double precision,
  location_lng double precision,
  location_timestamp timestamptz,
  "timestamp" timestamptz not null default now(),
  metadata jsonb,
  severity text,
  audience text not null check (audience in ('officer', 'admin', 'both', 'internal')),
  photos text[],
  -- Later than the event when the entry waited on a phone.
  created_at timestamptz not null default now(),
  constraint user_id foreign key (profile_ref) references public.profiles on delete set null,
  constraint site_id foreign key (site_id) references public.sites on delete set null
);
create index on public.log_entries (user_id, "timestamp");
create index on public.log_entries (organization_id, type, "timestamp" desc);
create index on public.log_entries (organization_id, type, created_at desc);
create index on public.log_entries (site_id, "timestamp");
create index on public.log_entries (shift_id, "timestamp");
create index on public.log_entries (shift_id) where type = 'INCIDENT';
create index on public.log_entries (organization_id, (metadata ->> 'checkpointId')) where type = 'SCAN';
-- Deleting a person looks for these rows.
create index on public.log_entries (profile_ref);

alter table public.log_entries enable row level security;
create policy "Officers read their timeline, administrators all" on public.log_entries for select to authenticated
  using (
    (user_id = (select app.uid()) and organization_id is not distinct from (select app.org()))
    or organization_id = (select app.admin_org())
    or (select app.is_operator())
    -- What is being written right now: a write that may come twice reads its row.
    or (user_id = (select auth.uid()) and created_at = now())
  );
create policy "Officers write their timeline" on public.log_entries for insert to authenticated
  with check (
    user_id = (select auth.uid())
    and "timestamp" <= (select app.records_until())
    -- `find_shift` has left only an own one, with its agency.
    and (shift_id is not null or organization_id is not distinct from (select app.org()))
    -- Another time would keep the entry out of the scheduled reports.
    and created_at = now()
  );
create policy "Officers edit their entries, administrators all" on public.log_entries for update to authenticated
  using (
    organization_id = (select app.admin_org())
    or (
      user_id = (select app.uid())
      and organization_id is not distinct from (select app.org())
      and app.is_open("timestamp", created_at)
    )
  )
  with check (user_id = (select app.uid()) or organization_id = (select app.admin_org()));
create policy "Officers delete their entries" on public.log_entries for delete to authenticated
  using (
    user_id = (select app.uid())
    and organization_id is not distinct from (select app.org())
    and app.is_open("timestamp", created_at)
  );

-- Entries queued on a phone may arrive after their site is gone. A stranger's site counts as gone too: reports, which
-- the server writes past all row rules, would tell its name.
create function app.drop_missing_site() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  if not exists (
    select from public.sites s where s.id = new.site_id and s.organization_id = new.organization_id
  ) then
    new.site_id := null;
  end if;
  return new;
end
$$;

-- Officers rewrite the text of their entries until the shift is over. All else stays as it was recorded, and the review of an
-- incident is the administrators' word. The office writes that back with the metadata that it has read: files that joined the
-- entry since then must stay.
create function app.protect_log_entry() returns trigger
language plpgsql set search_path = ''
as $$
declare
  review constant text[] := array['reviewed', 'reviewedAt', 'reviewedBy', 'reviewedByName'];
  sent public.log_entries := new;
begin
  if current_user <> 'authenticated' then
    return new;
  end if;
  if new.organization_id = app.admin_org() then
    if tg_op = 'UPDATE' and new.metadata is distinct from old.metadata then
      select coalesce(old.metadata, '{}') || coalesce(jsonb_object_agg(m.key, m.value), '{}') into new.metadata
      from jsonb_each(sent.metadata) m where m.key = any (review);
    end if;
    return new;
  end if;
  if tg_op = 'UPDATE' then
    new := old;
    new.content := sent.content;
  else
    new.metadata := sent.metadata - review;
  end if;
  return new;
end
$$;
-- A phone that slept while its officer went on to the next watch with another one names the last: what is recorded on it
-- belongs to the watch that was running, and its client is told. A checkpoint's code was read where it hangs.
create function app.follow_officer() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  running public.shifts;
begin
  select next.* into running
  from public.shifts named
  join public.shifts next on next.user_id = named.user_id and next.start_time >= named.end_time
  where named.id = new.shift_id
    and new."timestamp" > next.start_time and new."timestamp" <= coalesce(next.end_time, 'infinity')
  limit 1;
  if found then
    new.shift_id := running.id;
    new.organization_id := running.organization_id;
    new.site_id := running.site_id;
    -- How far the phone was from the site that it took for its own.
    new.metadata := (
      new.metadata
      - '{offSiteWarning,locationVerification,siteDistanceMeters,siteEffectiveDistanceMeters,siteRadiusMeters}'::text[]
    ) || jsonb_build_object('siteName', running.site_name);
  end if;
  return new;
end
$$;
create trigger follow_officer before insert on public.log_entries
  for each row when (new.type <> 'SCAN' and app.is_deed(new.type, new.metadata))
  execute function app.follow_officer();

create trigger cap_times before insert on public.log_entries
  for each row execute function app.cap_times('timestamp');
create trigger fill_organization before insert on public.log_entries
  for each row execute function app.fill_organization('user_id');
create trigger fill_profile_ref before insert on public.log_entries
  for each row execute function app.fill_profile_ref('user_id');
create trigger find_shift before insert on public.log_entries
  for each row execute function app.find_shift();
create trigger keep_columns before update on public.log_entries
  for each row execute function app.keep_columns('user_id', 'profile_ref', 'organization_id', 'shift_id');
create trigger protect_log_entry before insert or update on public.log_entries
  for each row execute function app.protect_log_entry();
-- Triggers run in the order of their names: by now the organisation is known.
create trigger unset_missing_site before insert or update of site_id on public.log_entries
  for each row execute function app.drop_missing_site();

-- The event of the same action says what its entry says, and goes with it: in its own words it would bring back a text that
-- its officer has taken back.
create function app.correct_event() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.shift_events set content = new.content, metadata = metadata || case
    when new.type = 'PATROL_SUMMARY' then jsonb_build_object('patrolEventDetails', new.metadata -> 'patrolEventDetails')
    else '{}'
  end
  where shift_id = new.shift_id and metadata ->> 'originalLogId' = new.id::text;
  return null;
end
$$;
create trigger correct_event after update on public.log_entries
  for each row when (new.content is distinct from old.content or new.type = 'PATROL_SUMMARY')
  execute function app.correct_event();

create function app.delete_events() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  delete from public.shift_events e using deleted d
  where e.shift_id = d.shift_id and e.metadata ->> 'originalLogId' = d.id::text;
  return null;
end
$$;
-- Once for all rows: a clean-up deletes months of them.
create trigger delete_events after delete on public.log_entries referencing old table as deleted
  for each statement execute function app.delete_events();

-- The summary of a walk repeats what was recorded on it, perhaps in other words: its list is corrected, and says the rest.
create function app.retell_walk() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  told constant text := case tg_op when 'UPDATE' then new.content end;
  moment constant numeric := round(extract(epoch from old."timestamp") * 1000);
begin
  update public.log_entries walk set
    content = 'Patrol completed. The timeline tells its events.',
    metadata = walk.metadata || jsonb_build_object('patrolEventDetails', (
      select coalesce(jsonb_agg(
        case when (event ->> 'timestamp')::numeric = moment then event || jsonb_build_object('content', told) else event end
      ), '[]')
      from jsonb_array_elements(walk.metadata -> 'patrolEventDetails') event
      where told is not null or (event ->> 'timestamp')::numeric <> moment
    ))
  where walk.shift_id = old.shift_id and walk.type = 'PATROL_SUMMARY'
    and moment between (walk.metadata ->> 'patrolStartTime')::numeric and (walk.metadata ->> 'patrolEndTime')::numeric;
  return null;
end
$$;
create trigger retell_walk after update on public.log_entries
  for each row when (old.type = 'OBSERVATION' and new.content <> old.content) execute function app.retell_walk();
create trigger retell_walk_without after delete on public.log_entries
  for each row when (current_user = 'authenticated' and old.type <> 'PATROL_SUMMARY') execute function app.retell_walk();

create function app.add_paths(known jsonb, added text[]) returns jsonb
language sql immutable set search_path = ''
as $$
  select coalesce(known, '[]') || to_jsonb(array(select path from unnest(added) path where known ? path is not true))
$$;

-- A phone may get the files of an entry through only days after it, when its officer has left the agency or was removed.
-- Answers whose files they are, and whether the entry still waits for any; without a row there is no such entry.
create function public.add_entry_files(
  p_entry_id uuid, p_photos text[] default '{}', p_videos text[] default '{}', p_is_last boolean default false
) returns table (organization_id uuid, is_pending boolean)
language plpgsql security definer set search_path = ''
as $$
declare
  entry public.log_entries;
  known jsonb;
begin
  select * into entry from public.log_entries e
  where e.id = p_entry_id and e.user_id = auth.uid() and e."timestamp" <= app.records_until()
    -- Whoever was on holiday, or seldom comes to a post's phone, brings them after weeks; but evidence must come to rest.
    and e.created_at > now() - interval '60 days'
  for update;
  known := entry.metadata;
  if known ? 'isUploadPending' and (p_is_last or cardinality(p_photos || p_videos) > 0) then
    -- An entry of a single photo names its path, every other one lists them, each kind under its own names.
    known := case when p_is_last then known - 'isUploadPending' else known end || case
      when known ? 'photos' then jsonb_build_object(
        'photos', app.add_paths(known -> 'photos', p_photos), 'videos', app.add_paths(known -> 'videos', p_videos)
      )
      when known ? 'storagePaths' then
        jsonb_build_object('storagePaths', app.add_paths(known -> 'storagePaths', p_photos))
      when cardinality(p_photos) > 0 then jsonb_build_object('storagePath', p_photos[1])
      else '{}'
    end;
    if not known ? 'photos' and cardinality(p_videos) > 0 then
      known := known || jsonb_build_object('videoStoragePaths', app.add_paths(known -> 'videoStoragePaths', p_videos));
      known := known || jsonb_build_object('videoCount', jsonb_array_length(known -> 'videoStoragePaths'));
    end if;
    update public.log_entries e set metadata = known where e.id = entry.id;
  end if;
  return query select entry.organization_id, coalesce(known ? 'isUploadPending', false) where entry.id is not null;
end
$$;
revoke execute on function public.add_entry_files from public, anon;

-- From when to when somebody was on watch, by what the office has corrected, too: many forget to end theirs.
create function app.read_hours(shift public.shifts, out start_time timestamptz, out end_time timestamptz)
language sql stable set search_path = ''
as $$
  select coalesce(t.start_time, shift.start_time), coalesce(t.end_time, shift.end_time, now())
  from (select) one left join public.time_logs t on t.shift_id = shift.id
$$;

-- When colleagues scanned the site's checkpoints during a shift, or reported an incident, which is of no checkpoint. Those who
-- were there for two hours of it at least, or came for a visit, shared its rounds, unlike a relief who comes early.
create function public.list_colleague_scans(p_shift_id uuid)
returns table (checkpoint_id text, scanned_at timestamptz, is_shared boolean)
language sql stable security definer set search_path = ''
as $$
  select case when e.type = 'SCAN' then e.metadata ->> 'checkpointId' end, greatest(e."timestamp", own.start_time),
    least(their.end_time, own.end_time) - greatest(their.start_time, own.start_time)
      >= least(interval '2 hours', (own.end_time - own.start_time) / 2)
      or (their.start_time > own.start_time and (
        their.end_time < own.end_time or (c.end_time is not null and their.end_time - their.start_time < interval '2 hours')
      ))
  from public.shifts s
  cross join lateral app.read_hours(s) own
  join public.shifts c on c.organization_id = s.organization_id and c.original_site_id = s.original_site_id
    and c.user_id <> s.user_id and c.start_time between own.start_time - interval '1 day' and own.end_time
  cross join lateral app.read_hours(c) their
  join public.log_entries e on e.shift_id = c.id and e.type in ('SCAN', 'INCIDENT')
    and e."timestamp" <= own.end_time
    -- Whoever looks in between two rounds has missed nothing that was visited before.
    and e."timestamp" >= case
      when e.type = 'SCAN' and their.end_time >= own.end_time and own.end_time - own.start_time < interval '2 hours'
      then least(their.start_time, own.start_time) else own.start_time
    end
  where s.id = p_shift_id and (
    -- The functions have looked already.
    auth.uid() is null or s.user_id = app.uid() or s.organization_id = app.admin_org() or app.is_operator()
  )
  order by e."timestamp"
$$;
revoke execute on function public.list_colleague_scans from public, anon;

-- "False alarm", or "the utility found no gas": what came of an incident stands in the next words of those at the site,
-- whichever tool they were written with. A column for whoever reads incidents: officers send their reports, too, and can't
-- read what the relief wrote.
create function public.later_notes(incident public.log_entries) returns text
language sql stable security definer set search_path = ''
as $$
  select string_agg(words, ' · ' order by note."timestamp")
  from public.log_entries note
  cross join lateral (select coalesce(
    substring(note.content from ' Uploaded: "(.+)"$'), substring(note.content from '^Manual Location Check-In\nNotes: (.+)$'),
    case when note.type = 'OBSERVATION' then regexp_replace(note.content, '^\[\w+\]\s*', '') end
  )) own (words)
  where incident.type = 'INCIDENT' and (note.shift_id = incident.shift_id or note.site_id = incident.site_id)
    and note.organization_id is not distinct from incident.organization_id
    -- Nobody may make one up to read another site's notes.
    and exists (select from public.log_entries known where known.id = incident.id and known is not distinct from incident)
    and note.type in ('OBSERVATION', 'IMAGE', 'SYSTEM') and note.audience <> 'internal'
    and note."timestamp" between incident."timestamp" and incident."timestamp" + interval '4 hours'
    and not exists (
      select from public.log_entries newer
      where newer.type = 'INCIDENT' and (newer.shift_id = incident.shift_id or newer.site_id = incident.site_id)
        and newer."timestamp" > incident."timestamp" and newer."timestamp" <= note."timestamp"
    )
$$;
revoke execute on function public.later_notes from public, anon;

-- The newest incidents of which these words were noted later. Few notes are about one: among all of them, others would be found
-- first. Row rules would keep the look at the hours after each incident from its index.
create function public.find_noted_incidents(
  p_organization_id uuid, p_search text, p_start timestamptz default '-infinity', p_end timestamptz default 'infinity',
  p_site_id uuid default null
) returns setof uuid
language plpgsql stable security definer set search_path = ''
as $$
declare
  pattern constant text := app.contains_pattern(p_search);
begin
  perform app.require(p_organization_id = app.admin_org() or app.is_operator());
  return query
    with possible as materialized (
      select e as incident from public.log_entries e
      where e.organization_id = p_organization_id and e.type = 'INCIDENT' and e."timestamp" between p_start and p_end
        and (p_site_id is null or e.site_id = p_site_id)
        and exists (
          select from public.log_entries note
          where note.site_id = e.site_id and note."timestamp" between e."timestamp" and e."timestamp" + interval '4 hours'
            and note.type in ('OBSERVATION', 'IMAGE', 'SYSTEM') and note.content ilike pattern
        )
    )
    select (incident).id from possible where public.later_notes(incident) ilike pattern
    order by (incident)."timestamp" desc limit 50;
end
$$;
revoke execute on function public.find_noted_incidents from public, anon;
