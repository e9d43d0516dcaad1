import type { ActiveGuard } from '../../types/guard'
import type { LogEntry } from '../../types/log'
import type { Checkpoint, GeoPoint } from '../../types/site'
import { Button } from '../ui/Button'
import { Sheet } from '../ui/Sheet'

export interface EndShiftSheetProps {
  isOpen: boolean
  onClose: () => void
  /** False: the shift is still open. */
  onConfirmEndShift: () => Promise<boolean>
  guard?: ActiveGuard & { path?: GeoPoint[] }
  /** The shift's timeline, oldest first. */
  logs?: LogEntry[]
  checkpoints?: Checkpoint[]
  /** Milliseconds. */
  shiftStartTime: number
  shiftId: string
  siteId: string
  siteName: string
  siteAddress?: string
  clientName?: string
  /** The path as far as the device knows it. */
  locationPings?: GeoPoint[]
  /** Who may receive the handoff notes alone. */
  otherOfficersOnSite?: { id: string; name: string }[]
  siteLocation?: { lat: number; lng: number }
  /** Metres. */
  geofenceRadius?: number
}

export function EndShiftSheet({ isOpen, onClose, onConfirmEndShift, siteName }: EndShiftSheetProps) {
  return (
    <Sheet isOpen={isOpen} centredFrom="sm" title="End of Watch" description={siteName} onClose={onClose}>
      <Button variant="destructive" onClick={() => void onConfirmEndShift()}>
        Confirm End of Watch
      </Button>
    </Sheet>
  )
}
