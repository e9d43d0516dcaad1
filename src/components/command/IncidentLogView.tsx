import { TriangleAlert } from 'lucide-react'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { EmptyState } from '../ui/EmptyState'

interface IncidentLogViewProps {
  user: User
  sites: Site[]
  /** Opened first. */
  initialSelectedIncidentId?: string
}

export function IncidentLogView(_: IncidentLogViewProps) {
  return (
    <EmptyState
      icon={TriangleAlert}
      title="Incidents"
      description="What officers reported will appear here."
      className="h-full"
    />
  )
}
