/** Whether two values of the same making hold the same. */
export function isSameJson(one: unknown, other: unknown): boolean {
  return JSON.stringify(one) === JSON.stringify(other)
}

/** What was changed in a record that began as one of the copies; all of it where there is none. */
export function pickChanges<Row extends object>(row: Row, copies: Row[]): Partial<Row> {
  const isChanged = (field: keyof Row) =>
    copies.length === 0 || copies.some((copy) => !isSameJson(row[field], copy[field]))
  return Object.fromEntries(Object.entries(row).filter(([field]) => isChanged(field as keyof Row))) as Partial<Row>
}
