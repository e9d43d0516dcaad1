/** Lines of fields as the text of a CSV file. */
export function buildCsv(header: string[], rows: unknown[][]): string {
  return [header.join(','), buildCsvLines(rows)].filter(Boolean).join('\n')
}

/** The same for a file whose lines are not all alike. */
export function buildCsvLines(rows: unknown[][]): string {
  return rows.map((row) => row.map(quoteField).join(',')).join('\n')
}

/** Spreadsheets run a text with such a beginning as a formula; an apostrophe makes it a text again. Numbers stay numbers. */
const FORMULA = /^(?!-[\d.]+$)[=+\-@\t\r]/

function quoteField(value: unknown): string {
  const text = String(value ?? '')
  return `"${(FORMULA.test(text) ? `'${text}` : text).replaceAll('"', '""')}"`
}
