-- What happened in an organisation, and what the server keeps for itself.

create table public.audit_logs (
  id uuid primary key default gen_random_uuid(),
  organization_id uuid not null references public.organizations on delete cascade,
  actor_id uuid,
  actor_email text,
  actor_role text,
  action text not null,
  resource_type text not null,
  resource_id text,
  resource_name text,
  changes jsonb,
  metadata jsonb,
  ip_address text,
  user_agent text,
  created_at timestamptz not null default now()
);
create index on public.audit_logs (organization_id, created_at desc);
create index on public.audit_logs (organization_id, action);

alter table public.audit_logs enable row level security;
create policy "Administrators read the audit trail" on public.audit_logs for select to authenticated
  using (organization_id = (select app.admin_org()) or (select app.is_operator()));

-- after insert, update or delete, (action, kind of record, columns): who has changed what of which record.
create function app.log_change() returns trigger
language plpgsql security definer set search_path = ''
as $$
declare
  before jsonb := case when tg_op <> 'INSERT' then to_jsonb(old) end;
  after jsonb := case when tg_op <> 'DELETE' then to_jsonb(new) end;
  record constant jsonb := coalesce(after, before);
  changes jsonb;
begin
  -- Each switch of an agency's push messages counts by itself.
  before := before || coalesce(nullif(before -> 'push_notification_settings', 'null'), '{}');
  after := after || coalesce(nullif(after -> 'push_notification_settings', 'null'), '{}');
  before := before || jsonb_build_object('reviewedByName', before #> '{metadata,reviewedByName}');
  after := after || jsonb_build_object('reviewedByName', after #> '{metadata,reviewedByName}');
  select jsonb_object_agg(key, jsonb_strip_nulls(jsonb_build_object('old', before -> key, 'new', after -> key)))
  into changes
  from jsonb_object_keys(coalesce(after, before)) key
  where (key = any (tg_argv) or key like 'notifyOn%') and before -> key is distinct from after -> key;

  insert into public.audit_logs (
    organization_id, actor_id, actor_email, actor_role, action, resource_type, resource_id, resource_name, changes,
    ip_address
  )
  select coalesce(record ->> 'organization_id', record ->> 'id')::uuid, p.id, auth.jwt() ->> 'email', p.role,
    tg_argv[0], tg_argv[1], record ->> 'id',
    coalesce(
      record ->> 'name',
      nullif(concat_ws(' - ', record ->> 'guard_name', record ->> 'site_name'), ''),
      left(coalesce(before ->> 'content', before ->> 'details'), 80),
      concat_ws(', ', (select o.name from public.profiles o where o.id = (record ->> 'user_id')::uuid), record ->> 'date')
    ),
    changes, app.request_ip()
  from public.profiles p where p.id = auth.uid() and changes is not null;
  return null;
end
$$;

-- What officers take back or rewrite before their shift is over stays here.
create trigger log_deletion after delete on public.log_entries
  for each row when (current_user = 'authenticated' and old.type <> 'CHAT' and old.organization_id is not null)
  execute function app.log_change('record_deleted', 'log_entry', 'type', 'content', 'severity', 'metadata');
create trigger log_change after update on public.log_entries
  for each row when (
    current_user = 'authenticated' and old.type <> 'CHAT' and old.organization_id is not null
    and old.content <> new.content
  )
  execute function app.log_change('record_changed', 'log_entry', 'content');
-- An incident itself tells its last review alone.
create trigger log_lost_review after update on public.log_entries
  for each row when (
    current_user = 'authenticated' and old.organization_id is not null and old.metadata @> '{"reviewed": true}'
    and old.metadata -> 'reviewedByName' is distinct from new.metadata -> 'reviewedByName'
  )
  execute function app.log_change('record_changed', 'log_entry', 'reviewedByName');
create trigger log_change after update on public.shift_reports
  for each row when (
    current_user = 'authenticated' and old.organization_id is not null
    and old.corrected_at is not distinct from new.corrected_at
  )
  execute function app.log_change(
    'record_changed', 'shift_report', 'summary', 'status', 'duration_hours', 'compliance_score'
  );
-- Corrected times are written down by the app, with their reason.
create trigger log_correction after update on public.shift_reports
  for each row when (
    current_user = 'authenticated' and old.organization_id is not null
    and old.corrected_at is distinct from new.corrected_at
  )
  execute function app.log_change('record_changed', 'shift_report', 'summary', 'status', 'compliance_score');

-- Who called off the search for an officer whose phone was silent, and when.
create trigger log_answer after update on public.admin_alerts
  for each row when (
    new.type = 'GUARD_UNRESPONSIVE' and old.answered_at is null and new.answered_at is not null
  )
  execute function app.log_change('silence_answered', 'alert', 'answered_at');

-- People are paid by these. Those that follow the times of a report are told by its correction.
create trigger log_change after update on public.time_logs
  for each row when (
    current_user = 'authenticated' and pg_trigger_depth() = 0
    and (new.status = 'APPROVED' or (old.start_time, old.end_time) is distinct from (new.start_time, new.end_time))
  )
  execute function app.log_change('record_changed', 'time_log', 'status', 'start_time', 'end_time');
create trigger log_acceptance after update on public.invitations
  for each row when (new.status = 'accepted' and old.status <> 'accepted')
  execute function app.log_change('invite_accepted', 'user', 'status');

create trigger log_change after update on public.profiles
  for each row when (new.id = auth.uid() and old.organization_id is not null and old.name <> new.name)
  execute function app.log_change('record_changed', 'user', 'name');

-- Administrators are made past the app: nobody who signs in has done it.
create function app.log_given_role() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  insert into public.audit_logs (organization_id, actor_email, action, resource_type, resource_id, resource_name, changes)
  values (
    new.organization_id, 'Platform operator', 'role_changed', 'user', new.id, new.name,
    jsonb_build_object('role', jsonb_build_object('old', old.role, 'new', new.role))
  );
  return null;
end
$$;
create trigger log_given_role after update on public.profiles
  for each row when (auth.uid() is null and old.role <> new.role and old.organization_id = new.organization_id)
  execute function app.log_given_role();

create trigger log_change after update on public.organizations
  for each row when (current_user = 'authenticated')
  execute function app.log_change('settings_updated', 'organization', 'name');
create trigger log_creation after insert on public.scheduled_reports
  for each row when (current_user = 'authenticated')
  execute function app.log_change(
    'scheduled_report_created', 'scheduled_report', 'report_type', 'frequency', 'recipients'
  );
create trigger log_change after update on public.scheduled_reports
  for each row when (current_user = 'authenticated')
  execute function app.log_change(
    'scheduled_report_updated', 'scheduled_report', 'name', 'report_type', 'frequency', 'recipients', 'include_pdf',
    'include_charts', 'site_ids', 'guard_ids', 'day_of_week', 'day_of_month', 'hour_of_day', 'timezone', 'is_active'
  );
create trigger log_deletion after delete on public.scheduled_reports
  for each row when (current_user = 'authenticated')
  execute function app.log_change(
    'scheduled_report_deleted', 'scheduled_report', 'report_type', 'frequency', 'recipients'
  );

create table public.data_retention_jobs (
  id uuid primary key default gen_random_uuid(),
  organization_id uuid not null references public.organizations on delete cascade,
  job_type text not null,
  status text not null check (status in ('pending', 'running', 'completed', 'failed')),
  started_at timestamptz,
  completed_at timestamptz,
  records_processed integer,
  records_deleted integer,
  records_archived integer,
  retention_settings jsonb,
  error_message text,
  request_type text,
  requested_by uuid,
  affected_user_id uuid,
  created_at timestamptz not null default now()
);
create index on public.data_retention_jobs (organization_id, created_at desc);

alter table public.data_retention_jobs enable row level security;
create policy "Administrators read cleanup jobs" on public.data_retention_jobs for select to authenticated
  using (organization_id = (select app.admin_org()) or (select app.is_operator()));
create policy "Administrators add cleanup jobs" on public.data_retention_jobs for insert to authenticated
  with check (organization_id = (select app.admin_org()));
create policy "Administrators change cleanup jobs" on public.data_retention_jobs for update to authenticated
  using (organization_id = (select app.admin_org()));

create function app.copy_retention_settings() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  new.retention_settings := (
    select o.data_retention_settings from public.organizations o where o.id = new.organization_id
  );
  return new;
end
$$;
create trigger copy_retention_settings before insert on public.data_retention_jobs
  for each row execute function app.copy_retention_settings();

-- What platform operators looked at and changed.
create table public.platform_audit_logs (
  id uuid primary key default gen_random_uuid(),
  actor_id uuid,
  actor_email text not null,
  action text not null,
  target_identifier text,
  target_type text,
  details jsonb not null default '{}',
  created_at timestamptz not null default now()
);
create index on public.platform_audit_logs (created_at);
alter table public.platform_audit_logs enable row level security;

-- What each agency or person has used of a paid service on the latest day, and how many rows the person has added to a table.
create table public.daily_usage (
  id uuid,
  service text,
  day date not null default current_date,
  used integer not null,
  primary key (id, service)
);
alter table public.daily_usage enable row level security;

-- False, and nothing is counted, when it would be more than the limit of a day. An agency has that once for each of its
-- administrators.
create function public.use_service(p_id uuid, p_service text, p_amount integer, p_limit integer) returns boolean
language plpgsql security definer set search_path = ''
as $$
declare
  most constant integer := p_limit * app.count_administrators(p_id);
begin
  insert into public.daily_usage as usage (id, service, used)
  select p_id, p_service, p_amount where p_amount <= most
  on conflict (id, service) do update
  set day = excluded.day, used = excluded.used + case when usage.day = excluded.day then usage.used else 0 end
  where usage.day <> excluded.day or usage.used + excluded.used <= most;
  return found;
end
$$;
revoke execute on function public.use_service from public, anon, authenticated;

-- Every e-mail and push passes through here; without a delivery key it goes no further.
create table public.outbox (
  id bigint generated always as identity primary key,
  kind text not null check (kind in ('email', 'push')),
  user_id uuid,
  payload jsonb not null,
  -- Given by the sender, who may not know whether the first try arrived.
  key text unique,
  -- Messages of alerts are tried until they are out: when next?
  alert_id uuid references public.admin_alerts on delete cascade,
  due_at timestamptz,
  sent_at timestamptz,
  error text,
  created_at timestamptz not null default now()
);
create index on public.outbox (alert_id);
create index on public.outbox (due_at) where due_at is not null;
alter table public.outbox enable row level security;
