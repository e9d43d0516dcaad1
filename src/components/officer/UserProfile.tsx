import { UserRound } from 'lucide-react'
import type { UpdateUser, User } from '../../types/user'
import { EmptyState } from '../ui/EmptyState'

interface UserProfileProps {
  user: User
  onUpdateUser: UpdateUser
}

export function UserProfile({ user }: UserProfileProps) {
  return (
    <EmptyState icon={UserRound} title={user.name} description="Contact details and credentials will appear here." />
  )
}
