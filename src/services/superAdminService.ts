import { getErrorMessage } from '../utils/errors'
import { readAnswer } from './backend/backendAnswers'
import { backendClient } from './backendClient'

export interface SuperAdminCheckResult {
  isSuperAdmin: boolean
  errorMessage: string | null
  /** The backend has no notion of platform operators. */
  infraMissing: boolean
}

export const SUPER_ADMIN_INFRA_MISSING_PATTERNS = [
  'relation "super_admins" does not exist',
  'could not find the function public.is_super_admin',
  'function public.is_super_admin',
  'status of 404',
  '404',
  'pgrst202',
]

/** Asks the backend whether the address is the caller's own and operates the platform. Never throws. */
export async function checkSuperAdminStatus(email: string): Promise<SuperAdminCheckResult> {
  if (!backendClient || !email) return { isSuperAdmin: false, errorMessage: null, infraMissing: false }
  try {
    const answer = await readAnswer(backendClient.rpc('is_super_admin', { check_email: email }))
    return { isSuperAdmin: answer === true, errorMessage: null, infraMissing: false }
  } catch (error) {
    return {
      isSuperAdmin: false,
      errorMessage: getErrorMessage(error, 'Failed to verify super admin status'),
      infraMissing: isSuperAdminInfraMissing(error),
    }
  }
}

export function isSuperAdminInfraMissing(error: unknown): boolean {
  const text = getErrorMessage(error, '').toLowerCase()
  return SUPER_ADMIN_INFRA_MISSING_PATTERNS.some((pattern) => text.includes(pattern))
}
