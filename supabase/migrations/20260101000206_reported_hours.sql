-- The client reads a shift's report, the officer is paid its hours: both tell the same times, whichever comes or changes
-- first.

-- The paid hours follow a correction of the report in the same moment, or neither changes. Nobody has approved the new
-- ones: they are shown as adjusted, as after a correction of the timesheet itself.
create function app.correct_hours() returns trigger
language plpgsql set search_path = ''
as $$
begin
  update public.time_logs t set
    start_time = case when new.shift_start_time = old.shift_start_time then t.start_time else new.shift_start_time end,
    end_time = new.shift_end_time,
    date = new.date,
    status = case when t.status = 'APPROVED' then 'ADJUSTED' else t.status end
  where t.shift_id = new.shift_id;
  return null;
end
$$;
create trigger correct_hours after update on public.shift_reports
  for each row when (new.corrected_at is distinct from old.corrected_at) execute function app.correct_hours();

create function app.tell_end(metadata jsonb, report public.shift_reports) returns jsonb
language sql immutable set search_path = ''
as $$
  select metadata || jsonb_build_object(
    'endTime', round(extract(epoch from report.shift_end_time) * 1000),
    'shiftDurationMs', round(extract(epoch from report.shift_end_time - report.shift_start_time) * 1000)
  )
$$;

-- Begin and end of the shift in its timeline and among its events tell the corrected times, too. All else that was recorded
-- keeps its own.
create function app.correct_boundaries() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.log_entries e set "timestamp" = new.shift_start_time
  where e.shift_id = new.shift_id and e.metadata ->> 'action' = 'PATROL_START'
    and new.shift_start_time <> old.shift_start_time;
  update public.log_entries e set
    "timestamp" = new.shift_end_time, metadata = app.tell_end(e.metadata, new)
  where e.shift_id = new.shift_id and e.metadata ->> 'action' = 'PATROL_END';
  update public.shift_events e set
    "timestamp" = case e.event_type when 'SHIFT_START' then new.shift_start_time else new.shift_end_time end
  where e.shift_id = new.shift_id and e.event_type in ('SHIFT_START', 'SHIFT_END');
  -- Whoever approves or pays these hours need not ask again when the watch ended.
  update public.time_logs t set metadata = t.metadata - '{autoEnded,unheardEnd,endStated,endDistance}'::text[]
  where t.shift_id = new.shift_id and new.shift_end_time <> old.shift_end_time;
  return null;
end
$$;
create trigger correct_boundaries after update on public.shift_reports
  for each row when (new.corrected_at is distinct from old.corrected_at) execute function app.correct_boundaries();

-- Whoever pays has to look at hours that ended later than anybody knew, and again where they were still longer.
create function app.tell_later_end(report public.shift_reports, ended timestamptz, news text) returns void
language sql security definer set search_path = ''
as $$
  insert into public.admin_alerts (type, details, officer_id, organization_id, occurred_at, metadata)
  select
    'SHIFT_EXTENDED',
    concat(coalesce(report.guard_name, 'An officer'), ' at ' || report.site_name, ': the phone says only now that ', news),
    report.guard_id, report.organization_id, ended,
    jsonb_strip_nulls(jsonb_build_object(
      'siteName', report.site_name, 'actionUrl', '/dashboard/personnel/' || report.guard_id, 'shiftId', report.shift_id
    ))
  where ended > report.shift_end_time + interval '5 minutes' and not exists (
    select from public.admin_alerts a
    where a.officer_id = report.guard_id and a.type = 'SHIFT_EXTENDED' and a.metadata ->> 'shiftId' = report.shift_id::text
      and a.occurred_at > ended - interval '30 minutes'
  )
$$;

-- So does an end that the phone hands in after the correction. Whoever corrected the hours did not know of a later one.
create function app.correct_late_end() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  report public.shift_reports;
begin
  select * into report from public.shift_reports r where r.shift_id = new.shift_id and r.is_corrected;
  if found then
    perform app.tell_later_end(
      report, new."timestamp", 'the watch ended later than your corrected hours. Please check them.'
    );
    new."timestamp" := report.shift_end_time;
    new.metadata := app.tell_end(new.metadata, report);
  end if;
  return new;
end
$$;
-- Triggers run in the order of their names: by now the shift is known.
create trigger tell_corrected_end before insert on public.log_entries
  for each row when (new.metadata ->> 'action' = 'PATROL_END') execute function app.correct_late_end();

-- A phone that was started only to sign off leaves a shift too short to be paid, until its times are corrected.
create function app.add_corrected_hours() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  insert into public.time_logs (shift_id, user_id, organization_id, date, start_time, end_time, metadata)
  select s.id, new.guard_id, new.organization_id, new.date, s.start_time, new.shift_end_time,
    jsonb_strip_nulls(jsonb_build_object('siteName', new.site_name))
  from public.shifts s
  where s.id = new.shift_id and s.status = 'COMPLETED'
  on conflict (shift_id) do nothing;
  return null;
end
$$;
create trigger add_corrected_hours after update on public.shift_reports
  for each row when (new.corrected_at is distinct from old.corrected_at) execute function app.add_corrected_hours();

-- Hours that an administrator adjusted while the report still waited on the phone hold for the report too.
create function app.adopt_adjusted_hours() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  hours public.time_logs;
begin
  select * into hours from public.time_logs t
  where t.shift_id = new.shift_id and t.status = 'ADJUSTED'
    and (t.start_time, t.end_time) is distinct from (new.shift_start_time, new.shift_end_time);
  if found then
    new.original_shift_start_time := new.shift_start_time;
    new.original_shift_end_time := new.shift_end_time;
    new.shift_start_time := hours.start_time;
    new.shift_end_time := hours.end_time;
    new.date := hours.date;
    new.is_corrected := true;
    new.corrected_at := hours.updated_at;
  end if;
  return new;
