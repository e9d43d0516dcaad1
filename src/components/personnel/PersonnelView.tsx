import { Users } from 'lucide-react'
import { EmptyState } from '../ui/EmptyState'

interface PersonnelViewProps {
  currentUserId: string
  /** The officer opened first. */
  initialSelectedUserId?: string
}

export function PersonnelView(_: PersonnelViewProps) {
  return (
    <EmptyState
      icon={Users}
      title="Guards"
      description="The people of the agency will appear here."
      className="h-full"
    />
  )
}
