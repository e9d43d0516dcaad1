/** Puts a record in the place of the one with its id, or at the end. */
export function putById<T extends { id: string }>(records: T[], changed: T): T[] {
  return records.some(({ id }) => id === changed.id)
    ? records.map((record) => (record.id === changed.id ? changed : record))
    : [...records, changed]
}
