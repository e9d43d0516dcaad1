import { Radio } from 'lucide-react'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { EmptyState } from '../ui/EmptyState'

interface SimpleLiveOperationsViewProps {
  user: User
  sites: Site[]
}

export function SimpleLiveOperationsView(_: SimpleLiveOperationsViewProps) {
  return (
    <EmptyState
      icon={Radio}
      title="Live Operations"
      description="Officers on patrol will appear here."
      className="h-full"
    />
  )
}
