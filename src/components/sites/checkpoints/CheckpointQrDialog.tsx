import { Download, Printer } from 'lucide-react'
import { useAction } from '../../../controllers/useAction'
import type { Checkpoint } from '../../../types/site'
import { Button } from '../../ui/Button'
import { Dialog } from '../../ui/Dialog'
import { useCodeSaving } from './useCheckpointLabels'

interface CheckpointQrDialogProps {
  checkpoint: Checkpoint
  image: string
  onPrint: () => void
  onClose: () => void
}

export function CheckpointQrDialog({ checkpoint, image, onPrint, onClose }: CheckpointQrDialogProps) {
  const saveCode = useCodeSaving()
  const download = useAction(() => saveCode(checkpoint, image, '-600px'), { title: 'Download Failed' })
  return (
    <Dialog
      size="sm"
      title={checkpoint.name}
      description="Checkpoint QR Code"
      closeLabel="Close dialog"
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            Close
          </Button>
          <Button
            icon={Printer}
            onClick={() => {
              onClose()
              onPrint()
            }}
          >
            Print
          </Button>
          <Button variant="primary" icon={Download} isBusy={download.isBusy} onClick={download.run}>
            Download PNG
          </Button>
        </>
      }
    >
      <p className="text-center text-sm text-muted-foreground">Scan to verify presence at this location</p>
      <QrImage image={image} alt="Checkpoint QR" />
    </Dialog>
  )
}

/** White in both themes, as scanners expect it. */
export function QrImage({ image, alt }: { image: string; alt: string }) {
  return <img src={image} alt={alt} className="mx-auto mt-4 w-full max-w-64 rounded-xl bg-white" />
}
