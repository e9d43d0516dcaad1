-- The database also takes "infinity", "NaN" and years that no browser can read. One officer's record with such a value
-- would stop the reports of the whole agency, or spoil their sums. Days begin before the times: in another zone, the first
-- time is on the day before, and a shift whose hours have no date could not be closed, nor its officer deleted.
do $$
declare
  target record;
begin
  for target in
    select c.table_name, c.column_name, possible.*
    from information_schema.columns c
    join (values
      ('timestamp with time zone', '0002-01-01', '9999-12-31'),
      ('date', '0001-01-01', '9999-12-31'),
      ('double precision', '-1e300', '1e300')
    ) possible (type, lowest, highest) on possible.type = c.data_type
    where c.table_schema = 'public'
  loop
    execute format('alter table public.%I add check (%I between %L and %L)',
      target.table_name, target.column_name, target.lowest, target.highest);
  end loop;
end
$$;
