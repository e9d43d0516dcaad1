-- Whoever sends reports takes a few at a time, and loses no more than these when it is stopped. Null takes all.
drop function public.claim_due_reports();
create function public.claim_due_reports(p_limit integer default null) returns setof public.scheduled_reports
language sql security definer set search_path = ''
as $$
  update public.scheduled_reports r set next_scheduled_at = app.next_report_slot(r)
  where r.id in (
    select due.id from public.scheduled_reports due
    where due.is_active and due.next_scheduled_at <= now()
    order by due.next_scheduled_at
    limit p_limit
    for update skip locked
  )
  returning r.*
$$;
revoke execute on function public.claim_due_reports from public, anon, authenticated;
