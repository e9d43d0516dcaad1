import { RestError } from './errors.ts'

export function quoteName(name: string): string {
  return `"${name.replaceAll('"', '""')}"`
}

/** An untyped literal: Postgres reads it as the type that it is compared with. */
export function quoteText(text: string): string {
  if (text.includes('\0')) throw new RestError(400, { code: '22P05', message: 'unsupported Unicode escape sequence' })
  return `'${text.replaceAll("'", "''")}'`
}
