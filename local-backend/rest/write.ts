import type { Catalogue } from './catalogue.ts'
import { RestError } from './errors.ts'
import { quoteName, quoteText } from './quote.ts'
import { splitList, unquote } from './syntax.ts'

export type Row = Record<string, unknown>

interface Insert {
  table: string
  rows: Row[]
  query: URLSearchParams
  /** What a row with a known key does: replaces, is left out, or fails. */
  resolution: 'merge-duplicates' | 'ignore-duplicates' | null
}

export function readRows(text: string): Row[] {
  try {
    const body: unknown = JSON.parse(text)
    const rows = Array.isArray(body) ? body : [body]
    if (rows.every((row) => typeof row === 'object' && row !== null)) return rows
  } catch {
    // Answered like any other body that holds no rows.
  }
  throw new RestError(400, { code: 'PGRST102', message: 'Empty or invalid json' })
}

/** An `insert` without its `returning`. Postgres itself turns the JSON into values. */
export function buildInsert(catalogue: Catalogue, { table, rows, query, resolution }: Insert): string {
  const given = query.get('columns')
  const names = given ? splitList(given).map(unquote) : [...new Set(rows.flatMap((row) => Object.keys(row)))]
  const target = `public.${quoteName(table)}`
  const columns = names.map(quoteName).join(', ')
  // Without columns each row takes its defaults, and an empty list adds none.
  const targetColumns = names.length > 0 ? `(${columns})` : ''
  const values = `json_populate_recordset(null::${target}, ${quoteText(JSON.stringify(rows))})`
  return `insert into ${target} ${targetColumns} select ${columns} from ${values} ${buildConflict(catalogue, table, names, query, resolution)}`
}

function buildConflict(
  { primaryKeys }: Catalogue,
  table: string,
  names: string[],
  query: URLSearchParams,
  resolution: Insert['resolution'],
): string {
  if (!resolution) return ''
  const given = query.get('on_conflict')
  const keys = given ? splitList(given).map(unquote) : (primaryKeys[table] ?? [])
  // Without a key there can be no conflict, and an unknown table has to be reported as such.
  if (keys.length === 0) return ''
  const changes = names.map((name) => `${quoteName(name)} = excluded.${quoteName(name)}`)
  const action =
    resolution === 'merge-duplicates' && changes.length > 0 ? `update set ${changes.join(', ')}` : 'nothing'
  return `on conflict (${keys.map(quoteName).join(', ')}) do ${action}`
}

export function buildUpdate(table: string, rows: Row[], conditions: string[]): string {
  const target = `public.${quoteName(table)}`
  const names = Object.keys(rows[0] ?? {})
  if (names.length === 0) throw new RestError(400, { code: 'PGRST102', message: 'Empty or invalid json' })
  const changes = names.map((name) => `${quoteName(name)} = given.${quoteName(name)}`).join(', ')
  const given = `json_populate_record(null::${target}, ${quoteText(JSON.stringify(rows[0]))}) given`
  return `update ${target} as t set ${changes} from ${given} ${toWhere(conditions)}`
}

export function buildDelete(table: string, conditions: string[]): string {
  return `delete from public.${quoteName(table)} as t ${toWhere(conditions)}`
}

function toWhere(conditions: string[]): string {
  return conditions.length > 0 ? `where ${conditions.join(' and ')}` : ''
}
