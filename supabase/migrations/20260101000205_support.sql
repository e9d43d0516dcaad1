create table public.feedback_tickets (
  id uuid primary key default gen_random_uuid(),
  ticket_number integer not null unique generated always as identity (start with 1001),
  -- Text, because the dialog sends "" for a user without an organisation.
  organization_id text,
  -- As it was then: the agency may be deleted before the ticket is answered.
  organization_name text,
  user_id uuid not null,
  user_name text not null,
  user_email text not null,
  user_role text not null,
  type text not null check (type in ('feedback', 'support', 'bug_report', 'feature_request')),
  subject text not null,
  message text not null,
  rating integer check (rating between 1 and 5),
  status text not null default 'open' check (status in ('open', 'in_progress', 'resolved', 'closed')),
  priority text not null default 'medium' check (priority in ('low', 'medium', 'high', 'urgent')),
  metadata jsonb,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  resolved_at timestamptz
);
create index on public.feedback_tickets (created_at desc);
create index on public.feedback_tickets (user_id);

alter table public.feedback_tickets enable row level security;
create policy "People read their tickets, operators all" on public.feedback_tickets for select to authenticated
  using (user_id = (select app.uid()) or (select app.is_operator()));
create policy "People open tickets" on public.feedback_tickets for insert to authenticated
  with check (user_id = (select app.uid()));
create policy "Operators change tickets" on public.feedback_tickets for update to authenticated
  using ((select app.is_operator()));

-- Operators act on what a ticket says about its sender. People write what they like into their profile's address, so it is
-- the one that they sign in with.
create function app.fill_ticket_sender() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  select p.organization_id, o.name, coalesce(p.name, ''), u.email, p.role
  into new.organization_id, new.organization_name, new.user_name, new.user_email, new.user_role
  from public.profiles p join auth.users u on u.id = p.id left join public.organizations o on o.id = p.organization_id
  where p.id = auth.uid();
  return new;
end
$$;
create trigger fill_sender before insert on public.feedback_tickets
  for each row when (current_user = 'authenticated') execute function app.fill_ticket_sender();
create trigger touch_updated_at before update on public.feedback_tickets
  for each row execute function app.touch_updated_at();

-- Operators share the tickets, and may wonder why one is closed.
create function app.log_ticket_status() returns trigger
language plpgsql security definer set search_path = ''
as $$
begin
  insert into public.platform_audit_logs (actor_id, actor_email, action, target_identifier, target_type, details)
  values (
    auth.uid(), auth.jwt() ->> 'email', 'update_ticket', concat('#', new.ticket_number), 'ticket',
    jsonb_build_object('before', old.status, 'status', new.status)
  );
  return null;
end
$$;
create trigger log_status after update on public.feedback_tickets
  for each row when (current_user = 'authenticated' and old.status <> new.status)
  execute function app.log_ticket_status();

create table public.feedback_responses (
  id uuid primary key default gen_random_uuid(),
  ticket_id uuid not null references public.feedback_tickets on delete cascade,
  responder_id uuid not null,
  responder_name text not null,
  responder_email text not null,
  message text not null,
  is_internal boolean not null default false,
  created_at timestamptz not null default now()
);
create index on public.feedback_responses (ticket_id, created_at);

alter table public.feedback_responses enable row level security;
create policy "Operators read responses, submitters those meant for them" on public.feedback_responses
  for select to authenticated
  using (
    (select app.is_operator())
    or (not is_internal and ticket_id in (
      select t.id from public.feedback_tickets t where t.user_id = (select app.uid())
    ))
  );
create policy "Operators respond" on public.feedback_responses for insert to authenticated
  with check ((select app.is_operator()) and responder_id = (select app.uid()));

-- Results of code audits; an outside tool writes them with the service role.
create table public.defect_audits (
  id uuid primary key default gen_random_uuid(),
  organization_id uuid references public.organizations on delete cascade,
  initiated_by uuid not null,
  initiated_by_name text not null,
  status text not null check (status in ('pending', 'running', 'completed', 'failed', 'cancelled')),
  config jsonb not null,
  summary jsonb,
  metadata jsonb,
  started_at timestamptz not null default now(),
  completed_at timestamptz,
  duration_ms integer,
  error_message text
);

create table public.defect_audit_findings (
  id uuid primary key default gen_random_uuid(),
  audit_id uuid not null references public.defect_audits on delete cascade,
  category text not null,
  severity text not null,
  title text not null,
  symptom text not null,
  root_cause text not null,
  file_path text not null,
  recommended_fix text not null,
  effort text not null,
  risk text not null,
  line_number integer,
  code_snippet text,
  fix_code_snippet text,
  impact jsonb,
  reproduction_steps jsonb,
  files_to_modify text[],
  testing_strategy text[],
  is_resolved boolean not null default false,
  resolved_at timestamptz,
  resolved_by uuid,
  created_at timestamptz not null default now()
);
create index on public.defect_audit_findings (audit_id);

alter table public.defect_audits enable row level security;
create policy "Operators run audits" on public.defect_audits for all to authenticated
  using ((select app.is_operator()));
alter table public.defect_audit_findings enable row level security;
create policy "Operators work on findings" on public.defect_audit_findings for all to authenticated
  using ((select app.is_operator()));
