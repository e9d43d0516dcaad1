import type { RowChange } from '../types/rowChange'

/**
 * The list after a change of a stored row; the very same where nothing in it is other than before. `toRecord` makes the
 * record of a row, or null where it has no place in the list. Of a long list, changed rows that are neither known nor new
 * lie beyond what was loaded.
 */
export function followRow<Row, Item extends { id: string }>(
  listed: Item[],
  change: RowChange<Row>,
  toRecord: (row: Row, known: Item | undefined, isNew: boolean) => Item | null | undefined,
  readId = (row: Partial<Row> & { id?: string }) => row.id,
): Item[] {
  const isDeleted = change.eventType === 'DELETE'
  const id = readId(isDeleted ? change.old : change.new)
  const known = listed.find((item) => item.id === id)
  const record = isDeleted ? undefined : (toRecord(change.new, known, change.eventType === 'INSERT') ?? undefined)
  if (record === known) return listed
  if (!known) return record ? [...listed, record] : listed
  return record ? listed.map((item) => (item === known ? record : item)) : listed.filter((item) => item !== known)
}
