import { RestError } from './errors.ts'

export function syntaxError(text: string): RestError {
  return new RestError(400, { code: 'PGRST100', message: `"failed to parse (${text})"` })
}

/** Splits at the commas that stand outside of parentheses, braces and double quotes. */
export function splitList(text: string): string[] {
  const parts: string[] = []
  let depth = 0
  let isQuoted = false
  let start = 0
  for (let at = 0; at < text.length; at++) {
    const sign = text[at]
    if (isQuoted && sign === '\\') at++
    else if (sign === '"') isQuoted = !isQuoted
    else if (isQuoted) continue
    else if (sign === '(' || sign === '{') depth++
    else if (sign === ')' || sign === '}') depth--
    else if (sign === ',' && depth === 0) {
      parts.push(text.slice(start, at))
      start = at + 1
    }
    if (depth < 0) throw syntaxError(text)
  }
  if (depth !== 0 || isQuoted) throw syntaxError(text)
  parts.push(text.slice(start))
  return parts.map((part) => part.trim()).filter((part) => part !== '')
}

/** The values of `in.(one,"two, three")`, exactly as they are: spaces and empty ones count. */
export function splitValues(text: string): string[] {
  if (text === '') return []
  const found = [...`${text},`.matchAll(/("(?:[^"\\]|\\.)*"|(?!")[^,]*),/gsy)]
  if (found.reduce((length, [part]) => length + part.length, 0) !== text.length + 1) throw syntaxError(text)
  return found.map(([, value = '']) => unquote(value))
}

/** A value without the double quotes that protect its commas and parentheses. */
export function unquote(text: string): string {
  return text.startsWith('"') && text.endsWith('"') && text.length > 1
    ? text.slice(1, -1).replaceAll(/\\(.)/gs, '$1')
    : text
}

/** What stands between the first "(" and its partner at the end. */
export function readParentheses(text: string): string {
  const match = /^\((.*)\)$/s.exec(text)
  if (!match) throw syntaxError(text)
  return match[1] ?? ''
}
