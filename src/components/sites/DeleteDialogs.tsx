import type { Client } from '../../types/client'
import type { ListedSite } from '../../types/site'
import { countOf } from '../../utils/countOf'
import { Button } from '../ui/Button'
import { ConfirmDialog } from '../ui/ConfirmDialog'
import { Dialog } from '../ui/Dialog'

interface DeleteSiteModalProps {
  site: ListedSite
  onConfirm: () => Promise<unknown>
  onClose: () => void
}

export function DeleteSiteModal({ site, onConfirm, onClose }: DeleteSiteModalProps) {
  return (
    <ConfirmDialog
      isDestructive
      title="Delete Site?"
      confirmLabel="Delete Site"
      failureMessage="Failed to delete site. Please try again."
      onConfirm={onConfirm}
      onClose={onClose}
    >
      Are you sure you want to delete <strong className="text-foreground">{site.name}</strong>? This action cannot be
      undone: its instructions and checkpoints will be lost. Reports, incidents and hours stay.
    </ConfirmDialog>
  )
}

interface DeleteClientModalProps {
  client: Client
  /** May change while the dialog is open: a client in use cannot be deleted. */
  linkedSiteCount: number
  onConfirm: () => Promise<unknown>
  onClose: () => void
}

export function DeleteClientModal({ client, linkedSiteCount, onConfirm, onClose }: DeleteClientModalProps) {
  const name = <strong className="text-foreground">{client.name}</strong>
  if (linkedSiteCount > 0) {
    return (
      <Dialog
        size="sm"
        title="Client In Use"
        closeLabel="Close dialog"
        onClose={onClose}
        footer={<Button onClick={onClose}>Close</Button>}
      >
        <p className="text-sm text-muted-foreground">
          {name} is still linked to {countOf(linkedSiteCount, 'site')}. Reassign or update those sites before deleting
          this client.
        </p>
      </Dialog>
    )
  }
  return (
    <ConfirmDialog
      isDestructive
      title="Delete Client?"
      confirmLabel="Delete Client"
      failureMessage="Failed to delete client. Please try again."
      onConfirm={onConfirm}
      onClose={onClose}
    >
      Are you sure you want to delete {name}? This action cannot be undone.
    </ConfirmDialog>
  )
}
