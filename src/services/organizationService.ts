/*
 * Deletes an agency, counts its open work, renames it and reads it for a letterhead, all through
 * the shared backend client. The calls differ in how they fail. Deleting and renaming log the
 * error and throw words for the person, counting passes its error on, and the letterhead read
 * turns a failure into null.
 */
import { createLogger } from '../config/logger'
import type { Agency } from '../types/agency'
import { ACTIVE_STATUSES } from '../types/guard'
import { getErrorMessage } from '../utils/errors'
import { withTimeout } from '../utils/withTimeout'
import { expectChange, logFailure, readCount, retryChange } from './backend/backendAnswers'
import { requireSignedInUser } from './backend/deviceSession'
import { invokeFunction } from './backend/functionCalls'
import { backendClient, requireBackendClient } from './backendClient'

const logger = createLogger('OrganizationService')

const LETTERHEAD_TIMEOUT_MS = 5_000

/** Deletes the whole organisation of the signed-in administrator, all its people included. */
export async function deleteOrganization(userId: string): Promise<object | null> {
  logger.debug('Deleting organization for user:', userId)
  try {
    requireBackendClient()
    await requireSignedInUser()
    // Takes a function, not a promise, so that each try sends a fresh request. The checks above
    // stay outside the repeat.
    return await retryChange(() => invokeFunction<object | null>('delete-organization', { userId }))
  } catch (error) {
    logger.error('Error deleting organization:', error)
    // `||` also replaces an empty message, and `cause` keeps the first error for callers that tell
    // failures apart.
    throw new Error(getErrorMessage(error) || 'Failed to delete organization. Please try again.', { cause: error })
  }
}

/** Officers on patrol, and calls for help that no administrator has answered. */
export async function countOpenWork(organizationId: string): Promise<{ officers: number; calls: number }> {
  // Builds a new query per call; `head` asks for the count alone, so no rows travel.
  const select = (table: string) =>
    requireBackendClient()
      .from(table)
      .select('id', { count: 'exact', head: true })
      .eq('organization_id', organizationId)
  // Both counts run at once, and if one fails the whole call rejects: officers are never returned
  // without calls.
  const [officers, calls] = await Promise.all([
    readCount(select('guards').in('status', ACTIVE_STATUSES)),
    readCount(select('admin_alerts').eq('type', 'EMERGENCY').is('answered_at', null)),
  ])
  return { officers, calls }
}

export async function saveOrganizationName(organizationId: string, name: string): Promise<void> {
  const organizations = requireBackendClient().from('organizations')
  // An update that matches no row is no error to the backend; the exact count is what tells it
  // apart.
  const update = organizations.update({ name: name.trim() }, { count: 'exact' }).eq('id', organizationId)
  await logFailure(logger, 'Error updating organization:', expectChange(update)).catch((error) => {
    throw new Error('Failed to update organization name.', { cause: error })
  })
}

/** The signed-in person's agency for the head of documents and mails; null where it cannot be read, for they go out anyway. */
export async function fetchOwnAgency(): Promise<Agency | null> {
  const read = async (client: NonNullable<typeof backendClient>) => {
    const { data: auth } = await client.auth.getSession()
    const profile = client.from('profiles').select('agency:organizations(name, phone, logoUrl:logo_url)')
    const { data, error } = await profile.eq('id', auth.session?.user.id).maybeSingle<{ agency: Agency | null }>()
    // The client returns its errors instead of throwing them, so without this line a failed read
    // would pass unlogged as "no agency".
    if (error) throw error
    return data?.agency ?? null
  }
  if (!backendClient) return null
  return withTimeout(read(backendClient), LETTERHEAD_TIMEOUT_MS).catch((error) => {
    logger.warn('The agency for the letterhead could not be read:', error)
    return null
  })
}
