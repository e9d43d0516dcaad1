import { createLogger } from '../config/logger'
import type { AuditAction } from '../types/audit'
import type { UserDeletionCheck, UserDeletionResult, UserStatusChangeResult } from '../types/userRemoval'
import { readFailureMessage } from '../utils/describeFailure'
import { getErrorMessage } from '../utils/errors'
import { logAuditEvent } from './auditService'
import { expectChange, readAnswer, retryChange } from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'
import { endPatrolAsAdmin } from './guardService'
import { type DeletionCheckOptions, validateUserDeletion } from './people/userDeletionCheck'
import { deleteProfile, exportUserData } from './userDataService'

export { getDeleteUserPreview, validateUserDeletion } from './people/userDeletionCheck'

const logger = createLogger('UserService')

const DEFAULT_REASON = 'Removed by administrator'

type Person = Pick<UserDeletionCheck, 'userId' | 'userName' | 'organizationId'>

// These operations report every failure in their result.

/**
 * Locks a person out. The profile stays, marked as inactive, and can be brought back. Somebody on patrol is locked out only
 * where that is to end, too.
 */
export async function deactivateUser(
  userId: string,
  { actorId, reason, endsPatrol }: { actorId: string; reason?: string; endsPatrol?: boolean },
): Promise<UserStatusChangeResult> {
  requireBackendClient()
  return reportOutcome('deactivateUser', { success: false, userId, warnings: [] }, async ({ warnings }) => {
    const person = await requireRemovable(userId, warnings, { skipActivePatrolCheck: endsPatrol })
    if (endsPatrol) await endPatrolAsAdmin(userId, person.organizationId)
    else await endOpenPatrol(person, 'deactivation', warnings)
    const now = new Date().toISOString()
    const deactivation = {
      is_active: false,
      deactivated_at: now,
      deactivated_by: actorId,
      deactivation_reason: reason || DEFAULT_REASON,
      updated_at: now,
    }
    await changeProfile(userId, deactivation).catch(rethrowAs('Failed to deactivate user'))
    await logPersonEvent('user_deactivated', person, actorId, {
      email: person.userEmail,
      reason: deactivation.deactivation_reason,
    })
    logger.info('User deactivated successfully', userId)
  })
}

export async function reactivateUser(
  userId: string,
  { actorId }: { actorId: string },
): Promise<UserStatusChangeResult> {
  const profiles = requireBackendClient().from('profiles')
  return reportOutcome('reactivateUser', { success: false, userId, warnings: [] }, async () => {
    const person = await readAnswer<{
      name: string | null
      email: string | null
      organization_id: string | null
      is_active: boolean | null
    } | null>(profiles.select('name, email, organization_id, is_active').eq('id', userId).maybeSingle()).catch(
      () => null,
    )
    if (!person) throw new Error('User not found')
    if (person.is_active !== false) throw new Error('User is already active')
    const activation = {
      is_active: true,
      deactivated_at: null,
      deactivated_by: null,
      deactivation_reason: null,
      updated_at: new Date().toISOString(),
    }
    await changeProfile(userId, activation).catch(rethrowAs('Failed to reactivate user'))
    const { name, email, organization_id } = person
    await logPersonEvent(
      'user_reactivated',
      { userId, userName: name ?? '', organizationId: organization_id },
      actorId,
      { email },
    )
    logger.info('User reactivated successfully', userId)
  })
}

/** Deletes the profile; the backend decides which of the person's rows go with it. The sign-in account stays. */
export async function deleteUserComplete(
  userId: string,
  {
    actorId,
    exportBeforeDelete,
    ...checkOptions
  }: DeletionCheckOptions & { actorId?: string; exportBeforeDelete?: boolean },
): Promise<UserDeletionResult> {
  requireBackendClient()
  const blank: UserDeletionResult = {
    success: false,
    userId,
    deletedTables: [],
    failedTables: [],
    profileDeleted: false,
    authUserDeleted: false,
    totalRecordsDeleted: 0,
    warnings: [],
  }
  return reportOutcome('deleteUserComplete', blank, async (result) => {
    const { warnings, deletedTables, failedTables } = result
    const person = await requireRemovable(userId, warnings, checkOptions)
    if (exportBeforeDelete) {
      result.exportedData = await exportUserData(person.organizationId ?? '', userId, actorId ?? '')
      if (result.exportedData._errors) warnings.push('Failed to export user data before deletion')
    }
    await endOpenPatrol(person, 'deletion', warnings)
    try {
      result.totalRecordsDeleted = await deleteProfile(userId)
    } catch (error) {
      const failure = `Failed to delete profile: ${readFailureMessage(error, 'Unknown error')}`
      await logPersonEvent('user_deleted', person, actorId, {
        partial: true,
        error: failure,
        deletedTables,
        failedTables,
      })
      throw new Error(failure, { cause: error })
    }
    result.profileDeleted = true
    if (result.totalRecordsDeleted > 0) deletedTables.push(`profiles: ${result.totalRecordsDeleted}`)
    warnings.push(
      'Profile deleted. Auth account cleanup requires a server-side admin function or service-role workflow.',
    )
    await logPersonEvent('user_deleted', person, actorId, {
      email: person.userEmail,
      gdprCompliant: result.profileDeleted && result.authUserDeleted,
      totalRecordsDeleted: result.totalRecordsDeleted,
      deletedTables,
      authUserDeleted: result.authUserDeleted,
      exportedBeforeDeletion: Boolean(result.exportedData && !result.exportedData._errors),
    })
    logger.info('User profile deleted successfully', { userId, deletedTables })
  })
}

async function reportOutcome<Result extends UserStatusChangeResult>(
  operation: string,
  result: Result,
  run: (result: Result) => Promise<void>,
): Promise<Result> {
  try {
    await run(result)
    result.success = true
  } catch (error) {
    logger.error(`Error in ${operation}:`, error)
    result.error = getErrorMessage(error, 'Unknown error')
  }
  return result
}

async function requireRemovable(
  userId: string,
  warnings: string[],
  options?: DeletionCheckOptions,
): Promise<UserDeletionCheck> {
  const check = await validateUserDeletion(userId, options)
  if (!check.canDelete) throw new Error(check.blockers.join('; '))
  warnings.push(...check.warnings)
  return check
}

/** The server closes the whole shift, so that its hours are kept. */
async function endOpenPatrol(
  { userId, organizationId }: Person,
  removal: 'deactivation' | 'deletion',
  warnings: string[],
): Promise<void> {
  try {
    await endPatrolAsAdmin(userId, organizationId)
  } catch (error) {
    logger.warn(`Failed to force-end patrol before ${removal} (proceeding)`, error)
    warnings.push(`Could not cleanly end active patrol before ${removal}.`)
  }
}

/** Without an answer the change might stand without its entry in the audit trail. */
function changeProfile(userId: string, values: object): Promise<void> {
  const profiles = requireBackendClient().from('profiles')
  return retryChange(() => expectChange(profiles.update(values, { count: 'exact' }).eq('id', userId)))
}

async function logPersonEvent(
  action: AuditAction,
  { userId, userName, organizationId }: Person,
  actorId: string | undefined,
  metadata: Record<string, unknown>,
): Promise<void> {
  if (!organizationId || !actorId) return
  await logAuditEvent({
    organizationId,
    actorId,
    action,
    resourceType: 'user',
    resourceId: userId,
    resourceName: userName,
    metadata,
  })
}

function rethrowAs(text: string): (error: unknown) => never {
  return (error) => {
    throw new Error(`${text}: ${readFailureMessage(error, 'Unknown error')}`, { cause: error })
  }
}
