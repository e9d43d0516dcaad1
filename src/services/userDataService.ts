import { createLogger } from '../config/logger'
import type { StoredRow, UserDataDeletionResult, UserDataExport } from '../types/userData'
import { readFailureMessage } from '../utils/describeFailure'
import { getErrorMessage } from '../utils/errors'
import { logAuditEvent } from './auditService'
import { readAllPages, readAnswer, readCount, retryChange } from './backend/backendAnswers'
import { invokeFunction } from './backend/functionCalls'
import { requireBackendClient } from './backendClient'

const logger = createLogger('DataRetentionService')

const EXPORT_PAGE_SIZE = 10_000

/** The agency's records, whose rows outlive the person. */
export const USER_DATA_PSEUDONYMIZE_TABLES = [
  { table: 'shift_reports', userColumn: 'guard_id', nameColumn: 'guard_name' },
  { table: 'log_entries', userColumn: 'user_id', nameColumn: null },
  { table: 'time_logs', userColumn: 'user_id', nameColumn: null },
] as const

export const USER_DATA_DELETE_TABLES = [
  { table: 'guard_paths', userColumn: 'user_id' },
  { table: 'geofence_events', userColumn: 'user_id' },
  { table: 'speed_anomalies', userColumn: 'user_id' },
  { table: 'certifications', userColumn: 'user_id' },
  { table: 'guard_cards', userColumn: 'user_id' },
  { table: 'user_sessions', userColumn: 'user_id' },
  { table: 'guards', userColumn: 'user_id' },
  { table: 'admin_alerts', userColumn: 'officer_id' },
  { table: 'guard_activity_alerts', userColumn: 'user_id' },
  { table: 'emergency_alerts', userColumn: 'user_id' },
  { table: 'guard_training_records', userColumn: 'user_id' },
  { table: 'admin_chat_history', userColumn: 'user_id' },
  { table: 'invitations', userColumn: 'invited_by' },
] as const

/** Everything that is kept about a person. A part that cannot be read is named in `_errors`. */
export async function exportUserData(organizationId: string, userId: string, actorId: string): Promise<UserDataExport> {
  const client = requireBackendClient()
  const rowsOf = (table: string) => client.from(table).select('*').eq('user_id', userId)
  const readNewestFirst = (table: string, column: string) =>
    readAllPages<StoredRow>(EXPORT_PAGE_SIZE, (firstRow, lastRow) =>
      rowsOf(table).order(column, { ascending: false }).order('id').range(firstRow, lastRow),
    )
  const [profile, logEntries, timeLogs, guardCard, certifications] = await Promise.allSettled([
    readAnswer<StoredRow>(client.from('profiles').select('*').eq('id', userId).single()),
    readNewestFirst('log_entries', 'timestamp'),
    readNewestFirst('time_logs', 'date'),
    readAnswer<StoredRow[]>(rowsOf('guard_cards')),
    readAnswer<StoredRow[]>(rowsOf('certifications')),
  ])
  const parts = {
    profiles: profile,
    log_entries: logEntries,
    time_logs: timeLogs,
    guard_cards: guardCard,
    certifications,
  }
  const errors = Object.entries(parts).flatMap(([table, part]) =>
    part.status === 'rejected' ? [`${table}: ${getErrorMessage(part.reason)}`] : [],
  )

  await logAuditEvent({
    organizationId,
    actorId,
    action: 'data_exported',
    resourceType: 'user_data',
    resourceId: userId,
    metadata: errors.length > 0 ? { partialExport: true, errors } : undefined,
  })
  const take = <Rows>(part: PromiseSettledResult<Rows>) => (part.status === 'fulfilled' ? part.value : null)
  return {
    exportedAt: new Date().toISOString(),
    profile: take(profile),
    logEntries: take(logEntries),
    timeLogs: take(timeLogs),
    guardCard: take(guardCard),
    certifications: take(certifications),
    ...(errors.length > 0 && { _errors: errors }),
  }
}

/**
 * Erases a person, as far as the options ask for it. The agency keeps its reports without the name, and its timeline and
 * hours. Nothing is rolled back: what a failure left undone is in the result, and a repeated call carries on.
 */
