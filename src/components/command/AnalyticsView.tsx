import { ChartColumn } from 'lucide-react'
import { EmptyState } from '../ui/EmptyState'

interface AnalyticsViewProps {
  organizationId?: string
}

export function AnalyticsView(_: AnalyticsViewProps) {
  return (
    <EmptyState
      icon={ChartColumn}
      title="Analytics"
      description="The figures of the agency will appear here."
      className="h-full"
    />
  )
}
