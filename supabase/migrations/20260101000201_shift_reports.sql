create table public.shift_reports (
  id uuid primary key default gen_random_uuid(),
  organization_id uuid references public.organizations on delete cascade,
  guard_id uuid not null,
  shift_id uuid references public.shifts on delete set null,
  profile_ref uuid,
  guard_name text,
  site_id uuid,
  site_name text,
  site_address text,
  client_name text,
  -- The site's. Like its name, address and client, as the shift has kept them.
  timezone text,
  summary text not null default '',
  status text not null check (status in ('COMPLETED', 'PENDING', 'INCIDENT_REVIEW')),
  date date not null,
  -- As it was recorded; see `time_logs`.
  first_date date not null,
  duration_hours double precision,
  compliance_score double precision,
  verification_confidence double precision,
  vc_tier text check (vc_tier in ('EXCELLENT', 'GOOD', 'WEAK', 'UNVERIFIED')),
  vc_breakdown jsonb,
  shift_start_time timestamptz,
  shift_end_time timestamptz,
  -- The officer entered the end, as of a watch that nobody signed out of.
  is_end_stated boolean,
  end_location_verified boolean,
  distance_from_site_at_end double precision,
  end_location_lat double precision,
  end_location_lng double precision,
  handoff_notes text,
  handoff_to_guard_id uuid,
  handoff_to_guard_name text,
  handoff_acknowledged_at timestamptz,
  handoff_acknowledged_by jsonb,
  handoff_from_report_id uuid,
  is_corrected boolean,
  corrected_at timestamptz,
  corrected_by uuid,
  correction_reason text,
  original_shift_start_time timestamptz,
  original_shift_end_time timestamptz,
  -- Of what a mail has told, the next one tells the changes, those of `compliance_score` too; see `time_logs`.
  earlier_times jsonb not null default '[]',
  -- Written by the jobs from the shift's records, until the officer's own arrives.
  is_plain boolean,
  -- How many scans, incidents and observations it tells; null from older apps.
  told_entries integer,
  -- When the jobs wrote it anew, since it lacked some.
  renewed_at timestamptz,
  -- What regular mails say beside `compliance_score`: which checkpoints nobody visited, or that rounds were late.
  rounds_remark text,
  -- Whether the office had looked at each incident, as a clean-up found it before it deleted them.
  was_reviewed boolean,
  -- When it came to its present client, if that was entered late: mails until then have left it out.
  given_at timestamptz,
  -- Not for the first time: it may have been told there before.
  is_given_again boolean,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  constraint guard_id foreign key (profile_ref) references public.profiles on delete set null
);
-- One report a shift, also when its start is corrected: a repeated save meets this key, and the app updates the row.
create unique index on public.shift_reports (guard_id, coalesce(original_shift_start_time, shift_start_time));
create index on public.shift_reports (organization_id, date desc, created_at desc);
create index on public.shift_reports (organization_id, first_date);
create index on public.shift_reports (organization_id, created_at desc);
create index on public.shift_reports (guard_id, date desc);
create index on public.shift_reports (site_id, date);
create index on public.shift_reports (site_id, shift_end_time desc);
create index on public.shift_reports (profile_ref);
create index on public.shift_reports (shift_id);
create index on public.shift_reports (organization_id, updated_at) where earlier_times <> '[]';

alter table public.shift_reports enable row level security;
create policy "Officers read their reports, administrators all" on public.shift_reports for select to authenticated
  using (
    (guard_id = (select app.uid()) and organization_id is not distinct from (select app.org()))
    or organization_id = (select app.admin_org())
    or (select app.is_operator())
    -- A report that is being filed right now: the answer holds it.
    or (guard_id = (select auth.uid()) and updated_at = now())
  );
create policy "Members read handoff notes meant for them" on public.shift_reports for select to authenticated
  using (
    handoff_notes is not null
    and (handoff_to_guard_id is null or handoff_to_guard_id = (select app.uid()))
    and organization_id = (select app.org())
  );
create policy "Officers file their reports, administrators any" on public.shift_reports for insert to authenticated
  with check (
    (
      guard_id = (select auth.uid())
      and coalesce(shift_start_time, created_at) <= (select app.records_until())
      -- `fill_shift` has found or made an own one, with its agency.
      and (shift_id is not null or organization_id is not distinct from (select app.org()))
      -- That is for the next officer to say.
      and handoff_acknowledged_at is null
      and handoff_acknowledged_by is null
    )
    or (organization_id = (select app.admin_org()) and app.in_org(guard_id::text))
  );
