import { Check, Nfc, RotateCw, Settings, TriangleAlert } from 'lucide-react'
import { useIsOnline } from '../../../controllers/useIsOnline'
import { Button } from '../../ui/Button'
import { ConfirmScan, ScanOutcome } from './ScanOutcome'
import type { NfcScannerState } from './useNfcScanner'

const OBSTACLES = {
  'web-block': {
    title: 'NFC Requires Mobile App',
    text: 'NFC checkpoints can only be scanned from the Tarvoxen Quarn mobile app.',
  },
  unsupported: {
    title: "This device doesn't support NFC",
    text: 'Use an NFC-capable Android device to scan this checkpoint.',
  },
  disabled: {
    title: 'Enable NFC in Settings',
    text: 'Turn on NFC in your device settings (Settings → Connected devices → NFC), then return to scanning.',
  },
}

export function NfcScannerView({ scanner }: { scanner: NfcScannerState }) {
  const { scan } = scanner
  const isOnline = useIsOnline()
  const retry = (
    <Button size="lg" icon={RotateCw} className="flex-1" onClick={scanner.retry}>
      Retry Scan
    </Button>
  )

  switch (scan.state) {
    case 'initializing':
    case 'ready':
    case 'scanning':
      return (
        <ScanOutcome icon={Nfc} tone="primary" title="Hold phone near NFC tag" isPulsing={scan.state === 'scanning'}>
          <p>Keep the top of your device close to the tag until scan confirmation appears.</p>
          {!isOnline && <p className="mt-3 text-warning">Offline mode: scan will queue and sync later.</p>}
        </ScanOutcome>
      )
    case 'error':
      return (
        <ScanOutcome icon={TriangleAlert} tone="destructive" title="NFC Scan Failed" actions={retry}>
          <p>{scan.message}</p>
        </ScanOutcome>
      )
    case 'success':
      return (
        <ScanOutcome
          icon={Check}
          tone={scan.verification.withinRange && scan.isUidVerified !== false ? 'success' : 'warning'}
          title={scan.checkpoint.name}
          actions={<ConfirmScan {...scanner} />}
        >
          <p className="font-mono wrap-anywhere">Tag UID: {scan.tagUid || 'Unavailable'}</p>
          {scan.isUidVerified === false && (
            <p className="mt-3 font-semibold text-warning">Tag UID mismatch detected. Possible cloned tag.</p>
          )}
          {!scan.verification.withinRange && <p className="mt-3 text-warning">{scan.verification.message}</p>}
        </ScanOutcome>
      )
    default: {
      const { title, text } = OBSTACLES[scan.state]
      const actions = scan.state === 'disabled' && (
        <div className="flex flex-1 flex-col gap-3">
          <Button variant="primary" size="lg" icon={Settings} onClick={scanner.openSettings}>
            Open NFC Settings
          </Button>
          {retry}
        </div>
      )
      return (
        <ScanOutcome icon={Nfc} tone="warning" title={title} actions={actions}>
          <p>{text}</p>
        </ScanOutcome>
      )
    }
  }
}
