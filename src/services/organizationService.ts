import { createLogger } from '../config/logger'
import { getErrorMessage } from '../utils/errors'
import { expectChange, logFailure, retryChange } from './backend/backendAnswers'
import { invokeFunction } from './backend/functionCalls'
import { requireBackendClient } from './backendClient'
import { requireSignedInUser } from './sessionGuard'

const logger = createLogger('OrganizationService')

/** Deletes the whole organisation of the signed-in administrator, all its people included. */
export async function deleteOrganization(userId: string): Promise<object | null> {
  logger.debug('Deleting organization for user:', userId)
  try {
    requireBackendClient()
    await requireSignedInUser()
    return await retryChange(() => invokeFunction<object | null>('delete-organization', { userId }))
  } catch (error) {
    logger.error('Error deleting organization:', error)
    throw new Error(getErrorMessage(error) || 'Failed to delete organization. Please try again.', { cause: error })
  }
}

export async function saveOrganizationName(organizationId: string, name: string): Promise<void> {
  const organizations = requireBackendClient().from('organizations')
  const update = organizations.update({ name }, { count: 'exact' }).eq('id', organizationId)
  await logFailure(logger, 'Error updating organization:', expectChange(update)).catch((error) => {
    throw new Error('Failed to update organization name.', { cause: error })
  })
}
