/*
 * Reads the keys and functions of the `public` schema from the system tables of Postgres in one
 * query, and finds from the foreign keys how one table can embed another. Callers share one
 * promise until `forget` drops it, so those who ask during the query wait for the same answer.
 * `findRelations` needs only that snapshot and returns a list, which may be empty or hold several
 * candidates.
 */
import type { Database } from '../context.ts'

interface ForeignKey {
  name: string
  fromTable: string
  fromColumns: string[]
  toTable: string
  toColumns: string[]
  /** At most one row points at each target. */
  isUnique: boolean
}

export interface FunctionEntry {
  name: string
  arguments: { name: string; type: string; isOptional: boolean }[]
  returnsSet: boolean
  /** "v" nothing, "c" rows, "s" a single value. */
  returns: 'v' | 'c' | 's'
}

interface Catalogue {
  foreignKeys: ForeignKey[]
  functions: FunctionEntry[]
  primaryKeys: Record<string, string[]>
}

/**
 * Turns column numbers into names in the order of the key. That order matters, because `pair`
 * matches the two sides of a foreign key by position.
 */
const COLUMNS = (keys: string, table: string) =>
  `(select json_agg(a.attname order by k.position) from unnest(${keys}) with ordinality k(number, position)
    join pg_attribute a on a.attrelid = ${table} and a.attnum = k.number)`

/**
 * A foreign key is unique when a primary key or unique constraint lies wholly within its columns.
 * Defaults belong to the last arguments: with 2 arguments and 1 default, argument 1 is required (1
 * > 1 fails) and argument 2 is optional (2 > 1).
 */
const READ = `select
  (select coalesce(json_agg(json_build_object(
      'name', c.conname, 'fromTable', f.relname, 'toTable', t.relname,
      'fromColumns', ${COLUMNS('c.conkey', 'c.conrelid')}, 'toColumns', ${COLUMNS('c.confkey', 'c.confrelid')},
      'isUnique', exists (select 1 from pg_constraint u
        where u.conrelid = c.conrelid and u.contype in ('p', 'u') and u.conkey <@ c.conkey))), '[]')
    from pg_constraint c join pg_class f on f.oid = c.conrelid join pg_class t on t.oid = c.confrelid
    where c.contype = 'f' and f.relnamespace = 'public'::regnamespace and t.relnamespace = 'public'::regnamespace
  ) as "foreignKeys",
  (select coalesce(json_object_agg(t.relname, ${COLUMNS('c.conkey', 'c.conrelid')}), '{}')
    from pg_constraint c join pg_class t on t.oid = c.conrelid
    where c.contype = 'p' and t.relnamespace = 'public'::regnamespace
  ) as "primaryKeys",
  (select coalesce(json_agg(json_build_object(
      'name', p.proname, 'returnsSet', p.proretset,
      'returns', case when p.prorettype = 'void'::regtype then 'v'
        when r.typtype = 'c' or p.prorettype = 'record'::regtype or p.proargmodes && '{t,o}' then 'c' else 's' end,
      'arguments', (select coalesce(json_agg(json_build_object(
          'name', p.proargnames[i], 'type', format_type(p.proargtypes[i - 1], null),
          'isOptional', i > p.pronargs - p.pronargdefaults) order by i), '[]')
        from generate_series(1, p.pronargs) i))), '[]')
    from pg_proc p join pg_type r on r.oid = p.prorettype
    where p.pronamespace = 'public'::regnamespace and p.prokind = 'f' and p.prorettype <> 'trigger'::regtype
  ) as functions`

/** Keys and functions of the schema, read once and again when a request did not fit them. */
export function createCatalogueReader(database: Database) {
  let catalogue: Promise<Catalogue> | null = null
  return {
    read(): Promise<Catalogue> {
      catalogue ??= database.ownerTransaction(async (transaction) => {
        const { rows } = await transaction.query<Catalogue>(READ)
        return rows[0] as Catalogue
      })
      return catalogue
    },
    forget(): void {
      // A read already under way still completes for those who hold its promise; the next `read`
      // starts a new query.
      catalogue = null
    },
  }
}

export interface Relation {
  table: string
  /** Pairs of a column of the embedded table and one of the embedding table. */
  join: [string, string][]
  isToOne: boolean
}

/** How `source` reaches the embedded resource, which is named by table, constraint or column. */
export function findRelations({ foreignKeys }: Catalogue, source: string, name: string, hint?: string): Relation[] {
  return foreignKeys.flatMap((key) => {
    // A column can stand for the key only if it is the whole key; of a key with several columns
    // only the constraint name counts.
    const names = [key.name, ...(key.fromColumns.length === 1 ? key.fromColumns : [])]
    if (hint && !names.includes(hint)) return []
    const relations: Relation[] = []
    // From `people` with a key `team_id` to `teams.id`, the name `teams` or `team_id` gives the
    // join `[['id', 'team_id']]` and one row.
    if (key.fromTable === source && (key.toTable === name || (!hint && names.includes(name)))) {
      relations.push({ table: key.toTable, join: pair(key.toColumns, key.fromColumns), isToOne: true })
    }
    // The opposite direction, where many rows may point here unless the key is unique. A table
    // that refers to itself can pass both tests and yield two relations.
    if (key.toTable === source && (key.fromTable === name || (!hint && key.name === name))) {
      relations.push({ table: key.fromTable, join: pair(key.fromColumns, key.toColumns), isToOne: key.isUnique })
    }
    return relations
  })
}

function pair(ones: string[], others: string[]): [string, string][] {
  return ones.map((one, index) => [one, others[index] ?? one])
}

export type { Catalogue }
