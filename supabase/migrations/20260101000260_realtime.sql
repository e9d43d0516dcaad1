-- Screens that follow these tables get the rows that their reader may select.
alter publication supabase_realtime add table
  public.profiles, public.time_logs, public.sites, public.guards, public.log_entries, public.guard_chat_history,
  public.shifts, public.shift_events, public.shift_reports, public.admin_alerts, public.guard_cards;

-- Presence and live positions travel in private channels named "<subject>:<organization id>".
create policy "Members listen to their organization" on realtime.messages for select to authenticated
  using ((select realtime.topic()) like '%:' || (select app.org()));
create policy "Members speak to their organization" on realtime.messages for insert to authenticated
  with check ((select realtime.topic()) like '%:' || (select app.org()));
