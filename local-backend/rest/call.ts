/*
 * Runs a database function for a request and shapes its result. The names of the given arguments
 * choose among functions of one name, and the values enter the SQL as one JSON text that Postgres
 * unpacks by the declared types. Nothing, single values and single rows are answered here; a set
 * of rows goes on to `readRowsOf` under the name `called`, with the remaining filters.
 */
import type { Transaction } from '../context.ts'
import type { Catalogue, FunctionEntry } from './catalogue.ts'
import { RestError } from './errors.ts'
import { quoteName, quoteText } from './quote.ts'
import { readRowsOf } from './read.ts'
import type { Call, Result } from './request.ts'
import { type Row, readRows } from './write.ts'

export async function callFunction(
  transaction: Transaction,
  catalogue: Catalogue,
  name: string,
  call: Call,
): Promise<Result> {
  const functions = catalogue.functions.filter((entry) => entry.name === name)
  // Gathered from all functions of this name, because the right one is found only with the
  // arguments picked out here.
  const argumentNames = new Set(functions.flatMap((entry) => entry.arguments.map((argument) => argument.name)))
  // In an address the arguments stand among the filters.
  const isArgument = ([key]: [string, string]) => call.isRead && argumentNames.has(key)
  const given: Row = call.isRead
    ? Object.fromEntries([...call.query].filter(isArgument))
    : (readRows(call.body || '{}')[0] ?? {})
  const entry = findFunction(functions, name, given)
  const from = buildCall(entry, given)
  if (entry.returns === 'v') {
    await transaction.query(`select from ${from}`)
    return { body: null, count: 0, total: null }
  }
  if (entry.returns === 's' || !entry.returnsSet) {
    // A set of values becomes one JSON list, `[]` when empty.
    const value = entry.returnsSet ? `coalesce(json_agg(t), '[]')` : 'to_json(t)'
    const { rows } = await transaction.query<{ body: string | null }>(`select ${value}::text as body from ${from}`)
    return { body: rows[0]?.body ?? 'null', isValue: true, count: 1, total: 1 }
  }
  // Arguments left in would be taken for conditions on columns of the result.
  const filters = call.parameters.filters.filter((filter) => !isArgument(filter))
  const source = { table: null, from: 'called as t', alias: 't' }
  const parameters = { ...call.parameters, filters }
  return readRowsOf(transaction, catalogue, source, { ...call, parameters }, `select t.* from ${from}`)
}

/** The function that takes just these named arguments; those left out must have defaults. */
function findFunction(functions: FunctionEntry[], name: string, given: Row): FunctionEntry {
  // With `{p_first: 2}`, a function of `p_first` and an optional `p_last` fits; with `{first: 2}`
  // it does not, as the name is unknown and `p_first` is missing. The first fit wins.
  const names = Object.keys(given)
  const found = functions.find(
    (entry) =>
      names.every((argument) => entry.arguments.some((known) => known.name === argument)) &&
      entry.arguments.every((argument) => argument.isOptional || names.includes(argument.name)),
  )
  if (found) return found
  throw new RestError(404, {
    code: 'PGRST202',
    message: `Could not find the function public.${name}(${names.sort().join(', ')}) in the schema cache`,
  })
}

/** The call as it stands in `from`: its result goes by the alias `t`. */
function buildCall(entry: FunctionEntry, given: Row): string {
  // Arguments left out are not passed at all, not even as null, so that their defaults apply.
  const used = entry.arguments.filter((argument) => argument.name in given)
  const target = `public.${quoteName(entry.name)}`
  if (used.length === 0) return `${target}() as t`
  const types = used.map((argument) => `${quoteName(argument.name)} ${argument.type}`).join(', ')
  const values = used.map(({ name }) => `${quoteName(name)} => given.${quoteName(name)}`).join(', ')
  return `json_to_record(${quoteText(JSON.stringify(given))}) as given(${types}), lateral ${target}(${values}) as t`
}
