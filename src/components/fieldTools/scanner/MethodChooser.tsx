import { ChevronRight, MapPin, Nfc, QrCode } from 'lucide-react'
import { useLoad } from '../../../controllers/useLoad'
import { getNfcAvailability, isNfcPlatform } from '../../../services/nfcService'
import type { Icon } from '../../ui/icon'
import { Notice } from '../../ui/Notice'

export type ScanMethod = 'QR' | 'NFC' | 'GPS'

const NEEDS_APP = 'NFC checkpoints require the Tarvoxen Quarn mobile app.'

interface MethodChooserProps {
  /** Those that the site has checkpoints for. */
  methods: ScanMethod[]
  onChoose: (method: ScanMethod) => void
}

export function MethodChooser({ methods, onChoose }: MethodChooserProps) {
  const readiness = useLoad(getNfcAvailability, []).data ?? 'checking'
  const isNfcUnsupported = !isNfcPlatform() || readiness === 'unavailable'
  const nfcHint = isNfcPlatform() ? "This device doesn't support NFC scanning." : NEEDS_APP
  return (
    <div className="mx-auto max-w-md space-y-3">
      <MethodButton
        icon={QrCode}
        label="Scan QR Code"
        description="Use camera to scan printed checkpoint QR tags."
        disabled={!methods.includes('QR')}
        onClick={() => onChoose('QR')}
      />
      <MethodButton
        icon={Nfc}
        label="Scan NFC Tag"
        description={
          readiness === 'disabled'
            ? 'NFC is disabled. Enable in Settings > Connected devices > NFC.'
            : 'Tap the back of your device against the NFC checkpoint tag.'
        }
        hint={isNfcUnsupported ? nfcHint : undefined}
        disabled={!methods.includes('NFC') || isNfcUnsupported}
        onClick={() => onChoose('NFC')}
      />
      <MethodButton
        icon={MapPin}
        label="GPS Checkpoint"
        description="Match your live officer location against configured GPS checkpoints."
        disabled={!methods.includes('GPS')}
        onClick={() => onChoose('GPS')}
      />
      {methods.length === 0 && <Notice tone="warning">No scannable checkpoints are configured for this site.</Notice>}
    </div>
  )
}

interface MethodButtonProps {
  icon: Icon
  label: string
  description: string
  hint?: string
  disabled: boolean
  onClick: () => void
}

function MethodButton({ icon: MethodIcon, label, description, hint, ...button }: MethodButtonProps) {
  return (
    <button
      type="button"
      {...button}
      className="group flex min-h-24 w-full touch-manipulation items-center gap-4 rounded-2xl border border-border-strong bg-card p-4 text-left transition not-disabled:hover:bg-muted not-disabled:active:scale-[0.98] disabled:cursor-not-allowed disabled:border-border"
    >
      <span className="grid size-12 shrink-0 place-items-center rounded-xl border bg-raised text-primary group-disabled:opacity-50">
        <MethodIcon className="size-6" />
      </span>
      <span className="min-w-0 flex-1">
        <span className="block group-disabled:opacity-50">
          <span className="block font-semibold">{label}</span>
          <span className="mt-0.5 block text-sm text-muted-foreground">{description}</span>
        </span>
        {/* Why not: to be read. */}
        {hint && <span className="mt-1 block text-sm text-warning">{hint}</span>}
      </span>
      <ChevronRight className="size-5 shrink-0 text-muted-foreground group-disabled:opacity-50" />
    </button>
  )
}