-- What of it, `protect_shift_report` decides.
create policy "Officers change their reports, administrators all" on public.shift_reports
  for update to authenticated
  using (
    organization_id = (select app.admin_org())
    or (
      guard_id = (select app.uid())
      and (is_plain or organization_id is not distinct from (select app.org()))
    )
  )
  -- The report that takes the place of a plain one is closed from then on.
  with check (organization_id = (select app.admin_org()) or guard_id = (select app.uid()));
create policy "Members acknowledge handoff notes meant for them" on public.shift_reports for update to authenticated
  using (
    handoff_notes is not null
    and (handoff_to_guard_id is null or handoff_to_guard_id = (select app.uid()))
    and organization_id = (select app.org())
  );

create function app.protect_shift_report() returns trigger
language plpgsql set search_path = ''
as $$
declare
  sent public.shift_reports := new;
begin
  if current_user = 'authenticated' then
    -- The officer's own report takes the place of a plain one, days later too. Corrected times hold for both.
    if old.is_plain and old.guard_id = app.uid()
      and (new.summary, new.shift_end_time) is distinct from (old.summary, old.shift_end_time)
    then
      new.is_plain := null;
      if old.is_corrected then
        new.shift_end_time := old.shift_end_time;
      end if;
    -- An incoming officer acknowledges the note; the report stays its author's, and a corrected one the administrators'. Of
    -- two phones on which somebody ended the same shift, the later one tells it.
    elsif not app.is_admin() and (
      old.guard_id <> app.uid() or old.is_corrected or not app.is_open(old.shift_start_time, old.created_at)
    ) or new.corrected_at is not distinct from old.corrected_at and (
      new.shift_end_time < old.shift_end_time or old.is_corrected and new.shift_end_time > old.shift_end_time
    ) then
      new := old;
      -- It may have waited for a network until the report was closed.
      if old.guard_id = app.uid() and old.is_corrected is not true and sent.shift_end_time > old.shift_end_time then
        new.shift_end_time := sent.shift_end_time;
      end if;
    elsif new.corrected_at is distinct from old.corrected_at or new.corrected_by is distinct from old.corrected_by then
      new.corrected_by := app.uid();
    end if;
    -- Whoever corrects the start may sit in another time zone: its date is that of the site.
    new.date := case when new.shift_start_time = old.shift_start_time then old.date
      else coalesce(app.shift_clock(new.shift_id, new.shift_start_time), new.date) end;
    -- Everybody acknowledges for oneself alone: the note stays open for the others. Two may do so at once, each sending
    -- back the whole record as it was read.
    new.handoff_acknowledged_at := case when app.uid() = old.handoff_to_guard_id and app.uid() <> old.guard_id
      then sent.handoff_acknowledged_at else old.handoff_acknowledged_at end;
    new.handoff_acknowledged_by := case when sent.handoff_acknowledged_by ? app.uid()::text
      then coalesce(old.handoff_acknowledged_by, '{}')
        || jsonb_build_object(app.uid(), now())
      else old.handoff_acknowledged_by end;
    -- The notes of both phones stand, and nobody has read the second.
    new.handoff_notes := old.handoff_notes;
    if (old.guard_id = app.uid() or app.is_admin()) and strpos(concat(old.handoff_notes), sent.handoff_notes) = 0 then
      new.handoff_notes := concat_ws(E'\n\n', old.handoff_notes, sent.handoff_notes);
      new.handoff_acknowledged_at := null;
      new.handoff_acknowledged_by := null;
    end if;
  end if;
  return new;
end
$$;
-- Other marks that are not the officer's to set are dropped without an error. Without this one, the new times would be
-- saved and nobody would see that they are a correction.
create function app.refuse_correction() returns trigger
language plpgsql set search_path = ''
as $$
begin
  raise exception 'Only administrators correct the times of a report' using errcode = '42501';
end
$$;
create trigger admins_correct before update on public.shift_reports
  for each row when (
    current_user = 'authenticated' and new.corrected_at is distinct from old.corrected_at and not app.is_admin()
  )
  execute function app.refuse_correction();
create trigger cap_times before insert or update on public.shift_reports
  for each row execute function app.cap_times('shift_end_time', 'date');
