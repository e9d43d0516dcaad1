import type { ReactNode } from 'react'
import { Navigate } from 'react-router'
import { useAuth } from '../../providers/AuthProvider'

export function AuthGate({ children }: { children: ReactNode }) {
  const { currentUser, passwordRecoveryPending } = useAuth()
  // A recovery link signs the person in; the new password is asked for at the sign-in screen, wherever they are.
  return currentUser && !passwordRecoveryPending ? children : <Navigate to="/login" replace />
}
