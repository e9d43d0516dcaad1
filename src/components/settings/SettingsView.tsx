import { Settings } from 'lucide-react'
import type { User } from '../../types/user'
import { EmptyState } from '../ui/EmptyState'

interface SettingsViewProps {
  user: User
  onLogout: () => Promise<void>
  onUpdateUser: (user: User) => Promise<void>
  /** Null until it is known. */
  organizationName: string | null
  onUpdateOrganization: (name: string) => void
}

export function SettingsView(_: SettingsViewProps) {
  return (
    <EmptyState
      icon={Settings}
      title="Settings"
      description="The settings of the agency will appear here."
      className="h-full"
    />
  )
}
