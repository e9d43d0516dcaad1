/*
 * Turns the filters and the order of a request into SQL text. `toCondition` works down through
 * nested groups until `compare` writes a single comparison. Column names go through `quoteName`
 * and compared values through `quoteText`, while operators and `is` words are admitted only from
 * fixed lists, because they enter the SQL unquoted.
 */
import { quoteName, quoteText } from './quote.ts'
import { readParentheses, splitList, splitValues, syntaxError, unquote } from './syntax.ts'

const COMPARISONS: Record<string, string> = {
  eq: '=',
  neq: '<>',
  gt: '>',
  gte: '>=',
  lt: '<',
  lte: '<=',
  like: 'like',
  ilike: 'ilike',
  match: '~',
  imatch: '~*',
  cs: '@>',
  cd: '<@',
  ov: '&&',
}
const IS_VALUES = ['null', 'not_null', 'true', 'false', 'unknown']

/** A column of `source`, perhaps with a path into its JSON ("metadata->>severity"). */
export function toColumn(source: string, text: string): string {
  // The captured arrows stay in the result, so arrows and steps alternate: `data->at->>0` gives
  // `data`, `->`, `at`, `->>`, `0`.
  const [column = '', ...path] = text.split(/(->>?)/)
  const steps = path.map((step, index) => (index % 2 === 0 ? step : quoteStep(step)))
  return `${source}.${quoteName(column.trim())}${steps.join('')}`
}

function quoteStep(step: string): string {
  // A bare number picks an element of a JSON list; in quotes it would be the key of an object.
  return /^-?\d+$/.test(step) ? step : quoteText(step)
}

/** The condition of one parameter: `status=eq.ACTIVE`, or `or=(a.eq.1,b.is.null)`. */
export function toCondition(source: string, name: string, text: string): string {
  const group = /^(not\.)?(and|or)$/.exec(name)
  if (!group) return compare(toColumn(source, name), text)
  const parts = splitList(readParentheses(text)).map((part) => toGroupPart(source, part))
  // Without parts, `true` keeps the parentheses valid SQL.
  return `${group[1] ? 'not ' : ''}(${parts.join(` ${group[2]} `) || 'true'})`
}

function toGroupPart(source: string, part: string): string {
  const group = /^((?:not\.)?(?:and|or))(\(.*\))$/s.exec(part)
  if (group) return toCondition(source, group[1] ?? '', group[2] ?? '')
  // A quoted column name may contain dots; an unquoted one ends at the first dot.
  const filter = /^("(?:[^"\\]|\\.)*"|[^."]+)\.(.*)$/s.exec(part)
  if (!filter) throw syntaxError(part)
  return compare(toColumn(source, unquote(filter[1] ?? '')), filter[2] ?? '', true)
}

/** Inside `or=(...)` every value may stand in double quotes, elsewhere only those of a list. */
function compare(column: string, text: string, isInGroup = false): string {
  if (text.startsWith('not.')) return `not ${compare(column, text.slice(4), isInGroup)}`
  // Only the first dot divides, so `eq.1.5` compares with `1.5`.
  const dot = text.indexOf('.')
  const operator = text.slice(0, dot)
  const raw = text.slice(dot + 1)
  if (dot < 0) throw syntaxError(text)
  if (operator === 'is') {
    if (!IS_VALUES.includes(raw.toLowerCase())) throw syntaxError(text)
    return `(${column} is ${raw.toLowerCase().replace('_', ' ')})`
  }
  if (operator === 'in') {
    const values = splitValues(readParentheses(raw)).map(quoteText)
    // SQL has no empty `in ()`, and nothing can be in an empty list.
    return values.length > 0 ? `(${column} in (${values.join(', ')}))` : 'false'
  }
  const sign = COMPARISONS[operator]
  if (!sign) throw syntaxError(text)
  const value = isInGroup ? unquote(raw) : raw
  const isPattern = operator === 'like' || operator === 'ilike'
  // In patterns `*` also serves as the wildcard: `like.A*` looks for `A%`.
  return `(${column} ${sign} ${quoteText(isPattern ? value.replaceAll('*', '%') : value)})`
}

export function toOrder(source: string, text: string): string {
  return splitList(text)
    .map((part) => {
      // The column is matched lazily, so the endings are split off: `name.desc.nullsfirst` becomes
      // the column `name` with `desc nulls first`.
      const [, column, direction = '', nulls] = /^(.+?)(\.asc|\.desc)?(\.nullsfirst|\.nullslast)?$/.exec(part) ?? []
      if (!column) throw syntaxError(part)
      return `${toColumn(source, column)} ${direction.slice(1)} ${nulls ? nulls.replace('.nulls', 'nulls ') : ''}`
    })
    .join(', ')
}
