import { Check, Flashlight, FlashlightOff, RotateCw, ScanLine, TriangleAlert } from 'lucide-react'
import { useIsOnline } from '../../../controllers/useIsOnline'
import { Badge } from '../../ui/Badge'
import { Button, IconButton } from '../../ui/Button'
import { CameraFrame } from '../../ui/CameraFrame'
import { ConfirmScan, ScanOutcome } from './ScanOutcome'
import type { QrScannerState } from './useQrScanner'

export function QrScannerView({ scanner }: { scanner: QrScannerState }) {
  const { camera, scan } = scanner
  const isOnline = useIsOnline()
  if (scan) return <QrResult scanner={scanner} scan={scan} isOnline={isOnline} />
  return (
    <CameraFrame
      viewfinder="square"
      hint="Align QR Code in Frame"
      badge={!isOnline && <Badge variant="warning">OFFLINE - Scans will be queued</Badge>}
      cover={
        !camera.isReady && (
          <div role="status" className="max-w-72">
            <ScanLine className="mx-auto mb-4 size-10 animate-pulse text-primary" />
            <p className="font-semibold">Opening Camera</p>
            <p className="mt-1 text-sm text-muted-foreground">
              Point your camera at the checkpoint code once the viewfinder appears.
            </p>
          </div>
        )
      }
      controls={
        camera.isTorchOn !== null && (
          <IconButton
            icon={camera.isTorchOn ? FlashlightOff : Flashlight}
            label={camera.isTorchOn ? 'Turn off flashlight' : 'Turn on flashlight'}
            aria-pressed={camera.isTorchOn}
            size="lg"
            variant="secondary"
            className="rounded-full!"
            onClick={() => void camera.toggleTorch()}
          />
        )
      }
    >
      <video ref={scanner.setVideo} muted playsInline disablePictureInPicture />
    </CameraFrame>
  )
}

interface QrResultProps {
  scanner: QrScannerState
  scan: NonNullable<QrScannerState['scan']>
  isOnline: boolean
}

function QrResult({ scanner, scan, isOnline }: QrResultProps) {
  const { checkpoint, verification, scannedAt } = scan
  const isRejected = !verification.verified
  const time = new Date(scannedAt).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit', second: '2-digit' })
  return (
    <ScanOutcome
      icon={isRejected ? TriangleAlert : Check}
      tone={isRejected ? 'destructive' : 'success'}
      title={checkpoint.name}
      badge={isRejected ? 'Rejected' : 'Verified'}
      actions={
        isRejected ? (
          <Button variant="primary" size="lg" icon={RotateCw} className="flex-1" onClick={scanner.retry}>
            Retry Scan
          </Button>
        ) : (
          <ConfirmScan {...scanner} />
        )
      }
    >
      <p>{verification.message}</p>
      <dl className="mt-3 flex justify-between border-t pt-3">
        <dt className="text-muted-foreground">Connection</dt>
        <dd className={isOnline ? 'text-success' : 'text-warning'}>{isOnline ? 'Online' : 'Offline'}</dd>
      </dl>
      <p className="mt-1 text-right font-mono">{time}</p>
      {!isOnline && !isRejected && (
        <p className="mt-3 text-warning">Scan will be saved offline and synced when connected.</p>
      )}
    </ScanOutcome>
  )
}
