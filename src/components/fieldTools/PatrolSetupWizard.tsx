import { MapPinned } from 'lucide-react'
import type { PatrolStartOptions } from '../../types/patrol'
import type { Site } from '../../types/site'
import { EmptyState } from '../ui/EmptyState'

interface PatrolSetupWizardProps {
  sites: Site[]
  /** Resolves true when the patrol started. */
  onConfirm: (site: Site, options?: PatrolStartOptions) => Promise<boolean>
  onCancel: () => void
  isStartingPatrol?: boolean
}

export function PatrolSetupWizard({ sites, onCancel }: PatrolSetupWizardProps) {
  return (
    <main className="grid min-h-full place-items-center">
      <EmptyState
        icon={MapPinned}
        title="Patrol Setup"
        description={`The choice among ${sites.length} sites will appear here.`}
        actionLabel="Cancel"
        onAction={onCancel}
      />
    </main>
  )
}
