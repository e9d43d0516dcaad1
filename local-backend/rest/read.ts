/*
 * Reads a page of rows in one statement, in which Postgres also writes the JSON and counts the
 * rows. If a total is wanted, the same select is built a second time without paging and counted in
 * a subquery, so both see the same state of the data.
 */
import type { Transaction } from '../context.ts'
import type { Catalogue } from './catalogue.ts'
import { RestError } from './errors.ts'
import type { Call, Result } from './request.ts'
import { buildSelect, type Source } from './select.ts'

/** The row limit of the hosted project; see supabase/config.toml. */
const MAX_ROWS = 50_000

/** Reads the rows that the request asks for. `called` is a statement that must run once and goes by that name. */
export async function readRowsOf(
  transaction: Transaction,
  catalogue: Catalogue,
  source: Source,
  call: Call,
  called?: string,
): Promise<Result> {
  const { parameters } = call
  // A request for 80,000 rows gets at most 50,000, and so does one without a limit.
  const limit = Math.min(parameters.limit ?? MAX_ROWS, MAX_ROWS)
  const select = buildSelect(catalogue, source, { ...parameters, limit })
  // Filters and inner embeds stay, since they decide which rows exist; only order and paging go.
  const everything = { ...parameters, order: null, limit: null, offset: 0 }
  const total = call.wantsCount
    ? `(select count(*)::int from (${buildSelect(catalogue, source, everything)}) c)`
    : 'null::int'
  // HEAD needs the counts for its headers but no rows as JSON.
  const body = call.method === 'HEAD' ? `''` : `coalesce(json_agg(r), '[]')::text`
  const { rows } = await transaction.query<{ body: string; count: number; total: number | null }>(
    `${called ? `with called as materialized (${called})` : ''}
     select ${body} as body, count(*)::int as count, ${total} as total from (${select}) r`,
  )
  const result = rows[0] ?? { body: '[]', count: 0, total: null }
  // An offset equal to the total is an empty page: 10 of 10 passes, 11 fails. Without a wanted
  // count the total is null and any offset passes.
  if (result.total !== null && parameters.offset > result.total) throw pastTheEnd(parameters.offset, result.total)
  return result
}

function pastTheEnd(offset: number, total: number): RestError {
  return new RestError(416, {
    code: 'PGRST103',
    message: 'Requested range not satisfiable',
    details: `An offset of ${offset} was requested, but there are only ${total} rows.`,
  })
}
