import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Navigate } from 'react-router'
import type { User, UserRole } from '../../types/user'

interface RoleGateProps {
  user: User | null
  allowedRoles: UserRole[]
  children: ReactNode
  fallback?: ReactNode
}

export function RoleGate({ user, allowedRoles, children, fallback }: RoleGateProps) {
  if (!user) return <Navigate to="/login" replace />
  if (allowedRoles.includes(user.role)) return children
  return fallback ?? <AccessDenied role={user.role} />
}

function AccessDenied({ role }: { role: UserRole }) {
  return (
    <div className="flex min-h-dvh flex-col items-center justify-center gap-4 p-6 text-center">
      <span className="flex size-16 items-center justify-center rounded-full bg-danger-soft text-danger">
        <TriangleAlert className="size-8" aria-hidden />
      </span>
      <h1 className="text-xl font-semibold">Access Denied</h1>
      <p className="max-w-md text-muted">
        Your security clearance level ({role}) does not authorize access to this operational area. This event has been
        logged.
      </p>
    </div>
  )
}
