-- Conversations with the assistant. The functions write them; people read along.

create table public.guard_chat_history (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null,
  -- The agency for which the officer was working: it keeps the talk, and the next one does not read it.
  organization_id uuid references public.organizations on delete cascade,
  conversation_id text not null,
  seq bigint not null generated always as identity,
  role text not null check (role in ('user', 'assistant')),
  content text not null,
  -- On the question alone: a question sent again finds its answer by it.
  client_msg_id text,
  created_at timestamptz not null default clock_timestamp(),
  unique (user_id, client_msg_id)
);
create index on public.guard_chat_history (conversation_id, seq);
create index on public.guard_chat_history (user_id, created_at);
create index on public.guard_chat_history (organization_id);

alter table public.guard_chat_history enable row level security;
create policy "Officers read their conversations, administrators all" on public.guard_chat_history
  for select to authenticated
  using (
    (user_id = (select app.uid()) and organization_id is not distinct from (select app.org()))
    or organization_id = (select app.admin_org())
    or (select app.is_operator())
  );
create trigger fill_organization before insert on public.guard_chat_history
  for each row execute function app.fill_organization('user_id');

create table public.admin_chat_history (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references public.profiles on delete cascade,
  conversation_id text,
  role text not null,
  content text not null,
  created_at timestamptz not null default clock_timestamp()
);
create index on public.admin_chat_history (user_id, conversation_id, created_at);

alter table public.admin_chat_history enable row level security;
create policy "People read their conversations" on public.admin_chat_history for select to authenticated
  using (user_id = (select app.uid()));

create table public.ai_tool_calls (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null,
  conversation_id text not null,
  tool_name text not null,
  status text not null check (status in ('success', 'error')),
  created_at timestamptz not null default now()
);
create index on public.ai_tool_calls (conversation_id, created_at desc);

alter table public.ai_tool_calls enable row level security;
create policy "People read what the assistant looked up for them" on public.ai_tool_calls for select to authenticated
  using (user_id = (select app.uid()) or (select app.is_operator()));
