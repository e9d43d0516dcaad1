/** What the live connection tells of a stored row: as it is now, or of a deleted one the key. */
export type RowChange<Row = object> = { table: string } & (
  | { eventType: 'INSERT' | 'UPDATE'; new: Row }
  | { eventType: 'DELETE'; old: Partial<Row> }
)
