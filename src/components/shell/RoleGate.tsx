import { TriangleAlert } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import { Navigate } from 'react-router'
import { createLogger } from '../../config/logger'
import type { User, UserRole } from '../../types/user'

const logger = createLogger('RoleGate')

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
  useEffect(() => logger.warn('Access denied for the role', role), [role])
  return (
    <div className="flex min-h-75 flex-col items-center justify-center p-8 text-center">
      <span className="grid size-16 place-items-center rounded-full border border-destructive/25 bg-destructive/10 text-destructive">
        <TriangleAlert className="size-7" />
      </span>
      <h1 className="mt-5 text-xl font-bold tracking-tight">Access Denied</h1>
      <p className="mt-2 max-w-md text-sm text-pretty text-muted-foreground">
        Your security clearance level ({role}) does not authorize access to this operational area. This event has been
        logged.
      </p>
    </div>
  )
}
