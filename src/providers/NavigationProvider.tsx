import { createContext, type ReactNode, useContext, useMemo, useState } from 'react'
import { createLogger } from '../config/logger'
import type { AdminViewMode, GuardViewMode } from '../types/navigation'
import { useAuth } from './AuthProvider'

const logger = createLogger('NavigationContext')

export interface NavigationContextValue {
  guardViewMode: GuardViewMode
  adminViewMode: AdminViewMode
  setGuardViewMode: (mode: GuardViewMode) => void
  setAdminViewMode: (mode: AdminViewMode) => void
  resetViewModes: () => void
}

const NavigationContext = createContext<NavigationContextValue | null>(null)

export function NavigationProvider({ children }: { children: ReactNode }) {
  const [guardViewMode, changeGuardViewMode] = useState<GuardViewMode>('DASHBOARD')
  const [adminViewMode, changeAdminViewMode] = useState<AdminViewMode>('DASHBOARD')
  const userId = useAuth().currentUser?.id
  const [ownerId, setOwnerId] = useState(userId)
  // A session may also end elsewhere, without the sign-out that resets the modes.
  if (userId !== ownerId) {
    setOwnerId(userId)
    changeGuardViewMode('DASHBOARD')
    changeAdminViewMode('DASHBOARD')
  }

  // Screens hold these operations in effects, so they stay the same for the provider's life.
  const operations = useMemo(
    () => ({
      setGuardViewMode(mode: GuardViewMode) {
        logger.debug('Setting guard view mode:', mode)
        changeGuardViewMode(mode)
      },
      setAdminViewMode(mode: AdminViewMode) {
        logger.debug('Setting admin view mode:', mode)
        changeAdminViewMode(mode)
      },
      resetViewModes() {
        logger.debug('Resetting all view modes to DASHBOARD')
        changeGuardViewMode('DASHBOARD')
        changeAdminViewMode('DASHBOARD')
      },
    }),
    [],
  )
  const value = useMemo(
    () => ({ guardViewMode, adminViewMode, ...operations }),
    [guardViewMode, adminViewMode, operations],
  )
  return <NavigationContext value={value}>{children}</NavigationContext>
}

export function useNavigation(): NavigationContextValue {
  const value = useContext(NavigationContext)
  if (!value) throw new Error('useNavigation must be used within a NavigationProvider')
  return value
}
