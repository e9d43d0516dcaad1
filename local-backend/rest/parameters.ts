/*
 * Sorts the flat query of a request into a tree that mirrors its embedded resources. Each pair is
 * placed at the root or handed down by its dotted prefix, and select.ts walks the same tree when
 * it nests its selects.
 */
import { syntaxError } from './syntax.ts'

/** The query of a request, with the parameters of embedded resources ("profiles.order") in rooms of their own. */
export interface Parameters {
  select: string
  filters: [name: string, text: string][]
  order: string | null
  limit: number | null
  offset: number
  embedded: Map<string, Parameters>
}

const NOT_FILTERS = ['select', 'order', 'limit', 'offset', 'columns', 'on_conflict']

export function readParameters(query: URLSearchParams): Parameters {
  const all = createParameters(query.get('select') ?? '*')
  for (const [name, text] of query) place(all, name, text)
  return all
}

function place(parameters: Parameters, name: string, text: string): void {
  // `posts.author.order` goes down two levels. `not.or` stays a filter, and so does a JSON path
  // such as `data->>a.b`, because the prefix may not contain ">".
  const [, first = '', rest = ''] = /^([^.>]+)\.(.+)$/.exec(name) ?? []
  if (first && first !== 'not') {
    // The `*` only fills the field: buildEmbed replaces it with what stands in the parentheses.
    const child = parameters.embedded.get(first) ?? createParameters('*')
    parameters.embedded.set(first, child)
    place(child, rest, text)
  } else if (name === 'order') parameters.order = text
  else if (name === 'limit') parameters.limit = readCount(text)
  else if (name === 'offset') parameters.offset = readCount(text)
  else if (!NOT_FILTERS.includes(name)) parameters.filters.push([name, text])
}

function createParameters(select: string): Parameters {
  return { select, filters: [], order: null, limit: null, offset: 0, embedded: new Map() }
}

function readCount(text: string): number {
  // Fifteen digits stay below 2^53, so the number is exact and goes into the SQL without an
  // exponent.
  if (!/^\d{1,15}$/.test(text)) throw syntaxError(text)
  return Number(text)
}
