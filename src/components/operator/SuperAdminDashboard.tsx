import { ShieldCheck } from 'lucide-react'
import { EmptyState } from '../ui/EmptyState'

export function SuperAdminDashboard({ onExitSuperAdmin }: { onExitSuperAdmin: () => void }) {
  return (
    <main className="grid min-h-dvh place-items-center">
      <EmptyState
        icon={ShieldCheck}
        title="Operator Console"
        description="All agencies and their people will appear here."
        actionLabel="Exit Console"
        onAction={onExitSuperAdmin}
      />
    </main>
  )
}
