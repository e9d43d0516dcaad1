import { ShieldCheck } from 'lucide-react'
import type { Site } from '../../types/site'
import type { UpdateUser, User } from '../../types/user'
import { StandInHome } from '../shell/StandInHome'

interface GuardDashboardProps {
  user: User
  onStartPatrol: () => void
  onLogout: () => Promise<void>
  onUpdateUser: UpdateUser
  activeSite: Site | null
  onResumePatrol: () => void
  /** Only for administrators, who have another home to return to. */
  onExitPatrolMode?: () => void
  isSuperAdmin: boolean
  onEnterSuperAdmin: () => void
  shiftStartTime: number | null
}

export function GuardDashboard(props: GuardDashboardProps) {
  const { activeSite, onStartPatrol, onResumePatrol } = props
  return (
    <StandInHome
      sidebar={props}
      firstTab="overview"
      empty={{
        icon: ShieldCheck,
        title: 'Officer Home',
        description: 'Your shifts and credentials will appear here.',
        actionLabel: activeSite ? 'Resume Patrol' : 'Start Patrol',
        onAction: activeSite ? onResumePatrol : onStartPatrol,
      }}
    />
  )
}
