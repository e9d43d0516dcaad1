import { Nfc } from 'lucide-react'
import { useLoad } from '../../../controllers/useLoad'
import { getNfcAvailability, isNfcPlatform } from '../../../services/nfcService'
import type { Checkpoint } from '../../../types/site'
import { Button } from '../../ui/Button'
import type { CheckpointEditorState } from './useCheckpointEditor'

interface NfcTagPanelProps {
  checkpoint: Checkpoint
  program: CheckpointEditorState['program']
}

export function NfcTagPanel({ checkpoint, program }: NfcTagPanelProps) {
  const availability = useLoad(getNfcAvailability, [])
  return (
    <div className="flex flex-col items-start gap-3 rounded-xl border p-3 text-sm">
      <div>
        <p className="font-semibold">NFC Tag Setup</p>
        <p className="text-muted-foreground">
          Program a physical NFC tag with this checkpoint ID. NFC scanning requires the Android app — guards on iOS or
          web cannot scan NFC tags (use QR for those officers).
        </p>
      </div>
      <p className="font-mono break-all">
        {checkpoint.nfcTagUid ? `Tag UID: ${checkpoint.nfcTagUid}` : 'No tag programmed yet.'}
      </p>
      <Button icon={Nfc} isBusy={program.isBusy} onClick={() => program.run(checkpoint)}>
        {program.isBusy ? 'Programming...' : 'Program NFC Tag'}
      </Button>
      {!isNfcPlatform() && (
        <p className="text-muted-foreground">
          NFC programming is unavailable on web. Use the mobile app or write URI:{' '}
          <span className="font-mono break-all text-foreground">tq://checkpoint/{checkpoint.id}</span>
        </p>
      )}
      {isNfcPlatform() && availability.data === 'disabled' && (
        <p className="text-warning">
          NFC is disabled on this device. Enable NFC in system settings before programming.
        </p>
      )}
    </div>
  )
}
