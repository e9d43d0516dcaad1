import { createContext, type ReactNode, useContext, useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import type { AuthContextValue } from '../types/auth'
import { AuthStore } from './auth/authStore'
import { createAuthOperations } from './auth/operations'
import { watchSession } from './auth/sessionWatch'
import { watchOtherTabs } from './auth/tabs'
import { useToast } from './ToastProvider'

export const AuthContext = createContext<AuthContextValue | null>(null)

/** Owns who is signed in; everything below it asks here. */
export function AuthProvider({ children }: { children: ReactNode }) {
  const [store] = useState(() => new AuthStore())
  const state = useSyncExternalStore(store.subscribe, store.getState)
  const { currentUser, authWarning } = state
  const userId = currentUser?.id
  const organizationId = currentUser?.organizationId
  const toast = useToast()

  useEffect(() => watchSession(store), [store])
  useEffect(() => watchOtherTabs(store), [store])
  useEffect(() => store.cancelTimers, [store])

  useEffect(() => {
    if (!userId || !store.dbConnected) return
    let stop: (() => void) | undefined
    let isGone = false
    void import('./auth/signedIn').then(({ watchOwnRows, watchUnsentWork }) => {
      watchUnsentWork(store)
      if (!isGone) stop = watchOwnRows(store, userId)
    })
    return () => {
      isGone = true
      stop?.()
    }
  }, [store, userId])

  useEffect(() => {
    store.set({ organizationName: null })
    if (!organizationId || !store.dbConnected) return
    void import('./auth/signedIn').then(({ loadOrganizationName }) => loadOrganizationName(store, organizationId))
  }, [store, organizationId])

  // What is told to one person is nobody else's, and "Retry" would act in the next one's name, also after a late failure.
  useEffect(() => {
    for (const { id, onRetry, onUndo, onResume } of toast.toasts) {
      if (onRetry || onUndo || onResume) toast.removeToast(id)
    }
    return userId ? toast.clearAll : undefined
  }, [toast, userId])

  useEffect(() => {
    if (!authWarning) return
    const id = toast.addToast({ type: 'warning', title: authWarning, duration: 0 })
    return () => toast.removeToast(id)
  }, [toast, authWarning])

  const operations = useMemo(() => createAuthOperations(store), [store])
  const value = useMemo<AuthContextValue>(
    () => ({
      ...state,
      ...operations,
      isAuthenticated: state.currentUser !== null,
      get isProfileHydrating() {
        return store.profileLoad !== null
      },
      dbConnected: store.dbConnected,
    }),
    [state, operations, store],
  )
  return <AuthContext value={value}>{children}</AuthContext>
}

export function useAuth(): AuthContextValue {
  const value = useContext(AuthContext)
  if (!value) throw new Error('useAuth must be used within an AuthProvider')
  return value
}