create trigger fill_organization before insert on public.shift_reports
  for each row execute function app.fill_organization('guard_id');
create trigger fill_profile_ref before insert on public.shift_reports
  for each row execute function app.fill_profile_ref('guard_id');

-- Clients read this name: it is the officer's own, whatever the phone sends.
create function app.fill_guard_name() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  new.guard_name := coalesce((select p.name from public.profiles p where p.id = new.guard_id), new.guard_name);
  return new;
end
$$;
create trigger fill_guard_name before insert on public.shift_reports
  for each row when (current_user = 'authenticated') execute function app.fill_guard_name();

create trigger fill_shift before insert on public.shift_reports
  for each row execute function app.fill_shift('guard_id', 'shift_start_time', 'shift_end_time');
-- A phone without a line goes on with a watch that its officer has left for the next one. Who begins at the wrong site and
-- ends that at once has left nothing.
create function app.end_before_next_watch() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  next_start constant timestamptz := (
    select min(n.start_time) from public.shifts s
    join public.shifts n on n.user_id = s.user_id and n.start_time > s.start_time
    where s.id = new.shift_id and coalesce(n.end_time, now()) >= n.start_time + interval '1 minute'
  );
begin
  new.shift_end_time := least(new.shift_end_time, next_start);
  return new;
end
$$;
-- Triggers run in the order of their names: by now the shift is known, and not yet decided which times stand.
create trigger leave_next_watch before insert on public.shift_reports
  for each row when (current_user = 'authenticated' and new.shift_end_time is not null)
  execute function app.end_before_next_watch();
create trigger leave_next_watch_again before update of shift_end_time on public.shift_reports
  for each row when (current_user = 'authenticated' and new.corrected_at is not distinct from old.corrected_at)
  execute function app.end_before_next_watch();

-- The length is that of the stored times, whoever has set them.
create function app.work_out_length() returns trigger
language plpgsql set search_path = ''
as $$
begin
  new.duration_hours := round(extract(epoch from new.shift_end_time - new.shift_start_time) / 3600, 2);
  return new;
end
$$;
-- Triggers run in the order of their names: by now it is decided which times stand.
create trigger work_out_length before insert or update on public.shift_reports
  for each row when (new.shift_start_time is not null and new.shift_end_time is not null)
  execute function app.work_out_length();

-- Clients read where the officer was during the watch, not where the phone was hours later, perhaps at home.
create function app.forget_place_of_tap() returns trigger
language plpgsql set search_path = ''
as $$
begin
  new.end_location_lat := null;
  new.end_location_lng := null;
  new.end_location_verified := null;
  new.distance_from_site_at_end := null;
  return new;
end
$$;
create trigger work_out_place before insert or update on public.shift_reports
  for each row when (new.original_shift_end_time > new.shift_end_time + interval '15 minutes')
  execute function app.forget_place_of_tap();

create function app.end_path() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.guard_paths p set shift_id = null
  where p.shift_id = new.shift_id and p."timestamp" > new.shift_end_time;
  update public.guard_paths p set shift_id = new.shift_id
  where p.user_id = new.guard_id and p.shift_id is null
    and p."timestamp" between new.shift_start_time and new.shift_end_time;
  return null;
end
$$;
create trigger end_path after insert or update of shift_start_time, shift_end_time on public.shift_reports
  for each row when (new.shift_id is not null) execute function app.end_path();

-- What waited on the phone.
create function app.leave_ended_path() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  if exists (
    select from public.shift_reports r where r.shift_id = new.shift_id and r.shift_end_time < new."timestamp"
  ) then
    new.shift_id := null;
  end if;
  return new;
end
$$;
-- Triggers run in the order of their names: by now the shift is known.
create trigger leave_ended_path before insert on public.guard_paths
  for each row execute function app.leave_ended_path();

create trigger keep_columns before update on public.shift_reports
  for each row execute function app.keep_columns(
    'organization_id', 'guard_id', 'guard_name', 'shift_id', 'profile_ref', 'created_at', 'first_date',
    'site_id', 'site_name', 'site_address', 'client_name', 'timezone', 'earlier_times'
  );
