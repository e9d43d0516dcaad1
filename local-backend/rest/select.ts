/*
 * Builds the nested `select` for a request's columns, filters and embedded resources. buildSelect
 * and buildEmbed call each other: each embedded resource becomes a subquery that is tied to its
 * parent by the key columns from the catalogue. Every level has an alias of its own, through which
 * conditions and joins name their columns. Names are quoted on the way into the SQL, and a select
 * item that cannot be read ends in a syntax error.
 */
import { type Catalogue, findRelations, type Relation } from './catalogue.ts'
import { RestError } from './errors.ts'
import { toColumn, toCondition, toOrder } from './filters.ts'
import type { Parameters } from './parameters.ts'
import { quoteName } from './quote.ts'
import { splitList, syntaxError } from './syntax.ts'

/**
 * Takes `who:profiles!author_id!inner(name)` apart into alias, name, hint, mode and parentheses.
 * The lookahead keeps the cast in `total::text` from being read as an alias.
 */
const ITEM = /^(?:([^:()]+):(?!:))?([^!:(]+?)(?:!([^!(:]+))?(?:!([^!(:]+))?(?:::(\w+))?(\(.*\))?$/s

export interface Source {
  /** The table whose keys lead to embedded resources; null for the result of a function. */
  table: string | null
  /** What stands in `from`, and the alias it goes by. */
  from: string
  alias: string
}

/** A complete `select` over the source, as the request's parameters ask. */
export function buildSelect(catalogue: Catalogue, source: Source, parameters: Parameters, conditions: string[] = []) {
  const columns: string[] = []
  const where = [...conditions, ...buildConditions(source, parameters)]
  for (const [index, item] of splitList(parameters.select || '*').entries()) {
    // The parentheses alone tell an embedded resource from a column; even empty ones count.
    const [, alias, name = '', hint, mode, type, embedded] = ITEM.exec(item) ?? []
    if (!name) throw syntaxError(item)
    if (embedded === undefined) {
      columns.push(buildColumn(source.alias, name, alias, type))
      continue
    }
    // The word stands in the first place in `sites!inner(id)` and in the second after a key hint,
    // so both are looked at.
    const isInner = hint === 'inner' || mode === 'inner'
    // The position keeps aliases apart: the second item under t becomes t_1, and a first item
    // embedded in that t_1_0.
    const embed = buildEmbed(catalogue, source, `${source.alias}_${index}`, {
      name,
      alias: alias ?? name,
      hint: hint === 'inner' || hint === 'left' ? undefined : hint,
      select: embedded.slice(1, -1),
      parameters: parameters.embedded,
    })
    // "sites!inner()" only picks rows.
    if (embedded !== '()') columns.push(embed.column)
    if (isInner) where.push(embed.exists)
  }
  // The clauses must stand in this order in SQL. Parts that do not apply are null or false and
  // drop out, while a limit of 0 is a string by then and stays.
  return [
    `select ${columns.join(', ')} from ${source.from}`,
    where.length > 0 && `where ${where.join(' and ')}`,
    parameters.order && `order by ${toOrder(source.alias, parameters.order)}`,
    parameters.limit !== null && `limit ${parameters.limit}`,
    parameters.offset > 0 && `offset ${parameters.offset}`,
  ]
    .filter(Boolean)
    .join(' ')
}

export function buildConditions(source: Source, { filters }: Parameters): string[] {
  return filters.map(([name, text]) => toCondition(source.alias, name, text))
}

function buildColumn(source: string, name: string, alias?: string, type?: string): string {
  if (name === '*') return `${source}.*`
  // Without an alias a JSON path goes by its last step: `data->address->>city` becomes `city`.
  const lastStep = name.split(/->>?/).at(-1) ?? name
  const column = toColumn(source, name)
  return `${type ? `(${column})::${type}` : column} as ${quoteName(alias?.trim() ?? lastStep)}`
}

interface Embed {
  name: string
  alias: string
  hint?: string
  select: string
  parameters: Map<string, Parameters>
}

function buildEmbed(catalogue: Catalogue, source: Source, alias: string, embed: Embed) {
  const { table, join, isToOne } = findRelation(catalogue, source, embed)
  // `who:profiles(...)` may be addressed as `who.order` or `profiles.order`. If both occur, only
  // those under the alias count.
  const given = embed.parameters.get(embed.alias) ?? embed.parameters.get(embed.name)
  const target: Source = { table, from: `public.${quoteName(table)} as ${alias}`, alias }
  const parameters: Parameters = {
    ...(given ?? { filters: [], order: null, limit: null, offset: 0, embedded: new Map() }),
    select: embed.select,
  }
  // In each pair the first column belongs to the embedded table, the second to its parent.
  const joined = join.map(([own, other]) => `${alias}.${quoteName(own)} = ${source.alias}.${quoteName(other)}`)
  const rows = buildSelect(catalogue, target, parameters, joined)
  // With no match a to-one resource is null, a to-many one an empty list. The `exists` below uses
  // the same rows, so for an inner embed its own filters also decide which parents remain.
  const json = isToOne ? 'row_to_json(e)' : `coalesce(json_agg(e), '[]')`
  return {
    column: `(select ${json} from (${rows}) e) as ${quoteName(embed.alias)}`,
    exists: `exists (${rows})`,
  }
}

function findRelation(catalogue: Catalogue, source: Source, { name, hint }: Embed): Relation {
  // The result of a function has no table, hence no relations, and any embedding in it is refused.
  // Two or more matches are refused as well, as a guess could join by the wrong key.
  const relations = source.table ? findRelations(catalogue, source.table, name, hint) : []
  if (relations.length === 1 && relations[0]) return relations[0]
  if (relations.length === 0) {
    throw new RestError(400, {
      code: 'PGRST200',
      message: `Could not find a relationship between '${source.table}' and '${name}' in the schema cache`,
    })
  }
  throw new RestError(300, {
    code: 'PGRST201',
    message: `Could not embed because more than one relationship was found for '${source.table}' and '${name}'`,
  })
}
