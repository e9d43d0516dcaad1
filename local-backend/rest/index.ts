/*
 * Answers REST calls in the manner of PostgREST by turning each into SQL and the outcome into an
 * HTTP response. The name in the path picks the way: `rpc/` leads to callFunction, anything else
 * to askTable, which reads through readRowsOf or wraps a write so that it can hand back its rows.
 * Either way a Result comes out whose body is JSON text from Postgres, and answerResult passes it
 * on without parsing it. Failures of these steps meet in one catch, which may also drop the
 * catalogue that the requests share.
 */
import type { BackendContext, Caller, RequestHandler, Transaction } from '../context.ts'
import { callFunction } from './call.ts'
import { type Catalogue, createCatalogueReader } from './catalogue.ts'
import { answerFailure, describeFailure, RestError } from './errors.ts'
import { quoteName } from './quote.ts'
import { readRowsOf } from './read.ts'
import { type Call, OBJECT_TYPE, type Result, readCall } from './request.ts'
import { buildConditions, buildSelect, type Source } from './select.ts'
import { buildDelete, buildInsert, buildUpdate, readRows } from './write.ts'

/** Answers `/rest/v1/<table>` and `/rest/v1/rpc/<function>`. Rights are the database's own. */
export function createRestService({ database }: BackendContext): RequestHandler {
  // One reader lives as long as the service, so a forget() after one request's failure reaches the
  // requests that follow.
  const catalogue = createCatalogueReader(database)

  return async (request, caller) => {
    const { pathname, searchParams } = new URL(request.url)
    // `/rest/v1/rpc/add` leaves `rpc/add`. The bare root leaves an empty name, which is answered
    // before the body is read.
    const name = decodeName(pathname.replace(/^\/rest\/v1\/?/, ''))
    if (name === '') return Response.json({ swagger: '2.0', info: { title: 'local backend' } })
    try {
      const call = await readCall(request, searchParams)
      const known = await catalogue.read()
      const work = async (transaction: Transaction): Promise<Result> => {
        const done = name.startsWith('rpc/')
          ? await callFunction(transaction, known, name.slice(4), call)
          : await askTable(transaction, known, name, call)
        // Thrown inside the work, so that a transaction around it gets the rejection along with
        // the write. A null body is exempt: a write that returns no rows may touch any number of
        // them.
        if (call.wantsOne && done.body !== null && done.count !== 1) throw notOneRow(done.count)
        return done
      }
      // Each request is a single statement. Only a write that may turn out to be of the wrong size needs a
      // transaction that waits for the verdict.
      const result =
        call.wantsOne && !call.isRead
          ? await database.transaction(caller, work)
          : await work({ query: (sql) => database.runStatement(caller, sql, call) })
      return answerResult(call, name, result)
    } catch (error) {
      const failure = describeFailure(error, isSignedOut(caller))
      // An error without a description goes on to the dispatcher in server.ts, which logs it and
      // answers 500.
      if (!failure) throw error
      // The schema may have changed since the catalogue was read.
      if (failure.status === 404 || failure.body.code.startsWith('PGRST20')) catalogue.forget()
      return answerFailure(nameMissing(failure, request.method, name))
    }
  }
}

async function askTable(transaction: Transaction, catalogue: Catalogue, table: string, call: Call): Promise<Result> {
  // The alias t is also written into the update and delete of write.ts, and nameMissing tells
  // columns by it, so it can only change in all these places at once.
  const source: Source = { table, from: `public.${quoteName(table)} as t`, alias: 't' }
  if (call.isRead) return readRowsOf(transaction, catalogue, source, call)

  // An update of no columns is allowed, and changes nothing.
  if (call.method === 'PATCH' && call.body === '{}') {
    // With wantsOne the empty list still ends in a 406, as its count is 0; the null body passes.
    return { body: call.wantsRows ? '[]' : null, count: 0, total: 0 }
  }
  const statement = buildWrite(catalogue, source, table, call)
  if (!call.wantsRows) {
    const { affectedRows } = await transaction.query(statement)
    return { body: null, count: affectedRows, total: affectedRows }
  }
  // An update joins the record `given`, so a bare * would return its columns as well. An insert
  // has no alias t to name.
  const written = call.method === 'POST' ? 'returning *' : 'returning t.*'
  // The filters have done their work in the write and must not run again on its result: a PATCH of
  // `status=eq.open` that sets status to done would otherwise return nothing. The source keeps its
  // table, by which embedded resources are found.
  const select = buildSelect(catalogue, { ...source, from: 'written as t' }, { ...call.parameters, filters: [] })
  const { rows } = await transaction.query<{ body: string; count: number }>(
    `with written as (${statement} ${written}) select coalesce(json_agg(r), '[]')::text as body, count(*)::int as count from (${select}) r`,
  )
  return { body: rows[0]?.body ?? '[]', count: rows[0]?.count ?? 0, total: rows[0]?.count ?? 0 }
}

