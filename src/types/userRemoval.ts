import type { UserDataExport } from './userData'

/** What stands against removing a person, and what it would entail. */
export interface UserDeletionCheck {
  /** True when there are no blockers. */
  canDelete: boolean
  userId: string
  userName: string
  userEmail: string
  organizationId: string | null
  /** True for the role `ADMIN` alone. */
  isAdmin: boolean
  isLastAdmin: boolean
  hasActivePatrol: boolean
  warnings: string[]
  blockers: string[]
}

export interface UserStatusChangeResult {
  success: boolean
  userId: string
  warnings: string[]
  error?: string
}

export interface UserDeletionResult extends UserStatusChangeResult {
  /** "<table>: <count>" */
  deletedTables: string[]
  /** "<table>: <message>" */
  failedTables: string[]
  profileDeleted: boolean
  /** Always false: the sign-in account is removed with `deleteUserData`. */
  authUserDeleted: boolean
  totalRecordsDeleted: number
  /** The person's data, when they were asked for. */
  exportedData?: UserDataExport
}

export interface DeleteUserPreview {
  userId: string
  userName: string
  /** Only tables with rows; the profile comes last. */
  tables: { table: string; count: number }[]
  totalRecords: number
  hasActivePatrol: boolean
  isLastAdmin: boolean
}
