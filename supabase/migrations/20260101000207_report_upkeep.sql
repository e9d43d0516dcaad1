-- Every shift has a report, and every report tells all that was recorded: what the function `run-jobs` sees to.

-- Shifts whose report, if they have one, nobody has held yet against what was recorded since it was written.
create table app.unchecked_reports (
  shift_id uuid primary key references public.shifts on delete cascade,
  due_at timestamptz not null default now()
);

-- Phones know their own entries, perhaps not all of them. Some come days later, perhaps to a shift that had nothing to
-- report before: its phone was silent from the first minute.
create function app.uncheck_report() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  -- What the office writes is no sign of the phone, nor is the text of corrected times.
  update public.shifts s set is_unheard = false
  where s.id = new.shift_id and s.is_unheard and tg_op = 'INSERT'
    and coalesce(auth.uid(), s.user_id) = s.user_id;
  insert into app.unchecked_reports (shift_id)
  select s.id from public.shifts s
  where s.id = new.shift_id and s.organization_id is not null and (
    s.status = 'COMPLETED' or exists (select from public.shift_reports r where r.shift_id = s.id)
  )
  on conflict (shift_id) do update set due_at = now();
  return null;
end
$$;
create trigger uncheck_report after insert on public.shift_reports
  for each row when (new.is_plain is not true) execute function app.uncheck_report();
create trigger uncheck_changed_report after update of summary on public.shift_reports
  for each row when (current_user = 'authenticated' and new.summary <> old.summary) execute function app.uncheck_report();
create trigger uncheck_report after insert on public.log_entries
  for each row when (new.shift_id is not null and app.is_deed(new.type, new.metadata))
  execute function app.uncheck_report();

-- Colleagues' reports say what nobody has visited, and when somebody came as a relief: they may say otherwise now.
create function app.uncheck_colleagues(p_shift_id uuid, p_start timestamptz, p_end timestamptz) returns void
language sql security definer set search_path = ''
as $$
  insert into app.unchecked_reports (shift_id)
  select c.id from public.shifts s
  join public.shifts c on c.organization_id = s.organization_id and c.original_site_id = s.original_site_id
    and c.user_id <> s.user_id and c.start_time between p_start - interval '1 day' and p_end and c.end_time >= p_start
  where s.id = p_shift_id and c.status = 'COMPLETED'
  on conflict (shift_id) do update set due_at = now()
$$;

-- The scan may come from a phone that had no line.
create function app.uncheck_scanned() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  perform app.uncheck_colleagues(new.shift_id, new."timestamp", new."timestamp");
  return null;
end
$$;
create trigger uncheck_colleagues after insert on public.log_entries
  for each row when (new.type = 'SCAN' and new.shift_id is not null) execute function app.uncheck_scanned();

create function app.uncheck_worked() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  perform app.uncheck_colleagues(new.shift_id, new.start_time, new.end_time);
  return null;
end
$$;
create trigger uncheck_colleagues after insert or update of start_time, end_time on public.time_logs
  for each row execute function app.uncheck_worked();

-- While a phone may still bring scans, nothing is called missed.
create function app.uncheck_heard() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  insert into app.unchecked_reports (shift_id) select new.id where new.organization_id is not null
  on conflict (shift_id) do update set due_at = now();
  perform app.uncheck_colleagues(new.id, new.start_time, new.end_time);
  return null;
end
$$;
create trigger uncheck_heard after update of is_unheard on public.shifts
  for each row when (old.is_unheard and not new.is_unheard) execute function app.uncheck_heard();

-- A phone that is heard again, and learns that its watch has ended, brings within seconds what it still had: the shift is told
-- whole. Not when the officer goes on with another phone.
create function app.hear_phone() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.shifts s set is_unheard = false
  where s.is_unheard
    and s.id = (select l.id from public.shifts l where l.user_id = new.user_id order by l.start_time desc limit 1);
  return null;
end
$$;
create trigger hear_phone after update on public.guards
  for each row when (new.status = 'OFF_DUTY' and new.updated_at > old.updated_at) execute function app.hear_phone();

-- Beside a forgotten watch that was locked, only a touch tells of the officer. That it has nothing left to send, the phone can
-- say by itself.
create function public.note_all_sent(p_shift_id uuid) returns void
language sql security definer set search_path = ''
as $$
  update public.shifts s set is_unheard = false
  where s.id = p_shift_id and s.user_id = auth.uid() and s.status = 'COMPLETED' and s.is_unheard
$$;
revoke execute on function public.note_all_sent from public, anon;

create index on public.shifts (end_time);

-- Shifts with a report to check, and those without one: the office has ended them, or the phone died. Whoever filed one gets
-- it through within minutes, or days later, when it takes the place of the plain one. A start that was taken for a mistake
-- needs none. A check that breaks off is due again after a while. Of one officer, only those without a report, at once.
create function public.claim_shifts_to_report(p_limit integer, p_officer_id uuid default null)
returns table (shift_id uuid, due_at timestamptz)
language sql security definer set search_path = ''
as $$
  with claimed as (
    update app.unchecked_reports c set due_at = now() + interval '15 minutes'
    from (
      select u.shift_id from app.unchecked_reports u where u.due_at <= now() and p_officer_id is null
      order by u.due_at limit p_limit for update skip locked
    ) due
    where c.shift_id = due.shift_id
    returning c.shift_id, c.due_at
  )
  select * from claimed
  union all (
    select s.id, null from public.shifts s
    where s.status = 'COMPLETED'
      and s.organization_id is not null
      and s.user_id = coalesce(p_officer_id, s.user_id)
      and s.end_time between now() - interval '2 days'
        and now() - case when p_officer_id is null then interval '10 minutes' else interval '0' end
      and (s.end_time >= s.start_time + interval '1 minute' or app.has_records(s.id))
      and not exists (select from public.shift_reports r where r.shift_id = s.id)
    order by s.end_time
    limit p_limit
  )
$$;

-- Of what came while the report was checked, the next run hears. By now a phone that was away has brought all that it had. Where
-- its officer had ended the watch on another phone, or the office had corrected the hours, these do not grow by themselves.
create function public.finish_report_check(p_shift_id uuid, p_due_at timestamptz) returns void
language sql security definer set search_path = ''
as $$
  select app.tell_later_end(r, work.ended, concat('the watch went on after the end ', case
    when r.is_corrected then 'of your corrected hours. Please check them.'
    else 'that was reported. Please check the hours.'
  end))
  from public.shift_reports r cross join lateral (
    select max(e."timestamp") as ended from public.log_entries e
    where e.shift_id = r.shift_id and e.user_id = r.guard_id and app.is_deed(e.type, e.metadata)
      and e.created_at > coalesce(r.corrected_at, r.created_at)
  ) work
  where r.shift_id = p_shift_id;
  delete from app.unchecked_reports u where u.shift_id = p_shift_id and u.due_at = p_due_at
$$;
revoke execute on function public.claim_shifts_to_report, public.finish_report_check from public, anon, authenticated;
