import { Download, MapPin, Nfc, Printer } from 'lucide-react'
import type { ReactNode } from 'react'
import { useAction } from '../../../controllers/useAction'
import { useToast } from '../../../providers/ToastProvider'
import { type Checkpoint, CheckpointType } from '../../../types/site'
import { isNativeApp } from '../../../utils/deviceDetection'
import { Button } from '../../ui/Button'
import { CopyButton } from '../../ui/CopyButton'
import { Dialog } from '../../ui/Dialog'
import { Fact } from '../../ui/Fact'
import { Notice } from '../../ui/Notice'
import { QrImage } from './CheckpointQrDialog'
import { buildPlainPage, openPrintPage } from './printPages'
import { useCodeSaving } from './useCheckpointLabels'

interface CheckpointViewModalProps {
  checkpoint: Checkpoint
  /** The code of a QR checkpoint. */
  image: string | null
  onClose: () => void
}

/** What identifies a checkpoint on site: its code, its coordinates or its tag. */
export function CheckpointViewModal({ checkpoint, image, onClose }: CheckpointViewModalProps) {
  const toast = useToast()
  const { type = CheckpointType.QR, name, location, nfcTagUid = '' } = checkpoint
  const { lat, lng } = location ?? { lat: 0, lng: 0 }
  const saveCode = useCodeSaving()
  const download = useAction(async () => image && saveCode(checkpoint, image), { title: 'Download Failed' })
  const print = useAction(
    async () => {
      if (!image) return
      if (isNativeApp()) await saveCode(checkpoint, image)
      else openPrintPage(buildPlainPage(checkpoint, image))
    },
    { title: 'Print Failed' },
  )

  return (
    <Dialog
      size="sm"
      title={name}
      description={SUBTITLES[type]}
      closeLabel="Close dialog"
      onClose={onClose}
      footer={
        image ? (
          <>
            <Button icon={Printer} onClick={print.run}>
              Print
            </Button>
            <Button variant="primary" icon={Download} isBusy={download.isBusy} onClick={download.run}>
              Download PNG
            </Button>
          </>
        ) : (
          <Button onClick={onClose}>Close View</Button>
        )
      }
    >
      {image && (
        <>
          <p className="text-center text-sm text-muted-foreground">Scan checkpoint to verify patrol</p>
          <QrImage image={image} alt={`QR code for ${name}`} />
        </>
      )}
      {type === CheckpointType.GPS && (
        <Facts
          icon={<MapPin className="size-4 text-primary" />}
          title="Verification Location"
          facts={{ Latitude: lat.toFixed(6), Longitude: lng.toFixed(6) }}
          action={
            <CopyButton
              hasLabel
              label="Copy Coordinates"
              text={`${lat}, ${lng}`}
              onCopy={() => toast.success('Copied', 'Coordinates copied to clipboard')}
            />
          }
        />
      )}
      {type === CheckpointType.NFC && (
        <Facts
          icon={<Nfc className="size-4 text-primary" />}
          title="Hardware Identifier"
          facts={{ 'Global UID': nfcTagUid || 'UNASSIGNED' }}
          action={
            <CopyButton
              hasLabel
              label="Copy Tag ID"
              text={nfcTagUid}
              onCopy={() => toast.success('Copied', 'NFC UID copied to clipboard')}
            />
          }
        />
      )}
      {type === CheckpointType.NFC && !nfcTagUid && (
        <Notice tone="warning" className="mt-4" title="No tag programmed yet">
          Officers cannot scan this checkpoint. Open "Manage", choose it, and program a tag, or make it a QR checkpoint.
        </Notice>
      )}
      <p className="mt-4 text-center font-mono text-xs text-muted-foreground">
        ID: {checkpoint.id.length > 20 ? `${checkpoint.id.slice(0, 20)}...` : checkpoint.id}
      </p>
    </Dialog>
  )
}

const SUBTITLES = { QR: 'CHECKPOINT QR CODE', GPS: 'GPS COORDINATES', NFC: 'NFC TAG IDENTITY' }

interface FactsProps {
  icon: ReactNode
  title: string
  facts: Record<string, string>
  action: ReactNode
}

function Facts({ icon, title, facts, action }: FactsProps) {
  return (
    <div className="flex flex-col items-start gap-3 rounded-xl border bg-card p-4">
      <h3 className="flex items-center gap-2 text-sm font-semibold">
        {icon}
        {title}
      </h3>
      <dl className="w-full space-y-1 font-mono text-sm">
        {Object.entries(facts).map(([label, value]) => (
          <Fact key={label} label={label}>
            {value}
          </Fact>
        ))}
      </dl>
      {action}
    </div>
  )
}
