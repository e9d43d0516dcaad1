-- Server functions: the end-shift and suspension functions, the scheduled jobs and the triggers on `profiles` share
-- them.

-- Writes down the hours of a shift, once; none for less than a minute. The date is that of the start where the officer
-- worked. `doubt` marks them for whoever approves them: 'autoEnded' or 'unheardEnd'.
create function app.log_hours(shift public.shifts, ended timestamptz, zone text, doubt text) returns void
language plpgsql set search_path = ''
as $$
declare
  local_date date;
begin
  if ended < shift.start_time + interval '1 minute' then
    return;
  end if;
  begin
    local_date := shift.start_time at time zone coalesce(shift.timezone, nullif(zone, ''), 'UTC');
  exception when invalid_parameter_value then
    -- A phone may know a zone that the database does not; the hours count all the same.
    local_date := shift.start_time at time zone 'UTC';
  end;
  insert into public.time_logs (shift_id, user_id, organization_id, date, start_time, end_time, metadata)
  values (
    shift.id, shift.user_id, shift.organization_id, local_date, shift.start_time, ended,
    jsonb_strip_nulls(jsonb_build_object('siteName', shift.site_name)) ||
      case when doubt is null then '{}' else jsonb_build_object(doubt, true) end
  )
  on conflict (shift_id) do nothing;
end
$$;

-- Ends whatever shift the officer has open, or the given one alone. Repeats change nothing. Returns the newest shift's time
-- log.
create function public.close_shift(
  p_user_id uuid, p_end timestamptz default now(), p_timezone text default null, p_auto boolean default false,
  p_shift_id uuid default null
) returns uuid
language plpgsql security definer set search_path = ''
as $$
declare
  shift public.shifts;
  ended timestamptz;
  guard public.guards;
  was_silent boolean;
begin
  perform app.take_turn(p_user_id);
  select * into guard from public.guards g where g.user_id = p_user_id for update;
  -- A phone tells of itself every five minutes.
  was_silent := app.last_heard(guard) < now() - interval '16 minutes';

  for shift in
    select * from public.shifts s
    where s.user_id = p_user_id and s.status in ('ACTIVE', 'LOCKED') and s.id = coalesce(p_shift_id, s.id)
    order by s.start_time
    for update
  loop
    -- A forgotten shift ended at the latest when the next one began.
    ended := greatest(shift.start_time, least(p_end, (
      select min(later.start_time) from public.shifts later
      where later.user_id = p_user_id and later.start_time > shift.start_time
    )));
    perform app.log_hours(
      shift, ended, p_timezone, case when p_auto then 'autoEnded' when was_silent then 'unheardEnd' end
    );
    update public.shifts set
      status = 'COMPLETED', end_time = ended, is_auto_ended = p_auto, is_unheard = p_auto or was_silent
    where id = shift.id;
    if shift.organization_id is not null then
      insert into public.shift_events (shift_id, organization_id, event_type, content, "timestamp")
      values (shift.id, shift.organization_id, 'SHIFT_END', concat('Patrol ended', ' at ' || shift.site_name), ended);
    end if;
  end loop;

  update public.guards g set status = 'OFF_DUTY', shift_start_time = null, site_id = null, site_name = null
  where g.user_id = p_user_id and g.status <> 'OFF_DUTY' and coalesce(g.shift_id = p_shift_id, p_shift_id is null);

  return (
    select t.id from public.shifts s left join public.time_logs t on t.shift_id = s.id
    where s.user_id = p_user_id order by s.start_time desc limit 1
  );
end
$$;

-- When this server does not answer in time, a phone closes the shift itself: it goes off duty, then hands in the hours.
-- Cut off in between, it would leave a shift that ends when the next one begins.
create function app.close_left_shift() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  perform public.close_shift(new.user_id);
  return null;
end
$$;
create trigger close_left_shift after update of status on public.guards
  for each row when (current_user = 'authenticated' and old.status <> 'OFF_DUTY' and new.status = 'OFF_DUTY')
  execute function app.close_left_shift();

-- An administrator's start takes the place of a patrol that still runs, perhaps forgotten on another device.
create function app.close_replaced_shift() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  perform public.close_shift(old.user_id, app.last_heard(old), p_auto => true, p_shift_id => old.shift_id);
  return null;
end
$$;
create trigger close_replaced_shift after update of shift_id on public.guards
  for each row when (old.status <> 'OFF_DUTY' and new.status <> 'OFF_DUTY' and old.shift_id <> new.shift_id)
  execute function app.close_replaced_shift();

-- Ends every sign-in of these people.
create function public.end_sessions(p_user_ids uuid[]) returns void
language plpgsql security definer set search_path = ''
as $$
begin
  update public.user_sessions set is_active = false where user_id = any (p_user_ids) and is_active;
  delete from auth.sessions where user_id = any (p_user_ids);
end
$$;

revoke execute on function public.close_shift, public.end_sessions from public, anon, authenticated;
