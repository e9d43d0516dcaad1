-- Sums over rows that may be too many to send. Names of officers and sites are those of their newest report.

-- One row for each officer at each site.
create function public.get_shift_totals(
  p_organization_id uuid, p_start_date date, p_end_date date default null, p_site_id uuid default null,
  p_guard_id uuid default null
)
returns table (
  guard_id uuid, guard_name text, site_id uuid, site_name text, shift_count integer, total_hours double precision,
  min_hours double precision, max_hours double precision, scored_count integer, score_sum double precision,
  last_date date
)
language plpgsql stable security definer set search_path = ''
as $$
begin
  perform app.require(p_organization_id = app.admin_org());
  return query
    select r.guard_id, (array_agg(r.guard_name order by r.date desc, r.created_at desc))[1],
      r.site_id, (array_agg(r.site_name order by r.date desc, r.created_at desc))[1],
      count(*)::integer,
      sum(coalesce(r.duration_hours, 0)), min(coalesce(r.duration_hours, 0)), max(coalesce(r.duration_hours, 0)),
      count(r.compliance_score)::integer,
      coalesce(sum(least(greatest(r.compliance_score, 0), 100)), 0),
      max(r.date)
    from public.shift_reports r
    where r.organization_id = p_organization_id
      and r.date >= p_start_date
      and (p_end_date is null or r.date <= p_end_date)
      and (p_site_id is null or r.site_id = p_site_id)
      and (p_guard_id is null or r.guard_id = p_guard_id)
    group by r.guard_id, r.site_id;
end
$$;

-- The whole agency in one row, for screens that show no more.
create function public.get_agency_summary(p_organization_id uuid, p_start timestamptz)
returns table (
  shift_count integer, officer_count integer, average_score double precision, average_hours double precision,
  incident_count integer, site_count integer
)
language plpgsql stable security definer set search_path = ''
as $$
begin
  perform app.require(p_organization_id = app.admin_org());
  return query
    select count(*)::integer, count(distinct r.guard_id)::integer,
      coalesce(
        avg(least(greatest(r.compliance_score, 0), 100)) filter (where r.compliance_score is not null), 0
      )::double precision,
      coalesce(avg(coalesce(r.duration_hours, 0)), 0)::double precision,
      (select count(*)::integer from public.log_entries e
        where e.organization_id = p_organization_id and e.type = 'INCIDENT' and e."timestamp" >= p_start),
      (select count(*)::integer from public.sites s where s.organization_id = p_organization_id)
    from public.shift_reports r
    where r.organization_id = p_organization_id and r.date >= (p_start at time zone 'UTC')::date;
end
$$;

-- One row for each day with scored reports.
create function public.get_daily_compliance(p_organization_id uuid, p_start_date date)
returns table (report_date date, scored_count integer, score_sum double precision, compliant_count integer)
language plpgsql stable security definer set search_path = ''
as $$
begin
  perform app.require(p_organization_id = app.admin_org());
  return query
    select r.date, count(*)::integer, sum(least(greatest(r.compliance_score, 0), 100)),
      (count(*) filter (where r.compliance_score >= 80))::integer
    from public.shift_reports r
    where r.organization_id = p_organization_id and r.date >= p_start_date and r.compliance_score is not null
    group by r.date
    order by r.date;
end
$$;

-- One row for each officer with incidents or scans, of the same shifts as `get_shift_totals`.
create function public.get_officer_entry_counts(p_organization_id uuid, p_start_date date)
returns table (user_id uuid, incident_count integer, scan_count integer)
language plpgsql stable security definer set search_path = ''
as $$
begin
  perform app.require(p_organization_id = app.admin_org());
  return query
    select r.guard_id, (count(*) filter (where e.type = 'INCIDENT'))::integer,
      (count(*) filter (where e.type = 'SCAN'))::integer
    from public.shift_reports r join public.log_entries e on e.shift_id = r.shift_id
    where r.organization_id = p_organization_id and r.date >= p_start_date
      -- The same once more, in the words of an index: no day begins earlier anywhere.
      and e.organization_id = p_organization_id and e.type in ('INCIDENT', 'SCAN')
      and e."timestamp" >= p_start_date - interval '1 day'
    group by r.guard_id;
end
$$;

-- One row for each checkpoint with scans.
create function public.get_checkpoint_scan_counts(p_organization_id uuid, p_checkpoint_ids uuid[])
returns table (checkpoint_id uuid, scan_count integer)
language plpgsql stable security definer set search_path = ''
as $$
begin
  perform app.require(p_organization_id = app.admin_org());
  return query
    select (e.metadata ->> 'checkpointId')::uuid, count(*)::integer
    from public.log_entries e
    where e.organization_id = p_organization_id and e.type = 'SCAN'
      and e.metadata ->> 'checkpointId' = any (p_checkpoint_ids::text[])
    group by e.metadata ->> 'checkpointId';
end
$$;

-- Deleted sites with reports, by their last names: a contract that has ended still has a last report.
create function public.get_former_sites(p_organization_id uuid)
returns table (id uuid, name text, client_name text, last_date date)
language plpgsql stable security definer set search_path = ''
as $$
begin
  perform app.require(p_organization_id = app.admin_org());
  return query
    select distinct on (r.site_id) r.site_id, r.site_name, r.client_name, r.date
    from public.shift_reports r
    where r.organization_id = p_organization_id and r.site_id is not null and r.site_name is not null
      and not exists (select from public.sites s where s.id = r.site_id)
    order by r.site_id, r.date desc;
end
$$;

revoke execute on function public.get_former_sites, public.get_checkpoint_scan_counts, public.get_shift_totals, public.get_agency_summary,
  public.get_daily_compliance, public.get_officer_entry_counts
  from public, anon;
