import { createLogger } from '../../config/logger'
import { TimeLogStatus, UserRole } from '../../types/user'
import type { DeleteUserPreview, UserDeletionCheck } from '../../types/userRemoval'
import { getErrorMessage } from '../../utils/errors'
import { readAnswer, readCount } from '../backend/backendAnswers'
import { requireBackendClient } from '../backendClient'
import { isOnPatrol } from '../guardService'

const logger = createLogger('UserService')

export const USER_DELETION_PREVIEW_TABLES = [
  { table: 'log_entries', userColumn: 'user_id' },
  { table: 'time_logs', userColumn: 'user_id' },
  { table: 'certifications', userColumn: 'user_id' },
  { table: 'guard_cards', userColumn: 'user_id' },
  { table: 'user_sessions', userColumn: 'user_id' },
  { table: 'guards', userColumn: 'user_id' },
  { table: 'shift_reports', userColumn: 'guard_id' },
  { table: 'guard_training_records', userColumn: 'user_id' },
  { table: 'admin_chat_history', userColumn: 'user_id' },
] as const

export interface DeletionCheckOptions {
  skipActivePatrolCheck?: boolean
  forceDeleteLastAdmin?: boolean
}

interface PersonRow {
  name: string | null
  email: string | null
  role: UserRole
  organization_id: string | null
}

/** Finds what blocks the removal of a person. A check that cannot be made blocks it as well. */
export async function validateUserDeletion(
  userId: string,
  options: DeletionCheckOptions = {},
): Promise<UserDeletionCheck> {
  requireBackendClient()
  const person = await readPerson(userId).catch(() => null)
  const check: UserDeletionCheck = {
    canDelete: false,
    userId,
    userName: person?.name ?? '',
    userEmail: person?.email ?? '',
    organizationId: person?.organization_id ?? null,
    isAdmin: person?.role === UserRole.ADMIN,
    isLastAdmin: false,
    hasActivePatrol: false,
    warnings: [],
    blockers: [],
  }
  if (!person) return { ...check, blockers: ['User not found'] }

  const { blockers, warnings } = check
  if (!options.skipActivePatrolCheck) {
    try {
      check.hasActivePatrol = await isOnPatrol(userId)
      if (check.hasActivePatrol) blockers.push('User has an active patrol. End the patrol before deleting.')
    } catch {
      blockers.push('Could not verify whether the user has an active patrol. Please try again.')
    }
  }
  if (check.isAdmin && check.organizationId) {
    try {
      check.isLastAdmin = await hasSingleAdmin(check.organizationId)
      if (check.isLastAdmin && options.forceDeleteLastAdmin) {
        warnings.push('User is the last admin. Organization will be orphaned after deletion.')
      } else if (check.isLastAdmin) {
        blockers.push('User is the last admin of the organization. Deleting will orphan the organization.')
      }
    } catch {
      if (!options.forceDeleteLastAdmin) {
        blockers.push('Could not verify whether the user is the last admin. Please try again.')
      }
    }
  }
  const pendingCount = await countPendingTimeLogs(userId).catch(() => 0)
  if (pendingCount > 0) warnings.push(`User has ${pendingCount} pending time log entries that will be deleted.`)
  return { ...check, canDelete: blockers.length === 0 }
}

/** What a deletion would touch. A table that cannot be counted is left out. */
export async function getDeleteUserPreview(userId: string): Promise<DeleteUserPreview> {
  const client = requireBackendClient()
  const { userName, hasActivePatrol, isLastAdmin } = await validateUserDeletion(userId)
  const counted = await Promise.all(
    USER_DELETION_PREVIEW_TABLES.map(async ({ table, userColumn }) => {
      const rows = client.from(table).select('*', { count: 'exact', head: true }).eq(userColumn, userId)
      const count = await readCount(rows).catch((error) => {
        logger.debug(`Skipping table ${table} in preview: ${getErrorMessage(error)}`)
        return 0
      })
      return { table: table as string, count }
    }),
  )
  const tables = [...counted.filter(({ count }) => count > 0), { table: 'profiles', count: 1 }]
  const totalRecords = tables.reduce((sum, { count }) => sum + count, 0)
  return { userId, userName, tables, totalRecords, hasActivePatrol, isLastAdmin }
}

function readPerson(userId: string): Promise<PersonRow | null> {
  const profiles = requireBackendClient().from('profiles')
  return readAnswer(profiles.select('name, email, role, organization_id').eq('id', userId).maybeSingle())
}

/** Deactivated administrators count: they can be brought back. */
async function hasSingleAdmin(organizationId: string): Promise<boolean> {
  const admins = requireBackendClient().from('profiles').select('id').eq('organization_id', organizationId)
  return (await readAnswer<unknown[]>(admins.eq('role', UserRole.ADMIN).limit(2))).length <= 1
}

function countPendingTimeLogs(userId: string): Promise<number> {
  const timeLogs = requireBackendClient().from('time_logs').select('*', { count: 'exact', head: true })
  return readCount(timeLogs.eq('user_id', userId).eq('status', TimeLogStatus.PENDING))
}
