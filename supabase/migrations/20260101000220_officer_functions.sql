-- Whether the caller is this person or administers the person's organisation.
create function app.may_act_for(person uuid) returns boolean
language plpgsql stable security definer set search_path = ''
as $$ begin return person = app.uid() or (app.is_admin() and app.in_org(person::text)); end $$;

-- Replaces the whole list at once, so that a save cut off half-way loses no certificate.
create function public.replace_certifications(p_user_id uuid, p_certifications jsonb) returns void
language plpgsql security definer set search_path = ''
as $$
begin
  perform app.require(app.may_act_for(p_user_id));
  if jsonb_typeof(p_certifications) is distinct from 'array' then
    raise exception 'Certifications must be a list';
  end if;
  -- Of two calls at once, the second would not see the rows of the first, and leave both lists.
  perform from public.profiles where id = p_user_id for no key update;
  delete from public.certifications where user_id = p_user_id;
  insert into public.certifications (user_id, title, image_url, date_added, expiration)
  select p_user_id, coalesce(c.title, ''), c.image_url, c.date_added, c.expiration
  from jsonb_to_recordset(p_certifications)
    as c (title text, image_url text, date_added timestamptz, expiration timestamptz);
end
$$;

create function public.get_guard_dashboard_stats(p_guard_id uuid, p_org_id uuid)
returns table (
  total_shifts integer, total_hours double precision, last_shift_at timestamptz, avg_compliance double precision,
  rated_shifts integer
)
language plpgsql stable security definer set search_path = ''
as $$
begin
  perform app.require(app.may_act_for(p_guard_id) and p_org_id = app.org());
  return query
    select count(*)::integer, coalesce(sum(r.duration_hours), 0), max(coalesce(r.shift_end_time, r.created_at)),
      avg(r.compliance_score), count(r.compliance_score)::integer
    from public.shift_reports r
    where r.guard_id = p_guard_id and r.organization_id = p_org_id;
end
$$;

create function public.log_geofence_event(
  p_organization_id uuid, p_user_id uuid, p_site_id uuid, p_event_type text,
  p_location_lat double precision, p_location_lng double precision,
  p_accuracy double precision, p_distance_from_site double precision,
  -- Events kept on the phone while offline bring their time along.
  p_timestamp timestamptz default now()
) returns void
language plpgsql security definer set search_path = ''
as $$
begin
  perform app.require(p_user_id = auth.uid() and coalesce(p_timestamp, now()) <= app.records_until());
  insert into public.geofence_events (
    user_id, site_id, event_type, location_lat, location_lng, accuracy, distance_from_site, "timestamp"
  )
  values (
    p_user_id, p_site_id, p_event_type, p_location_lat, p_location_lng,
    p_accuracy, p_distance_from_site, coalesce(p_timestamp, now())
  )
  on conflict (user_id, event_type, "timestamp") do nothing;
end
$$;

revoke execute on function
  public.replace_certifications, public.get_guard_dashboard_stats, public.log_geofence_event
  from public, anon;
