create table public.scheduled_reports (
  id uuid primary key default gen_random_uuid(),
  organization_id uuid not null references public.organizations on delete cascade,
  name text not null,
  report_type text not null check (report_type in (
    'shift_summary', 'compliance_report', 'incident_report', 'performance_report', 'payroll_report'
  )),
  frequency text not null check (frequency in ('daily', 'weekly', 'monthly')),
  recipients text[],
  include_pdf boolean not null default true,
  include_charts boolean not null default true,
  site_ids uuid[],
  -- Chosen ones that were deleted, each with `site_id` and whom it was guarded for, `client_id` and `client_name`: copies tell
  -- the last shifts there.
  left_sites jsonb not null default '[]',
  guard_ids uuid[],
  day_of_week integer not null default 1,
  day_of_month integer not null default 1,
  hour_of_day integer not null default 8 check (hour_of_day between 0 and 23),
  timezone text not null default 'America/Los_Angeles',
  is_active boolean not null default true,
  last_sent_at timestamptz,
  next_scheduled_at timestamptz,
  -- After a failure the report stays due, but not before this time.
  retry_at timestamptz,
  -- What its card says of a delivery that was given up.
  failure text,
  send_count integer not null default 0,
  -- What the last mail by the timer has told: all up to this day that was recorded by this moment. The next one tells the
  -- rest, whatever has become of the rhythm meanwhile.
  told_day date,
  told_at timestamptz,
  -- The first day that the mails by the timer have told; what is earlier, no later mail corrects.
  told_since date,
  -- The same of each chosen site by its id, and under '' of all, as `since`, `day` and `at`: one that has joined later or comes
  -- back goes on where it stopped itself.
  told_sites jsonb not null default '{}',
  -- `told_day`, `told_at` and `told_sites` as they were before the last mail by the timer: on request it is told again.
  told_before jsonb,
  -- On its way to `time_logs`: the ids of the hours that a mail has just told.
  told_hours uuid[],
  -- Why the server has stopped it, as a sentence for the agency.
  stop_reason text,
  created_by uuid,
  -- Who decided last where it goes; the server's word.
  recipients_set_by uuid,
  -- A copy that tells the readers of this report the last shifts at a site that has left it, and then is deleted. The agency
  -- sees what it sends as deliveries of this report. Its own id once that is deleted.
  last_of uuid,
  -- Of a copy, whom its site was guarded for, `client_id` and `client_name`, and whether it has another client by now or was
  -- deleted, `is_deleted`.
  former_client jsonb,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.scheduled_reports (organization_id);
create index on public.scheduled_reports (next_scheduled_at) where is_active;
create index on public.scheduled_reports (last_of);

-- The send times after `since`, for two months, which is long enough for every rhythm; none for a paused schedule.
create function app.report_slots(schedule public.scheduled_reports, since timestamptz) returns setof timestamptz
language sql stable set search_path = ''
as $$
  select slot
  from generate_series(
    date_trunc('day', since at time zone schedule.timezone),
    date_trunc('day', since at time zone schedule.timezone) + interval '62 days',
    interval '1 day'
  ) day
  cross join lateral (
    -- The editor shows `hour_of_day` as this wall-clock time, the same all year.
    select (day + ((timestamptz '2026-01-01 00:00+00' + make_interval(hours => schedule.hour_of_day))
      at time zone schedule.timezone)::time) at time zone schedule.timezone as slot
  ) slots
  where schedule.is_active
    and slot > since
    and case schedule.frequency
      when 'weekly' then
        extract(dow from day) = case when schedule.day_of_week between 0 and 6 then schedule.day_of_week else 1 end
      when 'monthly' then
        extract(day from day) = least(
          greatest(schedule.day_of_month, 1),
          extract(day from date_trunc('month', day) + interval '1 month - 1 day')
        )
      else true
    end
    -- After a change of the rhythm, the next one may have no new day to tell of. A daily one tells of its own, too.
    and (case schedule.frequency
      when 'daily' then day > schedule.told_day
      else date_trunc(case schedule.frequency when 'monthly' then 'month' else 'day' end, day)
        -- Of the day on which a mail goes out, it has told the first hours at most.
        > least(schedule.told_day + 1, (schedule.told_at at time zone schedule.timezone)::date)
    end) is not false
$$;

create function app.next_report_slot(schedule public.scheduled_reports, since timestamptz default now())
returns timestamptz
language sql stable set search_path = ''
as $$ select min(slot) from app.report_slots(schedule, since) slot $$;

-- Counts and send times are the server's. A save that leaves the rhythm alone keeps a slot that is due but not yet sent.
create function app.schedule_report() returns trigger
language plpgsql set search_path = ''
as $$
begin
  if tg_op = 'INSERT'
    or (new.frequency, new.day_of_week, new.day_of_month, new.hour_of_day, new.timezone, new.is_active)
      is distinct from
      (old.frequency, old.day_of_week, old.day_of_month, old.hour_of_day, old.timezone, old.is_active)
  then
    new.next_scheduled_at := app.next_report_slot(new);
    new.retry_at := null;
  end if;
  if new.is_active then
    new.stop_reason := null;
  end if;
  -- The hours of before were paid without it, perhaps by what it told then.
  if tg_op = 'UPDATE' and new.report_type = 'payroll_report' and old.report_type <> 'payroll_report' then
    new.told_since := least(old.told_day + 1, (old.told_at at time zone old.timezone)::date);
    new.told_before := null;
  end if;
  -- Whoever starts a stopped report again has looked at where it goes.
  if (tg_op = 'INSERT' and new.last_of is null) or (current_user = 'authenticated'
    and (new.recipients, new.is_active) is distinct from (old.recipients, old.is_active))
  then
    new.recipients_set_by := coalesce(auth.uid(), new.created_by);
    new.failure := null;
  end if;
  -- A form that was opened before may still have a deleted site.
  if current_user = 'authenticated' and new.is_active and (
    tg_op = 'INSERT' or (new.site_ids, new.is_active) is distinct from (old.site_ids, old.is_active)
  ) then
    if new.site_ids <> '{}' then
      new.site_ids := array(
        select s.id from public.sites s where s.id = any (new.site_ids) order by array_position(new.site_ids, s.id)
      );
      if new.site_ids = '{}' then
        raise exception 'Its sites were deleted. Please choose others.';
      end if;
    end if;
  end if;
  return new;
end
$$;
-- The schedules of all agencies wait in one line. A large one has hundreds of clients, perhaps with two people in the office:
-- each site may have a daily report and a monthly one.
create function app.limit_schedules() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  most constant integer := greatest(
    50 * app.count_administrators(new.organization_id),
    least(500, 2 * (select count(*) from public.sites s where s.organization_id = new.organization_id))
  );
begin
  -- Of two requests at once, the second counts what the first has added.
  perform from public.organizations o where o.id = new.organization_id for no key update;
  if (
    select count(*) from public.scheduled_reports r where r.organization_id = new.organization_id and r.last_of is null
  ) >= most then
    raise exception 'Your organization has % scheduled reports. Delete one before you add another.', most;
  end if;
  return new;
end
$$;
create trigger fill_organization before insert on public.scheduled_reports
  for each row execute function app.fill_organization();
create trigger keep_columns before update on public.scheduled_reports
  for each row execute function app.keep_columns(
    'last_sent_at', 'next_scheduled_at', 'retry_at', 'failure', 'send_count', 'recipients_set_by', 'told_day', 'told_since',
    'told_at', 'told_sites', 'told_before', 'told_hours', 'stop_reason', 'former_client', 'left_sites', 'last_of'
  );
create trigger limit_schedules before insert on public.scheduled_reports
  for each row when (new.last_of is null) execute function app.limit_schedules();
-- What deleted reports had told, and others to readers who no longer get them. Perhaps the client has only paid late, or somebody
-- gets an own one.
create table app.ended_reports (
  organization_id uuid not null references public.organizations on delete cascade,
  report_type text not null,
  frequency text not null,
  recipients text[] not null,
  told_sites jsonb not null,
  ended_at timestamptz not null default now()
);
create index on app.ended_reports (organization_id);

-- Where the people who read this report were last told of a site, as in `told_sites`: by itself, or by another one of its kind.
-- A monthly one sums up what the weekly ones have told, and a weekly one what a daily one beside it tells. A site that was
-- away for a season begins anew.
create function app.find_told(report public.scheduled_reports, site uuid) returns jsonb
language sql stable security definer set search_path = ''
as $$
  select stop from (
    select report.told_sites -> site::text
    union all
    select coalesce(other.told_sites -> site::text, other.told_sites -> '') from (
      select organization_id, report_type, frequency, recipients, told_sites from public.scheduled_reports
      where id <> report.id and (frequency <> 'daily' or report.frequency = 'daily')
      union all
      select organization_id, report_type, frequency, recipients, told_sites from app.ended_reports
    ) other
    where other.organization_id = report.organization_id
      and other.report_type = report.report_type and other.recipients @> report.recipients
      and (other.frequency = report.frequency or report.frequency <> 'monthly')
  ) told (stop)
  where (stop ->> 'at')::timestamptz > coalesce(report.told_at, now()) - interval '62 days'
  order by (stop ->> 'at')::timestamptz desc limit 1
$$;
-- A new report for some of the buildings of another one goes on where that one stopped.
create function app.follow_other_report() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  select min((stop ->> 'since')::date), min((stop ->> 'day')::date), min((stop ->> 'at')::timestamptz)
  into new.told_since, new.told_day, new.told_at
  from unnest(new.site_ids) site cross join lateral app.find_told(new, site) stop;
  return new;
end
$$;
create trigger follow_other_report before insert on public.scheduled_reports
  for each row when (new.last_of is null and new.report_type <> 'payroll_report' and new.told_at is null)
  execute function app.follow_other_report();
-- A building that joins a report brings its last week along, like those of a new report. One that is new itself is told from
-- its first night, also where it was out of the first mail by a slip. A payroll knows which hours nobody has told.
create function app.note_new_sites() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  new.told_sites := new.told_sites || coalesce((
    select jsonb_object_agg(s.id, coalesce(
      app.find_told(new, s.id),
      jsonb_build_object('since', night, 'day', night - 1, 'at', begin)
    ))
    from public.sites s
    cross join lateral (select case
      when s.created_at > now() - interval '62 days' then s.created_at
      else new.told_at - interval '7 days'
    end) first (begin)
    cross join lateral (select (begin at time zone new.timezone)::date) at_site (night)
    where s.id = any (new.site_ids) and s.id <> all (coalesce(old.site_ids, '{}'))
  ), '{}');
  return new;
end
$$;
create trigger note_new_sites before update on public.scheduled_reports
  for each row when (
    new.told_at is not null and new.report_type <> 'payroll_report' and new.site_ids is distinct from old.site_ids
  )
  execute function app.note_new_sites();
create trigger note_own_sites before insert on public.scheduled_reports
  for each row when (new.last_of is null and new.report_type <> 'payroll_report' and new.told_at is not null)
  execute function app.note_new_sites();
create function app.remember_told_sites() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  delete from app.ended_reports e where e.ended_at < now() - interval '62 days';
  -- An agency that is deleted takes its reports along.
  insert into app.ended_reports (organization_id, report_type, frequency, recipients, told_sites)
  select o.id, old.report_type, old.frequency, old.recipients, old.told_sites
  from public.organizations o where o.id = old.organization_id;
  return null;
end
$$;
create trigger remember_told_sites after delete on public.scheduled_reports
  for each row when (old.last_of is null and old.told_at is not null) execute function app.remember_told_sites();
create trigger remember_former_readers after update on public.scheduled_reports
  for each row when (old.last_of is null and old.told_at is not null and not new.recipients @> old.recipients)
  execute function app.remember_told_sites();

create trigger schedule_report before insert or update on public.scheduled_reports
  for each row execute function app.schedule_report();
create trigger touch_updated_at before update on public.scheduled_reports
  for each row execute function app.touch_updated_at();

-- The hours that a payroll's mail has told remember it, in the same moment in which the payroll does.
create function app.note_told_hours() returns trigger
language plpgsql set search_path = ''
as $$
declare
  payroll constant uuid := coalesce(new.last_of, new.id);
begin
  update public.time_logs t set told_by = t.told_by || payroll
  where t.id = any (new.told_hours) and payroll <> all (t.told_by);
  new.told_hours := null;
  return new;
end
$$;
create trigger note_told_hours before update on public.scheduled_reports
  for each row when (new.told_hours is not null) execute function app.note_told_hours();

alter table public.scheduled_reports enable row level security;
create policy "Administrators read schedules" on public.scheduled_reports for select to authenticated
  using (last_of is null and (organization_id = (select app.admin_org()) or (select app.is_free_operator())));
create policy "Administrators add schedules" on public.scheduled_reports for insert to authenticated
  with check (organization_id = (select app.admin_org()) and last_of is null);
create policy "Administrators change schedules" on public.scheduled_reports for update to authenticated
  using (organization_id = (select app.admin_org()));
create policy "Administrators delete schedules" on public.scheduled_reports for delete to authenticated
  using (organization_id = (select app.admin_org()));

create table public.scheduled_report_logs (
  id uuid primary key default gen_random_uuid(),
  scheduled_report_id uuid not null references public.scheduled_reports on delete cascade,
  sent_at timestamptz not null default now(),
  status text not null check (status in ('success', 'partial', 'failed')),
  recipients_sent text[],
  recipients_failed text[],
  report_period_start timestamptz,
  report_period_end timestamptz,
  metrics_snapshot jsonb,
  error_message text,
  created_at timestamptz not null default now()
);
create index on public.scheduled_report_logs (scheduled_report_id, sent_at desc);

alter table public.scheduled_report_logs enable row level security;
create policy "Whoever reads the schedule reads its deliveries" on public.scheduled_report_logs
  for select to authenticated
  using (scheduled_report_id in (select r.id from public.scheduled_reports r));

-- Takes reports whose time has come and moves each to its next slot, so that a second run at the same moment finds none.
-- Whoever sends them takes a few at a time, and loses no more than these when it is stopped. Null takes all. The rows
-- come with the slot that tells the report's period: after a standstill the newest, whose mail tells all that was missed.
-- The first mail of all tells of one period alone: it has the oldest, and the second one the rest.
create function public.claim_due_reports(p_limit integer default null) returns setof public.scheduled_reports
language sql security definer set search_path = ''
as $$
  with due as (
    select r.* from public.scheduled_reports r join public.organizations o on o.id = r.organization_id
    where r.is_active and r.next_scheduled_at <= now() and coalesce(r.retry_at, now()) <= now() and not o.is_suspended
    -- Agencies take turns: the many reports of one hold up nobody else's.
    order by (
      select max(own.updated_at) from public.scheduled_reports own where own.organization_id = r.organization_id
    ), r.next_scheduled_at
    limit p_limit
    for update of r skip locked
  )
  update public.scheduled_reports r
  set next_scheduled_at = app.next_report_slot(r), retry_at = null
  from due where r.id = due.id
  returning (jsonb_populate_record(r, jsonb_build_object('next_scheduled_at', greatest(due.next_scheduled_at, (
    select max(slot) from app.report_slots(r, now() - interval '32 days') slot
    where slot <= now() and r.told_day is not null
  ))))).*;
$$;
revoke execute on function public.claim_due_reports from public, anon, authenticated;

-- The addresses that are a person's own beyond doubt: an officer could have brought a client's along from another agency.
create function app.addresses_of(person public.profiles) returns setof text
language sql stable security definer set search_path = ''
as $$
  select lower(person.email) where person.role <> 'GUARD' and person.email is not null
  union
  select lower(u.email) from auth.users u where u.id = person.id and u.email is not null
$$;
create function public.list_member_addresses(p_organization_id uuid) returns setof text
language sql stable security definer set search_path = ''
as $$ select app.addresses_of(p) from public.profiles p where p.organization_id = p_organization_id and p.is_active $$;
revoke execute on function public.list_member_addresses from public, anon, authenticated;

create function app.split_addresses(emails text) returns text[]
language sql immutable set search_path = ''
as $$ select string_to_array(translate(lower(emails), '; ', ','), ',') $$;

-- The addresses that lose the agency's reports with this person: that of the sign-in and the one that the office sees, unless a
-- client or a colleague reads there, too.
create function app.leaving_addresses(person public.profiles) returns text[]
language sql stable security definer set search_path = ''
as $$
  select array(
    select lower(trim(address))
    from unnest(array[person.email, (select u.email from auth.users u where u.id = person.id)]) address
    where address is not null
    except
    select lower(trim(address))
    from public.profiles p join auth.users u on u.id = p.id cross join unnest(array[p.email, u.email]) address
    where p.organization_id = person.organization_id and p.is_active and p.id <> person.id
    except
    select unnest(app.split_addresses(c.contact_email)) from public.clients c where c.organization_id = person.organization_id
  )
$$;

-- What the removal of a person does to the reports that are sent: payrolls stop with whoever decided where they go, or is the
-- only one to get them; others go on without this reader. Those about chosen officers, `is_subject`, tell nothing of a successor.
-- `strangers` are addresses that this person has chosen, perhaps an own one, and that belong neither to a colleague nor to a
-- client.
create function public.list_reports_of_leaver(p_user_id uuid)
returns table (name text, is_stopped boolean, is_reader boolean, is_subject boolean, strangers text[])
language sql stable security definer set search_path = ''
as $$
  select r.name, r.report_type = 'payroll_report' and (is_chooser or readers <@ leaving), readers && leaving,
    coalesce(p.id = any (r.guard_ids), false), unknown
  from public.profiles p
  join public.scheduled_reports r on r.organization_id = p.organization_id and r.is_active and r.last_of is null
  cross join app.leaving_addresses(p) leaving
  cross join lateral (select array_agg(lower(trim(address))) from unnest(r.recipients) address) recipients (readers)
  cross join lateral (select r.recipients_set_by is not distinct from p.id) choice (is_chooser)
  cross join lateral (select array(
    select unnest(readers) where is_chooser and r.report_type <> 'payroll_report'
    except select public.list_member_addresses(p.organization_id)
    except select unnest(app.split_addresses(c.contact_email)) from public.clients c where c.organization_id = p.organization_id
  )) others (unknown)
  where p.id = p_user_id and p.organization_id = (select app.admin_org())
    and (readers && leaving or unknown <> '{}' or r.report_type = 'payroll_report' and is_chooser
      or p.id = any (r.guard_ids))
  order by r.name
$$;
revoke execute on function public.list_reports_of_leaver from public, anon;

-- Whoever leaves an agency, or is no administrator any more, gets no more of its reports, and neither does whoever was given
-- a link. Where a payroll report of theirs goes besides, an administrator has to look at first.
create function app.end_report_access() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  addresses constant text[] := app.leaving_addresses(old);
  loss constant text := 'is no longer '
    || case when new.is_active and new.organization_id = old.organization_id then 'an administrator of' else 'with' end
    || ' your agency.';
  lost constant text := (
    select string_agg(r.name, ', ' order by r.name) from public.scheduled_reports r
    where r.organization_id = old.organization_id and r.is_active
      -- Of a payroll that stops with whoever has chosen its readers, an alert of its own tells.
      and (r.report_type <> 'payroll_report' or r.recipients_set_by is distinct from old.id)
      and exists (select from unnest(r.recipients) address where lower(trim(address)) = any (addresses))
  );
  has_links boolean;
begin
  -- A client who opens such a link reads whom to ask for another one.
  update public.report_share_links l set expires_at = now()
  where l.created_by = old.id and l.organization_id = old.organization_id and l.expires_at > now();
  has_links := found;
  update public.scheduled_reports r
  set recipients = array(select address from unnest(r.recipients) address where lower(trim(address)) <> all (addresses))
  where r.organization_id = old.organization_id
    and exists (select from unnest(r.recipients) address where lower(trim(address)) = any (addresses));
  with stopped as (
    update public.scheduled_reports r
    set is_active = false,
      stop_reason = case when r.recipients = '{}' then 'Whoever got it ' else 'Whoever chose its recipients ' end || loss
    where r.organization_id = old.organization_id and r.is_active
      and (r.recipients = '{}' or (r.report_type = 'payroll_report' and r.recipients_set_by = old.id))
    returning r.organization_id, r.name, r.report_type
  )
  insert into public.admin_alerts (type, organization_id, details, metadata)
  select 'PAYROLL_STOPPED', o.id,
    'Payroll emails have stopped: ' || string_agg(stopped.name, ', ')
      || '. Whoever got them or chose their recipients ' || loss
      || ' Choose them anew under Settings, Email Reports.',
    '{"actionUrl": "/dashboard#/settings"}'
  -- Not where all of the agency goes.
  from stopped join public.organizations o on o.id = stopped.organization_id
  where stopped.report_type = 'payroll_report'
  group by o.id;
  -- The office reads it before it removes somebody. Support may have locked a lost phone, for an hour.
  if (lost is not null or has_links) and new.organization_id = old.organization_id
    and (auth.uid() is null or app.is_operator())
  then
    insert into public.admin_alerts (type, organization_id, details, metadata) values (
      'REPORT_UNDELIVERED', old.organization_id,
      concat(
        'Support has changed the account of ' || old.name || '.',
        ' It no longer gets these email reports: ' || lost || '. Choose their recipients anew under Settings, Email Reports.',
        case when has_links then ' The links to reports that it had shared have ended: share these reports anew.' end
      ),
      '{"actionUrl": "/dashboard#/settings"}'
    );
  end if;
  return null;
end
$$;
create trigger end_report_access after delete on public.profiles
  for each row execute function app.end_report_access();
create trigger end_report_access_of_leavers after update on public.profiles
  for each row when (
    old.organization_id is distinct from new.organization_id or (old.is_active and not new.is_active)
    or (old.role <> 'GUARD' and new.role = 'GUARD')
  )
  execute function app.end_report_access();

-- Support locks an agency's only administrator for a lost phone: then nobody is there to hear that reports have stopped.
create function app.tell_stopped_reports() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  with untold as (
    delete from public.admin_alerts a
    where a.organization_id = new.organization_id and a.type in ('PAYROLL_STOPPED', 'REPORT_UNDELIVERED') and a.answered_at is null
      and a."timestamp" > now() - interval '30 days' and not exists (select from public.outbox o where o.alert_id = a.id)
    returning a.type, a.organization_id, a.details, a.metadata
  )
  insert into public.admin_alerts (type, organization_id, details, metadata) select * from untold;
  return null;
end
$$;
create trigger tell_stopped_reports after update on public.profiles
  for each row when (
    new.is_active and new.role <> 'GUARD'
    and (not old.is_active or old.role = 'GUARD' or old.organization_id is distinct from new.organization_id)
  )
  execute function app.tell_stopped_reports();

-- Of a site that leaves a report, a copy tells its readers the last shifts. Whatever becomes of the report meanwhile, these
-- belong to nobody else.
create function app.tell_last_shifts(
  report public.scheduled_reports, site public.sites, readers text[], is_deleted boolean
) returns void
language sql set search_path = ''
as $$
  insert into public.scheduled_reports
  select (jsonb_populate_record(report, jsonb_build_object(
    'id', gen_random_uuid(), 'last_of', report.id, 'name', report.name || ': ' || site.name, 'recipients', readers,
    'site_ids', array[site.id], 'former_client',
    jsonb_build_object('client_id', site.client_id, 'client_name', site.client_name, 'is_deleted', is_deleted)
  ))).*
$$;

-- What the client of a site gets ends with the contract, once the last shifts for them are told. Reports about other sites
-- too go on without it. One about this site alone stops until somebody has said who else reads it. What only the agency's
-- own people get stays as it is, and so does the payroll.
create function app.end_reports_of_client() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  members constant text[] := array(select public.list_member_addresses(new.organization_id));
  report public.scheduled_reports;
  clients text[];
  former constant text[] := (select app.split_addresses(c.contact_email) from public.clients c where c.id = old.client_id);
  present constant text[] := (select app.split_addresses(c.contact_email) from public.clients c where c.id = new.client_id);
begin
  for report in
    select * from public.scheduled_reports r
    where r.organization_id = new.organization_id and new.id = any (r.site_ids)
      and r.last_of is null and r.report_type <> 'payroll_report' and old.client_name <> ''
  loop
    clients := array(select address from unnest(report.recipients) address where lower(trim(address)) <> all (members));
    continue when clients = '{}';
    -- A new company of the same people goes on reading.
    if clients && present and not clients && array(select unnest(former) except select unnest(present)) then
      perform app.tell_last_shifts(report, old, clients, false);
      continue;
    end if;
    -- Without any site left it would tell of all.
    if array_remove(report.site_ids, new.id) <> '{}' then
      perform app.tell_last_shifts(report, old, report.recipients, false);
      update public.scheduled_reports r set site_ids = array_remove(r.site_ids, new.id) where r.id = report.id;
    else
      perform app.tell_last_shifts(report, old, clients, false);
      update public.scheduled_reports r
      set is_active = false,
        stop_reason = new.name || ' has a new client. The former one is sent the last shifts for them in any case.',
        recipients = array(select address from unnest(r.recipients) address where address <> all (clients))
      where r.id = report.id;
    end if;
  end loop;
  -- A client who is back is no former one: perhaps the other one was a slip. Two clients may have one name in turn.
  for report in
    select * from public.scheduled_reports r
    where new.id = any (r.site_ids) and r.last_of is not null and r.former_client @> case
      when new.client_id is null then jsonb_build_object('client_name', new.client_name)
      else jsonb_build_object('client_id', new.client_id)
    end
  loop
    -- It goes on where it stopped: rather tell the client a night twice than the agency's own people never.
    update public.scheduled_reports r
    set is_active = r.is_active or report.is_active, stop_reason = null,
      recipients = r.recipients || array(
        select address from unnest(report.recipients) address where address <> all (r.recipients)
      ),
      site_ids = case
        when r.site_ids is null or new.id = any (r.site_ids) then r.site_ids else r.site_ids || new.id
      end,
      -- Where the same people have read the last shifts, these are told.
      told_sites = r.told_sites || case
        when report.recipients @> r.recipients
          and report.told_sites #>> array[new.id::text, 'at'] > coalesce(r.told_sites #>> array[new.id::text, 'at'], '')
        then jsonb_build_object(new.id, report.told_sites -> new.id::text)
        else '{}'
      end
    where r.id = report.last_of and r.id <> report.id
      and (r.site_ids = report.site_ids or r.recipients @> report.recipients);
    if found then
      delete from public.scheduled_reports r where r.id = report.id;
    else
      -- Somebody else reads that one by now.
      update public.scheduled_reports r set last_of = null, former_client = null where r.id = report.id;
    end if;
  end loop;
  return null;
end
$$;
-- A new client is entered some days late, or a wrong one is put right: whose the last shifts were, only people know.
create function public.give_shifts_to_client(p_site_id uuid, p_since date) returns void
language plpgsql security definer set search_path = ''
as $$
declare
  site public.sites;
  ids uuid[];
begin
  select * into site from public.sites s where s.id = p_site_id and s.organization_id = app.admin_org();
  ids := array(
    select s.id from public.shifts s
    where s.site_id = site.id and s.client_name is distinct from site.client_name
      and (s.start_time at time zone coalesce(s.timezone, 'UTC'))::date >= p_since
  );
  update public.shifts s set client_id = site.client_id, client_name = site.client_name where s.id = any (ids);
  update public.shift_reports r
  set client_name = site.client_name, given_at = now(), is_given_again = r.given_at is not null
  where r.shift_id = any (ids);
end
$$;
revoke execute on function public.give_shifts_to_client from public, anon;
-- Whoever tidies up a stopped report takes nothing from the former client; one that is still running ends as a whole.
create function app.part_from_copies() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  if old.is_active then
    delete from public.scheduled_reports r where r.last_of = old.id;
  else
    update public.scheduled_reports r set last_of = r.id where r.last_of = old.id;
  end if;
  return null;
end
$$;
create trigger part_from_copies after delete on public.scheduled_reports
  for each row when (old.last_of is null) execute function app.part_from_copies();
-- Nobody can change the readers of a copy. Where the report, or the client's record, has somebody else at the same client, so
-- has the copy.
create function app.readdress_copies_of_client() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  before constant text[] := app.split_addresses(old.contact_email);
  after constant text[] := app.split_addresses(new.contact_email);
  gone constant text[] := array(select unnest(before) except select unnest(after));
begin
  update public.scheduled_reports r
  set recipients = array(
    (select unnest(r.recipients) except select unnest(gone)) union (select unnest(after) except select unnest(before))
  )
  where r.last_of is not null and r.former_client ->> 'client_id' = new.id::text and r.recipients && gone;
  return null;
end
$$;
create trigger readdress_copies_of_client after update of contact_email on public.clients
  for each row when (new.contact_email <> old.contact_email and new.contact_email <> '')
  execute function app.readdress_copies_of_client();
-- Its other sites say whose the report is by now. Payrolls are for all clients.
create function app.readdress_copies() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  update public.scheduled_reports r
  set recipients = array(
    (select unnest(r.recipients) except select unnest(old.recipients)) union select unnest(new.recipients)
  )
  where r.last_of = new.id and (r.report_type = 'payroll_report' or new.site_ids <> '{}' and not exists (
    select from public.sites s
    where s.id = any (new.site_ids) and coalesce(
      s.client_id::text = r.former_client ->> 'client_id', s.client_name = r.former_client ->> 'client_name'
    ) is not true
  ));
  return null;
end
$$;
create trigger readdress_copies after update of recipients on public.scheduled_reports
  for each row when (new.last_of is null and new.recipients <> old.recipients) execute function app.readdress_copies();
create function app.end_reports_of_site() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  report public.scheduled_reports;
begin
  for report in
    select r.* from public.scheduled_reports r
    -- Not where all of the agency goes.
    join public.organizations o on o.id = r.organization_id
    where o.id = old.organization_id and old.id = any (r.site_ids) and r.last_of is null
  loop
    if report.is_active then
      perform app.tell_last_shifts(report, old, report.recipients, true);
    end if;
    update public.scheduled_reports r
    set left_sites = r.left_sites || jsonb_build_object(
      'site_id', old.id, 'client_id', old.client_id, 'client_name', old.client_name
    )
    where r.id = report.id;
    if array_remove(report.site_ids, old.id) <> '{}' then
      update public.scheduled_reports r set site_ids = array_remove(r.site_ids, old.id) where r.id = report.id;
    else
      update public.scheduled_reports r
      set is_active = false, stop_reason = old.name || ' was deleted. The last shifts there are sent in any case.'
      where r.id = report.id;
    end if;
  end loop;
  return null;
end
$$;
create trigger end_reports_of_site after delete on public.sites
  for each row execute function app.end_reports_of_site();
create trigger end_reports_of_client after update of client_name on public.sites
  for each row when (
    new.client_name is distinct from old.client_name and (new.client_id = old.client_id) is not true
  )
  execute function app.end_reports_of_client();
