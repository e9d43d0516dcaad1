import { useState } from 'react'
import { useStableCallback } from '../../controllers/useStableCallback'
import { useAuth } from '../../providers/AuthProvider'
import { useData } from '../../providers/DataProvider'
import { useNavigation } from '../../providers/NavigationProvider'
import { usePatrol } from '../../providers/PatrolProvider'
import { useToast } from '../../providers/ToastProvider'
import { useSuperAdmin } from '../../providers/useSuperAdmin'
import { type User, UserRole } from '../../types/user'

export type DashboardShellState = NonNullable<ReturnType<typeof useDashboardShell>>

/** What every home of the dashboard is given; null without a signed-in user. */
export function useDashboardShell() {
  const { currentUser, logout, updateCurrentUser } = useAuth()
  const data = useData()
  const navigation = useNavigation()
  const patrol = usePatrol()
  const toast = useToast()
  const { isSuperAdmin } = useSuperAdmin()
  const [isConsoleChosen, setIsSuperAdminConsoleOpen] = useState<boolean>()
  // Whoever was appointed has no other work here: no agency, and the role of all new accounts.
  const isAppointed = currentUser?.role === UserRole.GUARD && !currentUser.organizationId
  const isSuperAdminConsoleOpen = isConsoleChosen ?? isAppointed
  const openConsole = useStableCallback(() => setIsSuperAdminConsoleOpen(true))
  const updateUser = useStableCallback(async (user: User, original: User) => {
    const stored = await data.updateUser(user, original)
    if (user.id === currentUser?.id) updateCurrentUser(stored)
    return stored
  })

  if (!currentUser) return null
  return {
    user: currentUser,
    data,
    navigation,
    patrol,
    isSuperAdmin,
    isSuperAdminConsoleOpen,
    openConsole,
    closeConsole: () => setIsSuperAdminConsoleOpen(false),
    updateUser,
    async removeUser(userId: string) {
      const result = await data.removeUser(userId)
      if (!result.success && result.error) toast.error('Delete Failed', result.error)
    },
    async signOut() {
      navigation.resetViewModes()
      await logout()
    },
  }
}