create function app.copy_place_of_shift() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  shift public.shifts;
begin
  select * into shift from public.shifts s where s.id = new.shift_id;
  new.site_id := coalesce(shift.original_site_id, new.site_id);
  new.site_name := coalesce(shift.site_name, new.site_name);
  new.site_address := coalesce(shift.site_address, new.site_address);
  new.client_name := coalesce(shift.client_name, new.client_name);
  new.timezone := shift.timezone;
  new.date := coalesce(app.shift_clock(shift.id, new.shift_start_time), new.date);
  return new;
end
$$;
-- Triggers run in the order of their names: by now the shift is known.
create trigger name_place before insert on public.shift_reports
  for each row execute function app.copy_place_of_shift();
create trigger keep_upkeep before insert or update on public.shift_reports
  for each row execute function app.keep_columns(
    'is_plain', 'renewed_at', 'rounds_remark', 'was_reviewed', 'given_at', 'is_given_again'
  );
create trigger keep_corrections before insert or update on public.shift_reports
  for each row when (not app.is_admin()) execute function app.keep_columns(
    'is_corrected', 'corrected_at', 'corrected_by', 'correction_reason',
    'original_shift_start_time', 'original_shift_end_time'
  );
-- It tells which shift the report is about, and its date.
create trigger keep_start before update on public.shift_reports
  for each row when (not app.is_admin()) execute function app.keep_columns('shift_start_time');
create trigger protect_shift_report before update on public.shift_reports
  for each row execute function app.protect_shift_report();
-- Which rounds were missed is looked up after the report, mostly before a mail tells it.
create function app.may_be_told(report public.shift_reports) returns boolean
language plpgsql stable security definer set search_path = ''
as $$
begin
  return exists (
    select from public.scheduled_reports s where s.organization_id = report.organization_id and s.told_at > report.created_at
  );
end
$$;
-- Triggers run in the order of their names: by now it is decided which times stand.
create trigger remember_earlier_times before update on public.shift_reports
  for each row when (
    (new.shift_start_time, new.shift_end_time, new.compliance_score)
      is distinct from (old.shift_start_time, old.shift_end_time, old.compliance_score)
    or new.rounds_remark is distinct from old.rounds_remark and app.may_be_told(old)
  )
  execute function app.note_earlier_times('shift_start_time', 'shift_end_time', 'compliance_score', 'rounds_remark');
create trigger tell_first_date before insert on public.shift_reports
  for each row execute function app.keep_first_date();
create trigger touch_updated_at before update on public.shift_reports
  for each row execute function app.touch_updated_at();
-- To officers who have left, the plain report of their shift is closed: their own, which waited on the phone, takes its
-- place. Mails that have told the shift know it by its first date and creation, and corrected times hold for both.
create function app.replace_plain_report() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  plain public.shift_reports;
  kept text[] := '{id,created_at,first_date,given_at,is_given_again}';
begin
  -- Another time would keep the report out of the scheduled ones.
  if new.created_at <> now() or new.earlier_times <> '[]' then
    raise exception 'When a report was filed, and what it told before, is the server''s word' using errcode = '42501';
  end if;
  delete from public.shift_reports r
  where r.shift_id = new.shift_id and r.is_plain and r.organization_id is distinct from app.org()
  returning * into plain;
  if found then
    if plain.is_corrected then
      kept := kept || '{
        date,shift_start_time,shift_end_time,duration_hours,is_corrected,corrected_at,corrected_by,correction_reason,
        original_shift_start_time,original_shift_end_time
      }';
    end if;
    new := jsonb_populate_record(new, (
      select jsonb_object_agg(name, to_jsonb(plain) -> name) from unnest(kept) name
    ));
    -- Clients read the plain one's times: the next mail tells them the true ones.
    new.earlier_times := plain.earlier_times || jsonb_build_object(
      'until', now(), 'shift_start_time', plain.shift_start_time, 'shift_end_time', plain.shift_end_time,
      'compliance_score', plain.compliance_score, 'rounds_remark', plain.rounds_remark
    );
  end if;
  return new;
end
$$;
-- Triggers run in the order of their names: after this one, none may set times or dates.
create trigger use_place_of_plain before insert on public.shift_reports
  for each row when (new.guard_id = auth.uid()) execute function app.replace_plain_report();

-- The text in which administrators search. This collation ignores case several times faster than the database's own.
create function app.report_text(id uuid, guard_name text, site_name text, summary text) returns text
language sql immutable
as $$ select id::text || ' ' || coalesce(guard_name, '') || ' ' || coalesce(site_name, '') || ' ' || summary $$;
-- With entries waiting beside it, the database would rather read all reports than the index.
create extension if not exists pg_trgm with schema extensions;
create index on public.shift_reports using gin (
  (app.report_text(id, guard_name, site_name, summary) collate pg_c_utf8) extensions.gin_trgm_ops
) with (fastupdate = off);