export async function deleteUserData(
  organizationId: string,
  userId: string,
  actorId: string,
  options: { deleteProfile?: boolean; deleteAuthUser?: boolean } = {},
): Promise<UserDataDeletionResult> {
  const profiles = requireBackendClient().from('profiles')
  const person = await readAnswer<{ name: string | null; email: string | null } | null>(
    profiles.select('name, email').eq('id', userId).maybeSingle(),
  ).catch(() => null)
  const result: UserDataDeletionResult = {
    success: false,
    profileDeleted: false,
    authUserDeleted: false,
    deletedTables: [],
    failedTables: [],
    totalRecordsDeleted: 0,
    warnings: [],
  }

  for (const table of USER_DATA_PSEUDONYMIZE_TABLES) await pseudonymize(table, userId, result)
  for (const { table, userColumn } of USER_DATA_DELETE_TABLES) {
    try {
      countDeleted(result, table, await deleteRows(table, userColumn, userId, !options.deleteProfile))
    } catch (error) {
      logger.error(`Error deleting from ${table} for user ${userId}:`, error)
      result.failedTables.push(`${table}: ${getErrorMessage(error, 'Unknown error')}`)
    }
  }
  if (options.deleteProfile) await deletePersonsProfile(userId, result)
  if (options.deleteAuthUser) await deleteSignInAccount(userId, result)

  if (result.totalRecordsDeleted === 0 && result.failedTables.length === 0) {
    result.warnings.push('No records found for this user')
  }
  const areDataGone = options.deleteProfile ? result.profileDeleted : result.failedTables.length === 0
  result.success = areDataGone && (result.authUserDeleted || !options.deleteAuthUser)

  await logAuditEvent({
    organizationId,
    actorId,
    action: 'data_deleted',
    resourceType: 'user_data',
    resourceId: userId,
    resourceName: person?.name ?? undefined,
    metadata: {
      email: person?.email,
      totalRecordsDeleted: result.totalRecordsDeleted,
      deletedTables: result.deletedTables,
      ...(result.failedTables.length > 0 && { failedTables: result.failedTables }),
      profileDeleted: result.profileDeleted,
      authUserDeleted: result.authUserDeleted,
      gdprCompliant: result.profileDeleted && result.authUserDeleted,
      ...(result.warnings.length > 0 && { warnings: result.warnings }),
    },
  })
  return result
}

/**
 * Resolves to the number of rows that went: 0 when the profile was gone already. A refused delete looks the same, so it
 * is looked for again.
 */
export async function deleteProfile(userId: string): Promise<number> {
  return retryChange(() => deleteRows('profiles', 'id', userId, true))
}

async function deleteRows(table: string, column: string, userId: string, mustBeGone: boolean): Promise<number> {
  const client = requireBackendClient()
  const deleted = await readCount(client.from(table).delete({ count: 'exact' }).eq(column, userId))
  if (deleted === 0 && mustBeGone) {
    const left = await readAnswer<unknown[]>(client.from(table).select(column).eq(column, userId).limit(1))
    if (left.length > 0) throw new Error('You may not delete this')
  }
  return deleted
}

function countDeleted(result: UserDataDeletionResult, table: string, count: number): void {
  if (count === 0) return
  result.deletedTables.push(`${table}: ${count}`)
  result.totalRecordsDeleted += count
}

async function pseudonymize(
  { table, userColumn, nameColumn }: (typeof USER_DATA_PSEUDONYMIZE_TABLES)[number],
  userId: string,
  result: UserDataDeletionResult,
): Promise<void> {
  if (!nameColumn) {
    logger.info(`${table}: preserved for compliance (no PII fields to strip)`)
    return
  }
  const rows = requireBackendClient().from(table)
  try {
    const count = await readCount(
      rows.update({ [nameColumn]: 'Deleted Officer' }, { count: 'exact' }).eq(userColumn, userId),
    )
    if (count > 0) result.deletedTables.push(`${table}: ${count} pseudonymized`)
  } catch (error) {
    logger.error(`Error pseudonymizing ${table}:`, error)
    result.warnings.push(`${table}: pseudonymization failed — ${getErrorMessage(error)}`)
  }
}

async function deletePersonsProfile(userId: string, result: UserDataDeletionResult): Promise<void> {
  try {
    countDeleted(result, 'profiles', await deleteProfile(userId))
    result.profileDeleted = true
  } catch (error) {
    logger.error('Error deleting profile:', error)
    result.failedTables.push(`profiles: ${getErrorMessage(error)}`)
    result.error = `Failed to delete profile: ${readFailureMessage(error, 'Unknown error')}`
  }
}

async function deleteSignInAccount(userId: string, result: UserDataDeletionResult): Promise<void> {
  try {
    await retryChange(() => invokeFunction('delete-account', { userId }))
    result.authUserDeleted = true
    result.deletedTables.push('auth.users: 1')
    // An account takes its profile along, should that have been left.
    result.profileDeleted = true
    result.error = undefined
  } catch (error) {
    logger.error('Error deleting auth user:', error)
    const reason = getErrorMessage(error).replace(/\.$/, '')
    result.warnings.push(`Auth user deletion failed: ${reason}. Manual cleanup may be required.`)
  }
}
