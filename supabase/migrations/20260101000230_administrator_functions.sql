create function public.log_audit_event(
  p_organization_id text, p_actor_id text, p_action text, p_resource_type text,
  p_resource_id text default null, p_resource_name text default null,
  p_changes jsonb default null, p_metadata jsonb default null,
  p_ip_address text default null, p_user_agent text default null
) returns void
language plpgsql security definer set search_path = ''
as $$
declare
  organization constant uuid := coalesce(nullif(p_organization_id, '')::uuid, app.org());
begin
  perform app.require(
    coalesce(nullif(p_actor_id, '')::uuid, app.uid()) = app.uid()
    and (organization is not distinct from app.org() or app.is_operator())
  );
  if organization is null then
    return;
  end if;
  -- Who acted and from where is taken from the request: people can write anything into their profile.
  insert into public.audit_logs (
    organization_id, actor_id, actor_email, actor_role, action, resource_type, resource_id, resource_name,
    changes, metadata, ip_address, user_agent
  )
  select organization, p.id, coalesce(auth.jwt() ->> 'email', p.email), p.role, p_action, p_resource_type,
    nullif(p_resource_id, ''), nullif(p_resource_name, ''), p_changes, p_metadata, app.request_ip(), p_user_agent
  from public.profiles p where p.id = app.uid();
end
$$;

-- Signs a person out everywhere; returns how many sessions that ended.
create function public.force_logout_user(p_user_id uuid, p_admin_id uuid, p_reason text) returns integer
language plpgsql security definer set search_path = ''
as $$
declare
  ended integer;
begin
  perform app.require(p_admin_id = app.uid() and app.is_admin() and app.in_org(p_user_id::text));
  update public.user_sessions
  set is_active = false, force_logout_at = now(), force_logout_by = p_admin_id, force_logout_reason = p_reason
  where user_id = p_user_id and is_active;
  get diagnostics ended = row_count;
  delete from auth.sessions where user_id = p_user_id;
  -- A lost phone may have been signed out by a limit before, which leaves it the pushes.
  update public.device_tokens set active = false where user_id = p_user_id and active;
  return ended;
end
$$;

create function public.get_organization_daily_incidents(p_organization_id uuid, p_start_date date)
returns table (
  incident_date date, total_count integer, low_count integer, medium_count integer, high_count integer,
  critical_count integer
)
language plpgsql stable security definer set search_path = ''
as $$
begin
  perform app.require(p_organization_id = app.admin_org());
  return query
    select i.day, count(*)::integer,
      (count(*) filter (where i.severity = 'LOW'))::integer,
      (count(*) filter (where i.severity = 'MEDIUM'))::integer,
      (count(*) filter (where i.severity = 'HIGH'))::integer,
      (count(*) filter (where i.severity = 'CRITICAL'))::integer
    from (
      -- By the clocks of the site, as the incident log shows it.
      select coalesce(app.shift_clock(e.shift_id, e."timestamp"), e."timestamp" at time zone 'UTC')::date as day,
        upper(coalesce(nullif(e.severity, ''), nullif(e.metadata ->> 'severity', ''), 'LOW')) as severity
      from public.log_entries e
      where e.organization_id = p_organization_id
        and e.type = 'INCIDENT'
        and e."timestamp" >= (p_start_date - 1)::timestamp at time zone 'UTC'
    ) i
    where i.day >= p_start_date
    group by i.day
    order by i.day;
end
$$;

-- People with hours of the last months here who are no members any more: they work for another agency, or have deleted their
-- account. The latter have no name.
create function public.list_former_officers() returns table (id uuid, name text, left_at timestamptz)
language plpgsql stable security definer set search_path = ''
as $$
begin
  perform app.require(app.admin_org() is not null);
  return query
    select t.user_id, (array_agg(s.officer_name order by t.start_time desc))[1], max(t.end_time)
    from public.time_logs t
    left join public.shifts s on s.id = t.shift_id
    left join public.profiles p on p.id = t.user_id
    where t.organization_id = app.admin_org()
      and p.organization_id is distinct from t.organization_id
      and (t.date > current_date - 90 or t.status = 'PENDING')
    group by t.user_id
    order by 3 desc;
end
$$;
revoke execute on function public.list_former_officers from public, anon;

-- A whole number out of settings that the app writes as one record: what is missing or no number takes the default.
create function app.number_setting(settings jsonb, key text, fallback integer, lowest integer, highest integer)
returns integer
language sql immutable set search_path = ''
as $$
  select greatest(lowest, least(highest,
    case jsonb_typeof(settings -> key) when 'number' then (settings ->> key)::numeric else fallback end
  ))::integer
$$;

-- 0 days or less keep everything.
create function app.delete_old_data(
  organization uuid, out log_entries_deleted integer, out location_pings_deleted integer
)
language plpgsql security definer set search_path = ''
as $$
declare
  settings constant jsonb := (select o.data_retention_settings from public.organizations o where o.id = organization);
  century constant integer := 36500;
  log_days constant integer := app.number_setting(settings, 'log_entries_days', 90, 0, century);
  path_days constant integer := app.number_setting(settings, 'location_pings_days', 30, 0, century);
  report_days constant integer := app.number_setting(settings, 'shift_reports_days', 365, 0, century);
  audit_days constant integer := app.number_setting(settings, 'audit_logs_days', 730, 0, century);
begin
  update public.shift_reports r set was_reviewed = incidents.are_reviewed and r.was_reviewed is not false
  from (
    select e.shift_id, bool_and(coalesce(e.metadata @> '{"reviewed": true}', false)) as are_reviewed
    from public.log_entries e
    where e.organization_id = organization and e.type = 'INCIDENT'
      and log_days > 0 and e."timestamp" < now() - make_interval(days => log_days)
    group by e.shift_id
  ) incidents
  where r.shift_id = incidents.shift_id;
  -- Each incident and note has a copy there, which would take the place of the deleted one.
  delete from public.shift_events
  where organization_id = organization and log_days > 0 and "timestamp" < now() - make_interval(days => log_days);
  delete from public.log_entries
  where organization_id = organization and log_days > 0 and "timestamp" < now() - make_interval(days => log_days);
  get diagnostics log_entries_deleted = row_count;
  delete from public.guard_paths
  where organization_id = organization and path_days > 0 and "timestamp" < now() - make_interval(days => path_days);
  get diagnostics location_pings_deleted = row_count;
  delete from public.shift_reports
  where organization_id = organization and report_days > 0 and created_at < now() - make_interval(days => report_days);
  delete from public.audit_logs
  where organization_id = organization and audit_days > 0 and created_at < now() - make_interval(days => audit_days);
  update public.organizations
  set data_retention_settings = coalesce(data_retention_settings, '{}') || jsonb_build_object('last_cleanup_at', now())
  where id = organization;
end
$$;

create function public.cleanup_old_data(p_organization_id uuid)
returns table (log_entries_deleted integer, location_pings_deleted integer)
-- The first cleanup removes years of records, which takes longer than a request usually may.
language plpgsql security definer set search_path = '' set statement_timeout = '2min'
as $$
begin
  perform app.require(p_organization_id = app.admin_org());
  return query select d.log_entries_deleted, d.location_pings_deleted from app.delete_old_data(p_organization_id) d;
end
$$;

revoke execute on function
  public.log_audit_event, public.force_logout_user, public.get_organization_daily_incidents, public.cleanup_old_data
  from public, anon;
revoke execute on function app.delete_old_data from public;
