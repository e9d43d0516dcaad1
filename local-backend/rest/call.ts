import type { FunctionEntry } from './catalogue.ts'
import { RestError } from './errors.ts'
import { quoteName, quoteText } from './quote.ts'
import type { Row } from './write.ts'

/** The function that takes just these named arguments; those left out must have defaults. */
export function findFunction(functions: FunctionEntry[], name: string, given: Row): FunctionEntry {
  const names = Object.keys(given)
  const found = functions.find(
    (entry) =>
      entry.name === name &&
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
export function buildCall(entry: FunctionEntry, given: Row): string {
  const used = entry.arguments.filter((argument) => argument.name in given)
  const target = `public.${quoteName(entry.name)}`
  if (used.length === 0) return `${target}() as t`
  const types = used.map((argument) => `${quoteName(argument.name)} ${argument.type}`).join(', ')
  const values = used.map(({ name }) => `${quoteName(name)} => given.${quoteName(name)}`).join(', ')
  return `json_to_record(${quoteText(JSON.stringify(given))}) as given(${types}), lateral ${target}(${values}) as t`
}
