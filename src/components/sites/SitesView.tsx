import { Building2 } from 'lucide-react'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { EmptyState } from '../ui/EmptyState'

interface SitesViewProps {
  sites: Site[]
  onUpdateSites: (sites: Site[]) => void
  user: User
  /** Null until it is known. */
  organizationName: string | null
}

export function SitesView(_: SitesViewProps) {
  return (
    <EmptyState
      icon={Building2}
      title="Sites"
      description="The sites of the agency will appear here."
      className="h-full"
    />
  )
}
