import { useState } from 'react'
import type { ScheduledReport } from '../../types/scheduledReport'
import type { Site } from '../../types/site'
import { ValidationError } from '../../utils/errors'
import { Checkbox } from '../ui/Checkbox'
import { ConfirmDialog } from '../ui/ConfirmDialog'

interface AddToSchedulesModalProps {
  site: Site
  schedules: ScheduledReport[]
  /** The ids of those that are chosen at first. */
  likely: string[]
  onConfirm: (chosen: ScheduledReport[]) => Promise<unknown>
  onClose: () => void
}

/** Offered for a site that is new to its client, who gets reports about others. */
export function AddToSchedulesModal({ site, schedules, likely, onConfirm, onClose }: AddToSchedulesModalProps) {
  const [chosenIds, setChosenIds] = useState(likely)

  async function addToChosen() {
    const chosen = schedules.filter(({ id }) => chosenIds.includes(id))
    if (chosen.length === 0) throw new ValidationError('Choose at least one report.', 'Reports')
    await onConfirm(chosen)
  }

  return (
    <ConfirmDialog
      title="Add to email reports?"
      confirmLabel="Add Site"
      cancelLabel="Not Now"
      needsAnswer
      onConfirm={addToChosen}
      onClose={onClose}
    >
      <p>
        <strong className="text-foreground">{site.name}</strong> is not yet in these reports for {site.clientName}:
      </p>
      <div className="mt-2 text-foreground wrap-anywhere">
        {schedules.map(({ id, name, recipients }) => (
          <Checkbox
            key={id}
            label={`${name}, to ${recipients.join(', ') || 'nobody'}`}
            checked={chosenIds.includes(id)}
            onChange={(isChosen) =>
              setChosenIds((ids) => (isChosen ? [...ids, id] : ids.filter((other) => other !== id)))
            }
          />
        ))}
      </div>
      <p className="mt-2">Later, you find them under Settings, Email Reports.</p>
    </ConfirmDialog>
  )
}
