import { ClipboardList } from 'lucide-react'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { EmptyState } from '../ui/EmptyState'

interface ReportsViewProps {
  sites: Site[]
  user: User
  /** Null until it is known. */
  organizationName: string | null
  /** The report opened first. */
  initialSelectedId?: string
}

export function ReportsView(_: ReportsViewProps) {
  return (
    <EmptyState icon={ClipboardList} title="Reports" description="Shift reports will appear here." className="h-full" />
  )
}
