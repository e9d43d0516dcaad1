import { MapPinned, WifiOff } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useAction } from '../../../controllers/useAction'
import { useToast } from '../../../providers/ToastProvider'
import { NetworkError } from '../../../utils/errors'
import { wait } from '../../../utils/wait'
import { Button } from '../Button'
import { Card } from '../Card'
import { ConfirmDialog } from '../ConfirmDialog'
import { Dialog, FullScreenPanel } from '../Dialog'
import { EmptyState } from '../EmptyState'
import { FailedState } from '../FailedState'
import { Field } from '../Field'
import { Input } from '../Input'
import { LoadingState } from '../LoadingState'
import { Notice } from '../Notice'
import { Select } from '../Select'
import { Sheet } from '../Sheet'

type OpenDialog = 'dialog' | 'sheet' | 'panel' | 'confirm' | 'failing-confirm' | null

const ROW = 'flex flex-wrap gap-3'

export function FeedbackPage() {
  return (
    <div className="grid items-start gap-5 lg:grid-cols-2">
      <Toasts />
      <Dialogs />
      <Card title="Notices" className="lg:col-span-2">
        <div className="grid gap-3 lg:grid-cols-2">
          <Notice title="Patrol in progress">Your position is shared until the shift ends.</Notice>
          <Notice tone="success">12 entries were synchronised.</Notice>
          <Notice tone="warning" icon={WifiOff} title="Offline" action={<Button size="sm">Details</Button>}>
            Scans are kept on this device.
          </Notice>
          <Notice tone="destructive">The report could not be sent.</Notice>
        </div>
      </Card>
      <Card>
        <EmptyState
          icon={MapPinned}
          title="No sites found"
          description="Sites that your agency protects will appear here."
          actionLabel="Add site"
          onAction={doNothing}
        />
      </Card>
      <EmptyState
        icon={MapPinned}
        title="Add your first site"
        description="Officers start their patrols from the sites you add."
        actionLabel="Add site"
        onAction={doNothing}
        variant="onboarding"
      />
      <Card>
        <FailedState error={new NetworkError()} onRetry={doNothing} />
      </Card>
      <Card>
        <LoadingState />
      </Card>
    </div>
  )
}

function Toasts() {
  const toast = useToast()
  const save = useAction(
    async () => {
      await wait(600)
      throw new NetworkError()
    },
    { title: 'Save Failed' },
  )
  return (
    <Card title="Toasts">
      <div className={ROW}>
        <Button onClick={() => toast.success('Site saved', 'Harbour Logistics is up to date.')}>Success</Button>
        <Button onClick={() => toast.success('Log entry deleted', undefined, { onUndo: doNothing })}>With undo</Button>
        <Button onClick={() => toast.warning('Weak GPS signal', 'Move into the open for a better fix.')}>
          Warning
        </Button>
        <Button onClick={() => toast.info('Shift starts in 10 minutes')}>Info</Button>
        <Button onClick={() => toast.error('Upload Failed', 'The photo is larger than 10 MB.')}>Error</Button>
        <Button onClick={save.run} isBusy={save.isBusy}>
          Failing action
        </Button>
      </div>
    </Card>
  )
}

function Dialogs() {
  const [open, setOpen] = useState<OpenDialog>(null)
  const close = () => setOpen(null)
  const opener = (dialog: OpenDialog, label: string): ReactNode => (
    <Button onClick={() => setOpen(dialog)}>{label}</Button>
  )
  return (
    <Card title="Dialogs">
      <div className={ROW}>
        {opener('dialog', 'Dialog')}
        {opener('sheet', 'Sheet')}
        {opener('panel', 'Full screen')}
        {opener('confirm', 'Confirm')}
        {opener('failing-confirm', 'Failing confirm')}
      </div>
      <Dialog
        isOpen={open === 'dialog'}
        onClose={close}
        title="Edit checkpoint"
        description="Officers see the name when they scan."
        footer={
          <>
            <Button variant="ghost" onClick={close}>
              Cancel
            </Button>
            <Button variant="primary" onClick={close}>
              Save
            </Button>
          </>
        }
      >
        <CheckpointForm />
      </Dialog>
      <Sheet isOpen={open === 'sheet'} onClose={close} title="Report an incident">
        <CheckpointForm />
      </Sheet>
      <FullScreenPanel isOpen={open === 'panel'} onClose={close} title="Scan checkpoint">
        <EmptyState icon={MapPinned} title="No camera" description="Allow the camera to scan a checkpoint." />
      </FullScreenPanel>
      <ConfirmDialog
        isOpen={open === 'confirm' || open === 'failing-confirm'}
        title="Delete site"
        confirmLabel="Delete"
        isDestructive
        onClose={close}
        onConfirm={async () => {
          await wait(600)
          if (open === 'failing-confirm') throw new NetworkError()
        }}
      >
        Harbour Logistics and its 12 checkpoints will be removed. Shift reports stay.
      </ConfirmDialog>
    </Card>
  )
}

function CheckpointForm() {
  const [cadence, setCadence] = useState('60')
  return (
    <div className="space-y-4">
      <Field label="Name" isRequired>
        <Input placeholder="Loading dock" />
      </Field>
      <Field label="Scan every">
        <Select value={cadence} onChange={(event) => setCadence(event.target.value)} fullWidth>
          <option value="30">30 minutes</option>
          <option value="60">60 minutes</option>
          <option value="120">2 hours</option>
        </Select>
      </Field>
    </div>
  )
}

function doNothing() {}
