-- Screens that follow these tables get the rows that their reader may select.
alter publication supabase_realtime add table
  public.profiles, public.time_logs, public.sites, public.guards, public.log_entries, public.guard_chat_history,
  public.shifts, public.shift_events, public.shift_reports, public.admin_alerts, public.guard_cards;

-- Presence and live positions travel in private channels named "<subject>:<organization id>". An officer would hear where
-- the colleagues are, and could speak in their name: the position of an officer is what stands in `guards`.
create policy "Administrators listen to their organization" on realtime.messages for select to authenticated
  using ((select realtime.topic()) like '%:' || (select app.admin_org()));
create policy "Administrators speak to their organization" on realtime.messages for insert to authenticated
  with check ((select realtime.topic()) like '%:' || (select app.admin_org()));
