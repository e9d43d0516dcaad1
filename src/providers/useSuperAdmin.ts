import { UserRole } from '../types/user'
import { useAuth } from './AuthProvider'

interface SuperAdminState {
  isSuperAdmin: boolean
  isLoading: boolean
  /** Of a super admin, in lower case. */
  email: string | null
  error: string | null
  refresh: () => void
}

/** Whether the signed-in user operates the platform. */
export function useSuperAdmin(): SuperAdminState {
  const { currentUser, isLoading } = useAuth()
  const isSuperAdmin = currentUser?.isSuperAdmin === true || currentUser?.role === UserRole.SUPER_ADMIN
  return {
    isSuperAdmin,
    isLoading: isLoading && !currentUser,
    email: (isSuperAdmin && currentUser?.email?.toLowerCase()) || null,
    error: null,
    refresh,
  }
}

/** The user's record carries the answer and is kept up to date by the auth provider. */
function refresh() {}
