import { useState } from 'react'
import { type Checkpoint, CheckpointType } from '../../types/site'
import { FullScreenPanel } from '../ui/Dialog'
import { useBackToClose } from '../ui/useBackToClose'
import { GpsCheckpointList } from './scanner/GpsCheckpointList'
import { MethodChooser, type ScanMethod } from './scanner/MethodChooser'
import { NfcScannerView } from './scanner/NfcScannerView'
import { QrScannerView } from './scanner/QrScannerView'
import type { ScannerProps } from './scanner/scannerProps'
import { takeScanFix, useGpsCheckpoints } from './scanner/useGpsCheckpoints'
import { useNfcScanner } from './scanner/useNfcScanner'
import { useQrScanner } from './scanner/useQrScanner'
import { useFreshFix } from './useFreshFix'

/** Records that the officer was at a checkpoint, by its label, its tag or its place. */
export function UnifiedScannerModal({ isOpen, ...scanner }: ScannerProps & { isOpen: boolean }) {
  // Each opening starts fresh.
  return isOpen ? <OpenScanner {...scanner} /> : null
}

function OpenScanner(props: ScannerProps) {
  const { checkpoints, onClose } = props
  useBackToClose(true, onClose)
  const lists = {
    QR: checkpoints.filter(({ type }) => type !== CheckpointType.NFC && type !== CheckpointType.GPS),
    NFC: checkpoints.filter(({ type }) => type === CheckpointType.NFC),
    GPS: checkpoints.filter(({ type }) => type === CheckpointType.GPS),
  } satisfies Record<ScanMethod, Checkpoint[]>
  const methods = (['QR', 'NFC', 'GPS'] as const).filter((method) => lists[method].length > 0)
  const [method, setMethod] = useMethod(methods)

  const position = useFreshFix(takeScanFix)
  const qr = useQrScanner(method === 'QR', { ...props, position, checkpoints: lists.QR })
  const nfc = useNfcScanner(method === 'NFC', { ...props, position, checkpoints: lists.NFC })
  const gps = useGpsCheckpoints({ ...props, position, checkpoints: lists.GPS })

  if (method === 'QR') {
    const isRejected = qr.scan?.verification.verified === false
    return (
      <FullScreenPanel
        isFlush
        isDark
        title={qr.scan ? 'Scan Result' : 'Scan Checkpoint'}
        description={qr.scan && (isRejected ? 'Invalid QR Code' : 'Checkpoint Verified')}
        closeLabel="Close scanner"
        onClose={onClose}
      >
        <QrScannerView scanner={qr} />
      </FullScreenPanel>
    )
  }
  if (method === 'NFC') {
    return (
      <FullScreenPanel
        isFlush
        title="NFC Checkpoint"
        description={nfc.scan.state === 'scanning' ? 'Scanning' : 'Ready'}
        closeLabel="Close NFC scanner"
        onClose={onClose}
      >
        <NfcScannerView scanner={nfc} />
      </FullScreenPanel>
    )
  }
  return method === 'GPS' ? (
    <FullScreenPanel
      title="GPS Checkpoints"
      description="Verify Against Current Position"
      closeLabel="Close scanner"
      onClose={onClose}
    >
      <GpsCheckpointList gps={gps} onBack={() => setMethod(null)} />
    </FullScreenPanel>
  ) : (
    <FullScreenPanel
      title="Choose Scan Method"
      description="Checkpoint Verification"
      closeLabel="Close scanner"
      onClose={onClose}
    >
      <MethodChooser methods={methods} onChoose={setMethod} />
    </FullScreenPanel>
  )
}

/** A site with one kind of checkpoints needs no question. Asked again when the kinds change. */
function useMethod(methods: ScanMethod[]) {
  const kinds = methods.join()
  const choose = () => (methods.length === 1 && methods[0]) || null
  const [method, setMethod] = useState<ScanMethod | null>(choose)
  const [knownKinds, setKnownKinds] = useState(kinds)
  if (kinds !== knownKinds) {
    setKnownKinds(kinds)
    setMethod(choose())
  }
  return [method, setMethod] as const
}