-- An organisation's newest reports among those looked for; '' as the site means those without one. Row rules would keep
-- a search from its index.
create function public.find_shift_reports(
  p_organization_id uuid, p_limit integer, p_start_date date = '-infinity', p_end_date date = 'infinity',
  p_search text = '', p_status text = null, p_site_id text = null, p_guard_id uuid = null
) returns setof public.shift_reports
language plpgsql stable security definer set search_path = '' set plan_cache_mode = force_custom_plan
as $$
declare
  pattern constant text := app.contains_pattern(p_search);
  recent constant date := coalesce((
    select r.date from public.shift_reports r where r.organization_id = p_organization_id
    order by r.date desc offset 3 * p_limit limit 1
  ), '-infinity');
  first_day date;
  last_day date;
  by_index boolean;
  missing integer := p_limit;
  found_count integer;
begin
  perform app.require(p_organization_id = app.admin_org() or app.is_operator());
  -- First the recent reports, read one by one: they hold enough hits of a frequent word, of which the index would return
  -- thousands. Only what is missing then is looked up in the index. `|| ''`, which changes nothing, keeps the first
  -- search off the index; the database would always choose it.
  for first_day, last_day, by_index in
    values (greatest(p_start_date - 1, recent), p_end_date, false), (p_start_date - 1, least(p_end_date, recent - 1), true)
  loop
    return query
      select r.* from public.shift_reports r
      where r.organization_id = coalesce(p_organization_id, r.organization_id)
        and r.date between first_day and last_day
        -- The night before guards the first morning.
        and case when r.date < p_start_date then app.shift_clock(r.shift_id, r.shift_end_time) > p_start_date else true end
        and (p_search = '' or case when by_index
          then app.report_text(r.id, r.guard_name, r.site_name, r.summary) collate pg_c_utf8 ilike pattern
          else app.report_text(r.id, r.guard_name, r.site_name, r.summary) || '' collate pg_c_utf8 ilike pattern
        end)
        and (p_status is null or r.status = p_status)
        and (p_site_id is null or coalesce(r.site_id::text, '') = p_site_id)
        and (p_guard_id is null or r.guard_id = p_guard_id)
      order by r.date desc, r.created_at desc
      limit missing;
    get diagnostics found_count = row_count;
    missing := missing - found_count;
  end loop;
end
$$;
revoke execute on function public.find_shift_reports from public, anon;

-- Links by which people without an account read one report. Only the hash is kept: whoever reads the database cannot
-- open them. Written by functions alone.
create table public.report_share_links (
  id uuid primary key default gen_random_uuid(),
  report_id uuid not null,
  organization_id uuid not null references public.organizations on delete cascade,
  token_hash text not null unique,
  created_by uuid,
  created_at timestamptz not null default now(),
  expires_at timestamptz not null default now() + interval '30 days'
);
create index on public.report_share_links (report_id);

-- The same as `mayShareReport` of the functions.
create function app.may_share_report(report_id uuid) returns boolean
language plpgsql stable security definer set search_path = ''
as $$
begin
  return exists (
    select from public.shift_reports r
    where r.id = report_id and r.organization_id = app.org() and (r.guard_id = app.uid() or app.is_admin())
  );
end
$$;

alter table public.report_share_links enable row level security;
create policy "Whoever may share a report sees its open links" on public.report_share_links for select to authenticated
  using (expires_at > now() and app.may_share_report(report_id));

-- Ends all links to a report, those in its PDFs too: nobody can tell which one went to the wrong reader.
create function public.stop_sharing_report(p_report_id uuid) returns void
language plpgsql security definer set search_path = ''
as $$
begin
  perform app.require(app.may_share_report(p_report_id));
  update public.report_share_links l set expires_at = now() where l.report_id = p_report_id and l.expires_at > now();
  if found then
    perform public.log_audit_event(
      null, null, 'report_sharing_stopped', 'shift_report', r.id::text, concat_ws(' - ', r.guard_name, r.site_name)
    )
    from public.shift_reports r where r.id = p_report_id;
  end if;
end
$$;
revoke execute on function public.stop_sharing_report from public, anon;
