import type { ReactNode } from 'react'
import { Navigate } from 'react-router'
import { useAuth } from '../../providers/AuthProvider'

export function AuthGate({ children }: { children: ReactNode }) {
  const { currentUser } = useAuth()
  return currentUser ? children : <Navigate to="/login" replace />
}
