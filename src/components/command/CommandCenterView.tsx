import { LayoutDashboard } from 'lucide-react'
import type { AdminTab } from '../../types/navigation'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { EmptyState } from '../ui/EmptyState'

interface CommandCenterViewProps {
  user: User
  sites: Site[]
  onNavigateToTab: (tab: AdminTab) => void
}

export function CommandCenterView(_: CommandCenterViewProps) {
  return (
    <EmptyState
      icon={LayoutDashboard}
      title="Command Center"
      description="Active patrols, incidents and sites will appear here."
      className="h-full"
    />
  )
}
