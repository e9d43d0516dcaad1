import type { BackendContext, Caller, RequestHandler, Transaction } from '../context.ts'
import { buildCall, findFunction } from './call.ts'
import { type Catalogue, createCatalogueReader } from './catalogue.ts'
import { answerFailure, describeFailure, RestError } from './errors.ts'
import { type Parameters, readParameters } from './parameters.ts'
import { quoteName } from './quote.ts'
import { buildConditions, buildSelect, type Source } from './select.ts'
import { buildDelete, buildInsert, buildUpdate, type Row, readRows } from './write.ts'

const OBJECT_TYPE = 'application/vnd.pgrst.object+json'

interface Call {
  method: string
  query: URLSearchParams
  parameters: Parameters
  body: string
  wantsCount: boolean
  wantsOne: boolean
  wantsRows: boolean
  prefer: string
}

interface Result {
  /** JSON as Postgres wrote it; null where nothing is to be told. */
  body: string | null
  count: number
  total: number | null
}

/** Answers `/rest/v1/<table>` and `/rest/v1/rpc/<function>`. Rights are the database's own. */
export function createRestService({ database }: BackendContext): RequestHandler {
  const catalogue = createCatalogueReader(database)

  return async (request, caller) => {
    const { pathname, searchParams } = new URL(request.url)
    const name = decodeURIComponent(pathname.replace(/^\/rest\/v1\/?/, ''))
    if (name === '') return Response.json({ swagger: '2.0', info: { title: 'local backend' } })
    try {
      const call = await readCall(request, searchParams)
      const known = await catalogue.read()
      const work = async (transaction: Transaction): Promise<Result> => {
        const done = name.startsWith('rpc/')
          ? await callFunction(transaction, known, name.slice(4), call)
          : await askTable(transaction, known, name, call)
        if (call.wantsOne && done.body !== null && done.count !== 1) throw notOneRow(done.count)
        return done
      }
      const isRead = request.method === 'GET' || request.method === 'HEAD'
      // Each request is a single statement. Only a write that may turn out to be of the wrong size needs a
      // transaction that waits for the verdict.
      const result =
        call.wantsOne && !isRead
          ? await database.transaction(caller, work)
          : await work({ query: (sql) => database.runStatement(caller, sql, { isRead }) })
      return answerResult(call, name, result)
    } catch (error) {
      // The schema may have changed since the catalogue was read.
      catalogue.forget()
      const failure = describeFailure(error, isSignedOut(caller))
      if (!failure) throw error
      return answerFailure(nameMissing(failure, request.method, name))
    }
  }
}

async function readCall(request: Request, query: URLSearchParams): Promise<Call> {
  const prefer = request.headers.get('prefer') ?? ''
  return {
    method: request.method,
    query,
    parameters: readParameters(query),
    body: await request.text(),
    wantsCount: /count=(exact|planned|estimated)/.test(prefer),
    wantsOne: (request.headers.get('accept') ?? '').includes(OBJECT_TYPE),
    wantsRows: prefer.includes('return=representation'),
    prefer,
  }
}

async function askTable(transaction: Transaction, catalogue: Catalogue, table: string, call: Call): Promise<Result> {
  const source: Source = { table, from: `public.${quoteName(table)} as t`, alias: 't' }
  if (call.method === 'GET' || call.method === 'HEAD') return read(transaction, catalogue, source, call)

  const statement = buildWrite(catalogue, source, table, call)
  if (!call.wantsRows) {
    const { affectedRows } = await transaction.query(statement)
    return { body: null, count: affectedRows, total: affectedRows }
  }
  const written = call.method === 'POST' ? 'returning *' : 'returning t.*'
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

async function read(transaction: Transaction, catalogue: Catalogue, source: Source, call: Call): Promise<Result> {
  const select = buildSelect(catalogue, source, call.parameters)
  const everything = { ...call.parameters, order: null, limit: null, offset: 0 }
  const total = call.wantsCount
    ? `(select count(*)::int from (${buildSelect(catalogue, source, everything)}) c)`
    : 'null::int'
  const body = call.method === 'HEAD' ? `''` : `coalesce(json_agg(r), '[]')::text`
  const { rows } = await transaction.query<{ body: string; count: number; total: number | null }>(
    `select ${body} as body, count(*)::int as count, ${total} as total from (${select}) r`,
  )
  return rows[0] ?? { body: '[]', count: 0, total: null }
}

async function callFunction(transaction: Transaction, catalogue: Catalogue, name: string, call: Call): Promise<Result> {
  const isRead = call.method === 'GET' || call.method === 'HEAD'
  const given: Row = isRead ? Object.fromEntries(call.query) : (readRows(call.body || '{}')[0] ?? {})
  const entry = findFunction(catalogue.functions, name, given)
  const from = buildCall(entry, given)
  if (entry.returns === 'v') {
    await transaction.query(`select from ${from}`)
    return { body: null, count: 0, total: null }
  }
  if (entry.returns === 's' || !entry.returnsSet) {
    const value = entry.returnsSet ? `coalesce(json_agg(t), '[]')` : 'to_json(t)'
    const { rows } = await transaction.query<{ body: string | null }>(`select ${value}::text as body from ${from}`)
    return { body: rows[0]?.body ?? 'null', count: 1, total: 1 }
  }
  const parameters = isRead ? { ...call.parameters, filters: [] } : call.parameters
  return read(transaction, catalogue, { table: null, from, alias: 't' }, { ...call, method: 'POST', parameters })
}

function answerResult(call: Call, name: string, { body, count, total }: Result): Response {
  const { offset } = call.parameters
  const range =
    count > 0 && call.method !== 'PATCH' && call.method !== 'DELETE' ? `${offset}-${offset + count - 1}` : '*'
  const headers = {
    'Content-Range': `${range}/${call.wantsCount ? total : '*'}`,
    'Content-Type': `${call.wantsOne ? OBJECT_TYPE : 'application/json'}; charset=utf-8`,
  }
  if (call.method === 'HEAD') return new Response(null, { headers })
  const isInsert = call.method === 'POST' && !name.startsWith('rpc/')
  if (body === null) return new Response(null, { status: isInsert ? 201 : 204, headers })
  const isList = call.wantsOne && body.startsWith('[')
  return new Response(isList ? body.slice(1, -1) : body, { status: isInsert ? 201 : 200, headers })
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
  if (code === '42P01' && !name.startsWith('rpc/') && message.includes(`"public.${name}"`)) {
    return new RestError(404, {
      code: 'PGRST205',
      message: `Could not find the table 'public.${name}' in the schema cache`,
    })
  }
  // A column of the table goes by the alias t, one of the body does not.
  const column = /^column (?!t\.)(?:given\.)?"?([^"\s]+)"? /.exec(message)?.[1]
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
