import { RestError } from './errors.ts'

export function quoteName(name: string): string {
  return `"${refuseNul(name).replaceAll('"', '""')}"`
}

/** An untyped literal: Postgres reads it as the type that it is compared with. */
export function quoteText(text: string): string {
  return `'${refuseNul(text).replaceAll("'", "''")}'`
}

/** It would end the statement in the middle. */
function refuseNul(text: string): string {
  if (!text.includes('\0')) return text
  throw new RestError(400, { code: '22P05', message: 'unsupported Unicode escape sequence' })
}
