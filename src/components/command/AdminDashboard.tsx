import { LayoutDashboard } from 'lucide-react'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { StandInHome } from '../shell/StandInHome'

interface AdminDashboardProps {
  user: User
  allUsers: User[]
  sites: Site[]
  onUpdateSites: (sites: Site[]) => void
  onLogout: () => Promise<void>
  onEnterPatrol: () => void
  onAddUser: (user: User) => void
  onRemoveUser: (userId: string) => Promise<void>
  onUpdateUser: (user: User) => Promise<void>
  isSuperAdmin: boolean
  onEnterSuperAdmin: () => void
}

export function AdminDashboard(props: AdminDashboardProps) {
  return (
    <StandInHome
      sidebar={props}
      firstTab="command"
      empty={{
        icon: LayoutDashboard,
        title: 'Command Center',
        description: 'Active patrols, incidents and sites will appear here.',
      }}
    />
  )
}
