export type StoredRow = Record<string, unknown>

/** All that is kept about a person, as the backend stores it. */
export interface UserDataExport {
  exportedAt: string
  profile: StoredRow | null
  /** Newest first, as are the time logs. */
  logEntries: StoredRow[] | null
  timeLogs: StoredRow[] | null
  guardCard: StoredRow[] | null
  certifications: StoredRow[] | null
  /** "<table>: <message>" for each part that could not be read. */
  _errors?: string[]
}

export interface UserDataDeletionResult {
  /** True when all that was asked for is gone. */
  success: boolean
  profileDeleted: boolean
  authUserDeleted: boolean
  /** "<table>: <count>" */
  deletedTables: string[]
  /** "<table>: <message>" */
  failedTables: string[]
  totalRecordsDeleted: number
  warnings: string[]
  error?: string
}
