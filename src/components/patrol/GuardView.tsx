import { Radio } from 'lucide-react'
import { useAuth } from '../../providers/AuthProvider'
import type { Site } from '../../types/site'
import type { UpdateUser, User } from '../../types/user'
import { StandInHome } from '../shell/StandInHome'

interface GuardViewProps {
  user: User
  assignedSite: Site
  shiftStartTime: number
  endShift: () => Promise<boolean>
  onMinimize: () => void
  onUpdateUser: UpdateUser
  isSuperAdmin: boolean
  onEnterSuperAdmin: () => void
}

export function GuardView({ assignedSite, onMinimize, ...props }: GuardViewProps) {
  const { logout } = useAuth()
  return (
    <StandInHome
      sidebar={{ ...props, onLogout: logout, forceGuardMode: true }}
      firstTab="overview"
      empty={{
        icon: Radio,
        title: assignedSite.name,
        description: 'The running patrol will appear here.',
        actionLabel: 'Minimize',
        onAction: onMinimize,
      }}
    />
  )
}
