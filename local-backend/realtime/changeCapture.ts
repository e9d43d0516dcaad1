import type { Database } from '../context.ts'

/** A table of the publication `supabase_realtime`. */
export interface PublishedTable {
  schema: string
  table: string
  columns: { name: string; type: string }[]
  keys: { name: string; type: string }[]
}

export interface Change {
  schema: string
  table: string
  type: 'INSERT' | 'UPDATE' | 'DELETE'
  row: Record<string, unknown>
  committedAt: string
}

export function nameOf({ schema, table }: { schema: string; table: string }): string {
  return `${schema}.${table}`
}

// Triggers write each change down in its own transaction, so that a rolled back one is never announced. They
// rest until the session's setting `realtime.listening` is on.
const SET_UP = [
  `create unlogged table if not exists realtime.changes (
    id bigint generated always as identity,
    change json not null
  )`,
  'truncate realtime.changes',
  `create or replace function realtime.note_change() returns trigger
  language plpgsql security definer set search_path = '' as $$
  begin
    insert into realtime.changes (change) values (json_build_object(
      'schema', tg_table_schema, 'table', tg_table_name, 'type', tg_op,
      'row', case tg_op when 'DELETE' then to_json(old) else to_json(new) end,
      'committedAt', to_char(clock_timestamp() at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS.MS"Z"')
    ));
    return null;
  end $$`,
  `do $$
  declare published record;
  begin
    for published in select * from pg_publication_tables where pubname = 'supabase_realtime' loop
      execute format(
        'create or replace trigger note_change after insert or update or delete on %I.%I for each row
         when (current_setting(''realtime.listening'', true) = ''on'') execute function realtime.note_change()',
        published.schemaname, published.tablename
      );
    end loop;
  end $$`,
]

const PUBLISHED_TABLES = `
  select p.schemaname as schema, p.tablename as table,
    json_agg(json_build_object('name', a.attname, 'type', t.typname) order by a.attnum) as columns,
    coalesce(json_agg(json_build_object('name', a.attname, 'type', format_type(a.atttypid, a.atttypmod)))
      filter (where a.attnum = any (i.indkey)), '[]') as keys
  from pg_publication_tables p
  join pg_attribute a on a.attrelid = format('%I.%I', p.schemaname, p.tablename)::regclass
    and a.attnum > 0 and not a.attisdropped
  join pg_type t on t.oid = a.atttypid
  left join pg_index i on i.indrelid = a.attrelid and i.indisprimary
  where p.pubname = 'supabase_realtime'
  group by p.schemaname, p.tablename`

/** Gives the published tables by name. */
export async function prepareCapture(database: Database): Promise<Map<string, PublishedTable>> {
  return database.ownerTransaction(async (transaction) => {
    for (const statement of SET_UP) await transaction.query(statement)
    const { rows } = await transaction.query<PublishedTable>(PUBLISHED_TABLES)
    return new Map(rows.map((table) => [nameOf(table), table]))
  })
}

/** Asks for the wanted state only when its turn comes, so that quick changes of mind end in the last one. */
export async function switchCapture(database: Database, isWanted: () => boolean): Promise<void> {
  await database.ownerTransaction((transaction) =>
    transaction.query(`select set_config('realtime.listening', $1, false)`, [isWanted() ? 'on' : 'off']),
  )
}

const NOTHING_NEW = new Error('Nothing new')

/** Hands over what has changed since the last call. Finding nothing is no commit, so it calls no listener. */
export async function takeChanges(database: Database): Promise<Change[]> {
  return database
    .ownerTransaction(async (transaction) => {
      const { rows } = await transaction.query<{ id: number; change: Change }>(
        'delete from realtime.changes returning id, change',
      )
      if (rows.length === 0) throw NOTHING_NEW
      return rows.sort((one, other) => Number(one.id) - Number(other.id)).map(({ change }) => change)
    })
    .catch((error) => {
      if (error === NOTHING_NEW) return []
      throw error
    })
}