end
$$;
-- Triggers run in the order of their names: by now, what an officer claims to be a correction is gone.
create trigger take_adjusted_hours before insert on public.shift_reports
  for each row execute function app.adopt_adjusted_hours();

-- A phone without a network sends no heartbeats: a shift that was ended by them has hardly any hours, or none. The report
-- may wait on that phone for days, but knows when the officer left, also where somebody else ended the shift hours later.
-- An administrator still has to approve these hours, also where shorter ones were approved meanwhile. A plain report knows no
-- more than the shift itself.
create function app.complete_hours() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  shift constant uuid := to_jsonb(new) ->> tg_argv[0];
begin
  -- The report may come while a job closes the shift: whichever is second waits here until it sees the other.
  perform from public.shifts s where s.id = shift for share;
  insert into public.time_logs as t (shift_id, user_id, organization_id, date, start_time, end_time, metadata)
  select s.id, r.guard_id, r.organization_id, r.date, r.shift_start_time, r.shift_end_time,
    jsonb_strip_nulls(jsonb_build_object(
      'siteName', r.site_name,
      'endStated', r.is_end_stated,
      'endDistance', case when r.end_location_verified is false then r.distance_from_site_at_end end
    ))
  from public.shift_reports r
  join public.shifts s on s.id = r.shift_id and s.status = 'COMPLETED'
  where r.shift_id = shift
    and r.is_corrected is not true
    and r.is_plain is not true
    and r.shift_end_time between r.shift_start_time + interval '1 minute' and now()
  on conflict (shift_id) do update
  set end_time = excluded.end_time, date = excluded.date, status = 'PENDING',
    -- A report that is sent again takes no mark away.
    metadata = excluded.metadata || coalesce(t.metadata - '{autoEnded,unheardEnd}'::text[], '{}')
  where case t.status
    when 'PENDING' then t.end_time < excluded.end_time + interval '1 minute' or t.created_at <> now()
    when 'APPROVED' then t.end_time not between excluded.end_time - interval '1 minute' and excluded.end_time + interval '1 minute'
  end;
  -- The office's feed shows the end of the patrol beside the report.
  if found then
    update public.shift_events e set "timestamp" = t.end_time from public.time_logs t
    where t.shift_id = shift and e.shift_id = shift and e.event_type = 'SHIFT_END';
  end if;
  return null;
end
$$;
-- An officer who gets no answer ends the shift again, and so saves a later end.
create trigger complete_hours after insert or update of shift_end_time on public.shift_reports
  for each row execute function app.complete_hours('shift_id');
create trigger complete_hours after update of status on public.shifts
  for each row when (new.status = 'COMPLETED' and old.status <> 'COMPLETED')
  execute function app.complete_hours('id');

-- The report is the officer's last word of a shift. A phone that lost its network, or died, before it could tell the end as
-- well sends the report later: then the shift ended when that says.
create function app.end_with_report() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  perform public.close_shift(s.user_id, least(new.shift_end_time, now()), p_shift_id => s.id)
  from public.shifts s where s.id = new.shift_id and s.status <> 'COMPLETED';
  return null;
end
$$;
create trigger end_shift after insert on public.shift_reports
  for each row execute function app.end_with_report();

-- The office may have ended the watch of a silent phone, and look for its officer: whoever reports is heard again.
create function app.hear_author() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.guards set updated_at = now() where user_id = new.guard_id and status = 'OFF_DUTY';
  return null;
end
$$;
create trigger hear_author after insert on public.shift_reports
  for each row when (new.guard_id = auth.uid()) execute function app.hear_author();
-- Administrators who patrol correct their own hours at a desk.
create trigger hear_author_again after update of shift_end_time on public.shift_reports
  for each row when (new.guard_id = auth.uid() and new.corrected_at is not distinct from old.corrected_at)
  execute function app.hear_author();

-- A shift that ended by itself, when its phone was last heard, or that the office ended while its officer was in a cellar,
-- lasted as long as its officer worked: until the last of what that phone hands in later. The office has to approve these
-- hours too; once it has adjusted them, or the officer has reported, they stay. No shift lasts for a day: what a phone records
-- after one, not knowing of the end, is no part of it.
create function app.extend_shift() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  shift public.shifts;
begin
  if not exists (
    select from public.shifts s
    where s.id = new.shift_id and s.status = 'COMPLETED'
      and new."timestamp" > s.end_time and new."timestamp" < s.start_time + interval '1 day'
  ) then
    return null;
  end if;
  perform app.take_turn(new.user_id);
  update public.shifts s set end_time = least(new."timestamp", now(), app.next_start(s.user_id, s.start_time))
  where s.id = new.shift_id
    and s.end_time < least(new."timestamp", now(), app.next_start(s.user_id, s.start_time))
    and not exists (select from public.time_logs t where t.shift_id = s.id and t.status = 'ADJUSTED')
    and not exists (
      select from public.shift_reports r where r.shift_id = s.id and (r.is_plain is not true or r.is_corrected)
    )
  returning * into shift;
  if found then
    update public.time_logs t set end_time = shift.end_time, status = 'PENDING' where t.shift_id = shift.id;
    perform app.log_hours(shift, shift.end_time, null, 'autoEnded');
    update public.shift_reports r set shift_end_time = shift.end_time where r.shift_id = shift.id;
    update public.shift_events e set "timestamp" = shift.end_time
    where e.shift_id = shift.id and e.event_type = 'SHIFT_END';
  end if;
  return null;
end
$$;
create trigger extend_shift after insert on public.log_entries
  for each row when (new.shift_id is not null and app.is_deed(new.type, new.metadata))
  execute function app.extend_shift();
