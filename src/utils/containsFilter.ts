/**
 * The filter expression "one of these columns contains this text", whatever the case, for the backend's `or`.
 * The text counts literally: neither wildcards nor punctuation in it change the filter.
 */
export function buildContainsFilter(columns: string[], text: string): string {
  const pattern = text
    .replace(/[\\%_]/g, '\\$&')
    // The backend reads "*" as "%" and knows no escape for it; "any one character" comes closest.
    .replaceAll('*', '_')
    // Phones write others than computers.
    .replace(/['‘’"“”]/g, '_')
  const value = `%${pattern}%`.replaceAll('\\', '\\\\')
  return columns.map((column) => `${column}.ilike."${value}"`).join(',')
}