function buildWrite(catalogue: Catalogue, source: Source, table: string, call: Call): string {
  const conditions = buildConditions(source, call.parameters)
  switch (call.method) {
    case 'POST': {
      // When the header names neither resolution the match is null and the default applies; the
      // insert then has no `on conflict`, and a known key fails.
      const [, resolution = null] = /resolution=(merge-duplicates|ignore-duplicates)/.exec(call.prefer) ?? []
      const rows = readRows(call.body)
      return buildInsert(catalogue, {
        table,
        rows,
        query: call.query,
        resolution: resolution as 'merge-duplicates' | 'ignore-duplicates' | null,
      })
    }
    case 'PATCH':
      return buildUpdate(table, readRows(call.body), conditions)
    case 'DELETE':
      return buildDelete(table, conditions)
    default:
      throw new RestError(405, { code: 'PGRST117', message: `Unsupported HTTP method: ${call.method}` })
  }
}

function answerResult(call: Call, name: string, { body, isValue = false, count, total }: Result): Response {
  const { offset } = call.parameters
  // Ten rows from offset 20 give `20-29`. An empty result has no last row and gets `*`.
  const range =
    count > 0 && call.method !== 'PATCH' && call.method !== 'DELETE' ? `${offset}-${offset + count - 1}` : '*'
  const headers = {
    'Content-Range': `${range}/${call.wantsCount ? total : '*'}`,
    'Content-Type': `${call.wantsOne ? OBJECT_TYPE : 'application/json'}; charset=utf-8`,
  }
  if (call.method === 'HEAD') return new Response(null, { headers })
  const isInsert = call.method === 'POST' && !name.startsWith('rpc/')
  if (body === null) return new Response(null, { status: isInsert ? 201 : 204, headers })
  // The count is known to be 1 here, so cutting the brackets of `[{"id":7}]` leaves the object
  // `{"id":7}`. A function's single value may be an array itself and has to keep its brackets.
  const isList = call.wantsOne && !isValue
  return new Response(isList ? body.slice(1, -1) : body, { status: isInsert ? 201 : 200, headers })
}

function decodeName(text: string): string {
  try {
    // Throws on a malformed escape such as `%zz`. The name then stands as it came, since the call
    // is made outside the service's try.
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

function notOneRow(count: number): RestError {
  return new RestError(406, {
    code: 'PGRST116',
    message: 'Cannot coerce the result to a single JSON object',
    details: `The result contains ${count} rows`,
  })
}

/** The platform knows its schema by heart: it names unknown tables and body columns before asking the database. */
function nameMissing(failure: RestError, method: string, name: string): RestError {
  const { code, message } = failure.body
  // 42P01 is Postgres's code for an undefined table. The message must name the requested one, for
  // a trigger or view may miss another table, and that error stays as it is.
  if (code === '42P01' && !name.startsWith('rpc/') && message.includes(`"public.${name}"`)) {
    return new RestError(404, {
      code: 'PGRST205',
      message: `Could not find the table 'public.${name}' in the schema cache`,
    })
  }
  // A column of the table goes by the alias t, one of the body does not.
  const column = /^column (?!t\.)(?:given\.)?"?([^"\s]+)"? /.exec(message)?.[1]
  // 42703 is an undefined column. `column given.colour does not exist` and `column "colour" of
  // relation` both yield colour, while `column t.colour` yields nothing and keeps its own code.
  if (code === '42703' && column && (method === 'POST' || method === 'PATCH')) {
    return new RestError(400, {
      code: 'PGRST204',
      message: `Could not find the '${column}' column of '${name}' in the schema cache`,
    })
  }
  return failure
}

function isSignedOut(caller: Caller): boolean {
  return caller.role === 'anon'
}
