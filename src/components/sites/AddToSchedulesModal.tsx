import type { ScheduledReport } from '../../types/scheduledReport'
import type { Site } from '../../types/site'
import { ConfirmDialog } from '../ui/ConfirmDialog'

interface AddToSchedulesModalProps {
  site: Site
  schedules: ScheduledReport[]
  onConfirm: () => Promise<unknown>
  onClose: () => void
}

/** Offered for a site that is new to its client, who gets reports about others. */
export function AddToSchedulesModal({ site, schedules, onConfirm, onClose }: AddToSchedulesModalProps) {
  return (
    <ConfirmDialog
      title="Add to email reports?"
      confirmLabel="Add Site"
      cancelLabel="Not Now"
      onConfirm={onConfirm}
      onClose={onClose}
    >
      <p>
        <strong className="text-foreground">{site.name}</strong> is not yet in these reports for {site.clientName}:
      </p>
      <ul className="mt-2 list-disc space-y-1 pl-5 wrap-anywhere">
        {schedules.map(({ id, name, recipients }) => (
          <li key={id}>
            {name}, to {recipients.join(', ') || 'nobody'}
          </li>
        ))}
      </ul>
    </ConfirmDialog>
  )
}
