create table public.organizations (
  id uuid primary key default gen_random_uuid(),
  name text not null check (name ~ '\S'),
  slug text not null unique,
  is_suspended boolean not null default false,
  suspended_reason text,
  session_settings jsonb,
  data_retention_settings jsonb,
  push_notification_settings jsonb,
  default_soft_limit_minutes integer,
  default_hard_limit_minutes integer,
  logo_url text,
  billing_email text,
  phone text,
  address text,
  features jsonb not null default '{}',
  settings jsonb not null default '{}',
  created_at timestamptz not null default now()
);

create function app.make_slug() returns trigger
language plpgsql set search_path = ''
as $$
begin
  new.slug := concat_ws('-',
    nullif(trim('-' from regexp_replace(lower(new.name), '[^a-z0-9]+', '-', 'g')), ''),
    left(new.id::text, 6));
  return new;
end
$$;
create trigger make_slug before insert on public.organizations
  for each row when (new.slug is null) execute function app.make_slug();

alter table public.organizations enable row level security;
-- Suspension, limits and billing belong to the platform's operators.
revoke update on public.organizations from anon, authenticated;
grant update (name, session_settings, data_retention_settings, push_notification_settings)
  on public.organizations to authenticated;

create policy "Members read their organization" on public.organizations for select to authenticated
  using (id = (select app.org()) or (select app.is_operator()));
create policy "Administrators change its settings" on public.organizations for update to authenticated
  using (id = (select app.admin_org()));
